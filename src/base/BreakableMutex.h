#pragma once

#include <exception>
#include <mutex>

#include "base/Result.h"

// A lock that breaks when an operation ends by an exception while holding it. What it guards may then be half changed,
// so from then on everyone who asks for it is refused until the program restarts.
class BreakableMutex {
public:
    class Lock {
    public:
        Lock(Lock&&) = default;
        ~Lock() { unlock(); }

        bool is_broken() const { return m_mutex->m_broken; }

        // Ends the hold early.
        void unlock()
        {
            if (!m_lock.owns_lock())
                return;
            if (std::uncaught_exceptions() > m_exceptions)
                m_mutex->m_broken = true;
            m_lock.unlock();
        }

    private:
        friend class BreakableMutex;

        Lock(BreakableMutex& mutex, std::unique_lock<std::mutex> lock)
            : m_mutex(&mutex)
            , m_lock(std::move(lock))
        {
        }

        BreakableMutex* m_mutex;
        std::unique_lock<std::mutex> m_lock;
        int m_exceptions { std::uncaught_exceptions() };
    };

    // Waits for the lock; storage_unavailable once it is broken.
    Result<Lock> lock() { return refuse_if_broken(std::unique_lock(m_mutex)); }

    // Does not wait: workspace_busy while someone else holds the lock.
    Result<Lock> try_lock()
    {
        std::unique_lock lock(m_mutex, std::try_to_lock);
        if (!lock)
            return fail(ErrorCode::workspace_busy);
        return refuse_if_broken(std::move(lock));
    }

    // For what must happen all the same, such as giving back what was taken.
    Lock lock_even_if_broken() { return { *this, std::unique_lock(m_mutex) }; }

private:
    Result<Lock> refuse_if_broken(std::unique_lock<std::mutex> lock)
    {
        if (m_broken)
            return fail(ErrorCode::storage_unavailable);
        return Lock { *this, std::move(lock) };
    }

    std::mutex m_mutex;
    bool m_broken { false };
};
