#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <stop_token>
#include <thread>

#include "base/Result.h"

// A thread of its own for work that goes on beside the commands, such as an exchange with another computer, until it is
// told to stop. The body gets a stop token: it asks it between steps, sleeps through sleep_unless_stopped, and can
// interrupt a blocking call with a std::stop_callback.
class StoppableWorker {
public:
    // storage_unavailable when the system gives no further thread.
    static Result<StoppableWorker> start(std::function<void(std::stop_token)> body);

    StoppableWorker(StoppableWorker&&) = default;
    StoppableWorker& operator=(StoppableWorker&&) = default;

    // Whether the body has ended by itself.
    bool has_ended() const;

    // Tells the body to stop and waits until it has. storage_unavailable when it ended by an exception. Stopping again
    // answers the same. Destroying the worker stops it too.
    Result<> stop();

private:
    StoppableWorker() = default;

    std::shared_future<void> m_end;
    std::jthread m_thread;
};

// Whether the full time has passed; a request to stop ends the sleep at once.
bool sleep_unless_stopped(std::stop_token const&, std::chrono::milliseconds);
