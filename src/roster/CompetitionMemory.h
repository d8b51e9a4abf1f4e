#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <typeindex>

// What is kept of a competition from one step of work to the next because it takes long to read, such as a journal: one
// object of each type. The commands have a memory together, and each job has its own.
class CompetitionMemory {
public:
    // Takes out what was put back last, for this step alone. Whoever comes meanwhile begins with a new object.
    template<typename T>
    std::shared_ptr<T> take()
    {
        std::lock_guard lock(m_mutex);
        auto kept = std::exchange(m_objects[typeid(T)], nullptr);
        return kept ? std::static_pointer_cast<T>(std::move(kept)) : std::make_shared<T>();
    }

    template<typename T>
    void put_back(std::shared_ptr<T> object)
    {
        std::lock_guard lock(m_mutex);
        m_objects[typeid(T)] = std::move(object);
    }

private:
    std::mutex m_mutex;
    std::map<std::type_index, std::shared_ptr<void>> m_objects;
};
