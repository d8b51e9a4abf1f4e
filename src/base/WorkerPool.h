#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// Threads for work that blocks on databases, files and the network. A task that finds every thread taken gets a new
// one, so tasks that wait for something do not hold up the others.
class WorkerPool {
public:
    // So long after a task, the system gets back the memory that lies idle by then. Heavy tasks are slower right afterwards, so it
    // shouldn't happen often.
    explicit WorkerPool(std::chrono::milliseconds tidying_pause = std::chrono::seconds(30));
    ~WorkerPool() { finish(); }

    // The task must not throw.
    void run(std::function<void()> task);

    // Whether every task has ended by then.
    bool rests_within(std::chrono::milliseconds);

    // Waits until every task has ended, those that tasks start meanwhile included, and ends the threads.
    void finish();

private:
    using Clock = std::chrono::steady_clock;
    static constexpr auto never = Clock::time_point::max();

    void work();

    std::chrono::milliseconds const m_tidying_pause;
    std::mutex m_mutex; // guards all below
    std::condition_variable m_work_arrived;
    std::condition_variable m_work_done;
    std::deque<std::function<void()>> m_waiting_tasks;
    std::vector<std::thread> m_threads;
    std::size_t m_idle_threads { 0 };
    std::size_t m_unfinished_tasks { 0 };
    Clock::time_point m_tidy_at { never }; // when a thread without work gives memory back
    bool m_finished { false };
};
