#include "base/WorkerPool.h"

#include <malloc.h>

#include <system_error>

namespace {

constexpr std::size_t most_threads = 512;

// The allocator keeps for itself what tasks have used, and more with every heap. After twenty heavy tasks at once that can be
// gigabytes. A few heaps are enough for all threads, and what lies idle in them is given back, also when there is always another task.
constexpr int most_heaps = 4;

}

WorkerPool::WorkerPool(std::chrono::milliseconds tidying_pause)
    : m_tidying_pause(tidying_pause)
{
    mallopt(M_ARENA_MAX, most_heaps);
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

bool WorkerPool::rests_within(std::chrono::milliseconds patience)
{
    std::unique_lock lock(m_mutex);
    return m_work_done.wait_for(lock, patience, [this] { return m_unfinished_tasks == 0; });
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
    auto const has_work = [this] { return !m_waiting_tasks.empty() || m_finished; };
    while (true) {
        ++m_idle_threads;
        while (!m_work_arrived.wait_until(lock, Clock::time_point(m_tidy_at), has_work)) {
            if (Clock::now() < m_tidy_at)
                continue; // another thread was faster
            m_tidy_at = never;
            --m_idle_threads;
            lock.unlock();
            malloc_trim(0);
            lock.lock();
            ++m_idle_threads;
        }
        --m_idle_threads;
        if (m_waiting_tasks.empty())
            return;
        auto task = std::move(m_waiting_tasks.front());
        m_waiting_tasks.pop_front();
        lock.unlock();
        task();
        task = {};
        lock.lock();
        if (m_tidy_at == never)
            m_tidy_at = Clock::now() + m_tidying_pause;
        if (--m_unfinished_tasks == 0)
            m_work_done.notify_all();
    }
}
