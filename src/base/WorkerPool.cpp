#include "base/WorkerPool.h"

#include <system_error>

namespace {

constexpr std::size_t most_threads = 512;

}

WorkerPool::WorkerPool()
{
    m_threads.emplace_back([this] { work(); });
}

void WorkerPool::run(std::function<void()> task)
{
    {
        std::lock_guard lock(m_mutex);
        m_waiting_tasks.push_back(std::move(task));
        ++m_unfinished_tasks;
        if (m_waiting_tasks.size() > m_idle_threads && m_threads.size() < most_threads) {
            try {
                m_threads.emplace_back([this] { work(); });
            } catch (std::system_error const&) {
                // The system gives no more threads: the task waits for one of those that exist.
            }
        }
    }
    m_work_arrived.notify_one();
}

void WorkerPool::finish()
{
    std::unique_lock lock(m_mutex);
    m_work_done.wait(lock, [this] { return m_unfinished_tasks == 0; });
    m_finished = true;
    lock.unlock();
    m_work_arrived.notify_all();
    for (auto& thread : m_threads)
        thread.join();
    m_threads.clear();
}

void WorkerPool::work()
{
    std::unique_lock lock(m_mutex);
    while (true) {
        ++m_idle_threads;
        m_work_arrived.wait(lock, [this] { return !m_waiting_tasks.empty() || m_finished; });
        --m_idle_threads;
        if (m_waiting_tasks.empty())
            return;
        auto task = std::move(m_waiting_tasks.front());
        m_waiting_tasks.pop_front();
        lock.unlock();
        task();
        task = {};
        lock.lock();
        if (--m_unfinished_tasks == 0)
            m_work_done.notify_all();
    }
}
