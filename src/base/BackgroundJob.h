#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <future>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <utility>

#include "base/Result.h"

// A thread of its own for work that goes on beside the commands, such as an exchange with another computer, until it is
// told to stop. The body gets a stop token, which breaks off whatever it waits for: it asks it between steps, sleeps
// through sleep_unless_stopped and hands it to its sockets. So a stop waits for no silent partner.
class BackgroundJob {
public:
    // What the body returns is how it ended.
    using Body = std::function<Result<>(std::stop_token)>;

    // The system shows the first 15 characters of the name. storage_unavailable when it gives no further thread.
    static Result<BackgroundJob> start(std::string name, Body);

    BackgroundJob(BackgroundJob&&) = default;
    BackgroundJob& operator=(BackgroundJob&&) = default;

    // Whether the body has ended, by itself or because it was told to.
    bool has_ended() const;

    // Tells the body to stop without waiting for it.
    void request_stop() { m_thread.request_stop(); }

    // Tells the body to stop, waits until it has, and answers how it ended: storage_unavailable after an exception.
    // Stopping again answers the same. Destroying the job stops it too.
    Result<> stop();

private:
    BackgroundJob() = default;

    std::shared_future<Result<>> m_end;
    std::jthread m_thread;
};

// Whether the full time has passed; a request to stop ends the sleep at once.
bool sleep_unless_stopped(std::stop_token const&, std::chrono::milliseconds);

// What a job shows of itself. Any thread may read and change it, and waits for no more than a copy.
template<typename Status>
class JobStatus {
public:
    struct Reading {
        std::uint64_t revision; // grows with every change, so an equal one means that nothing is new
        Status status;
    };

    Reading read() const
    {
        std::lock_guard lock(m_mutex);
        return m_reading;
    }

    // The change gets a Status&. One that leaves it as it was is none.
    void change(auto const& change)
    {
        std::lock_guard lock(m_mutex);
        auto status = m_reading.status;
        change(status);
        if (status != m_reading.status)
            m_reading = { m_reading.revision + 1, std::move(status) };
    }

private:
    mutable std::mutex m_mutex;
    Reading m_reading {};
};
