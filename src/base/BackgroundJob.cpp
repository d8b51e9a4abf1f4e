/*
 * Runs a body on its own thread and keeps its outcome, result or exception, in a shared future
 * that has_ended polls and stop reads.
 */
#include "base/BackgroundJob.h"

#include <pthread.h>

#include <condition_variable>
#include <system_error>

Result<BackgroundJob> BackgroundJob::start(std::string name, Body body)
{
    constexpr std::size_t longest_name = 15;
    // Linux refuses a thread name longer than 15 bytes outright, so without the cut the thread
    // would keep the name it inherited.
    name.resize(std::min(name.size(), longest_name));

    BackgroundJob job;
    std::packaged_task<Result<>(std::stop_token)> task([name = std::move(name), body = std::move(body)](std::stop_token stop) {
        pthread_setname_np(pthread_self(), name.c_str());
        return body(std::move(stop));
    });
    job.m_end = task.get_future();
    try {
        job.m_thread = std::jthread(std::move(task));
    } catch (std::system_error const&) {
        return fail(ErrorCode::storage_unavailable);
    }
    return job;
}

bool BackgroundJob::has_ended() const
{
    return m_end.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

Result<> BackgroundJob::stop()
{
    // On a second call the thread is already joined, and the shared future gives the same outcome
    // again.
    if (m_thread.joinable()) {
        m_thread.request_stop();
        m_thread.join();
    }
    try {
        return m_end.get();
    } catch (...) {
        return fail(ErrorCode::storage_unavailable);
    }
}

bool sleep_unless_stopped(std::stop_token const& stop, std::chrono::milliseconds duration)
{
    std::mutex mutex;
    std::condition_variable_any wake;
    std::unique_lock lock(mutex);
    wake.wait_for(lock, stop, duration, [] { return false; });
    return !stop.stop_requested();
}
