/*
 * Runs a body on its own thread and learns through a shared future when it ended and whether an
 * exception ended it.
 */
#include "base/StoppableWorker.h"

#include <condition_variable>
#include <mutex>
#include <system_error>

Result<StoppableWorker> StoppableWorker::start(std::function<void(std::stop_token)> body)
{
    StoppableWorker worker;
    std::packaged_task<void(std::stop_token)> task(std::move(body));
    worker.m_end = task.get_future();
    try {
        // std::jthread passes its own stop token to the task, so request_stop on the thread
        // reaches the body.
        worker.m_thread = std::jthread(std::move(task));
    } catch (std::system_error const&) {
        return fail(ErrorCode::storage_unavailable);
    }
    return worker;
}

bool StoppableWorker::has_ended() const
{
    return m_end.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

Result<> StoppableWorker::stop()
{
    if (m_thread.joinable()) {
        m_thread.request_stop();
        m_thread.join();
    }
    try {
        m_end.get();
    } catch (...) {
        return fail(ErrorCode::storage_unavailable);
    }
    return {};
}

bool sleep_unless_stopped(std::stop_token const& stop, std::chrono::milliseconds duration)
{
    std::mutex mutex;
    std::condition_variable_any wake;
    std::unique_lock lock(mutex);
    // The predicate never holds, so a spurious wake-up goes back to sleep and only the deadline or
    // a stop ends the wait.
    wake.wait_for(lock, stop, duration, [] { return false; });
    return !stop.stop_requested();
}
