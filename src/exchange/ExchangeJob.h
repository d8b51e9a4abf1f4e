#pragma once

#include <optional>

#include "base/BackgroundJob.h"

// An exchange that runs beside the commands until it is stopped, and what the page sees of it. The revision in its status goes on
// from one exchange to the next, so that the page always hears of a changed journal.
template<typename Status>
class ExchangeJob {
public:
    // Breaks off whatever the exchange waits for, and answers how it ended. Nothing happens when there is none.
    Result<> stop()
    {
        std::lock_guard const lock(m_mutex);
        auto const end = end_job();
        m_status.change([](Status& status) { status = { .revision = status.revision }; });
        return end;
    }

    // Never waits.
    Status status() const { return m_status.read().status; }

protected:
    struct Beginning {
        Status status;
        std::function<void(std::stop_token const&)> body;
    };

    // Answers the status with which the exchange begins. While one runs already, it is score_sync_invalid with this message, and
    // nothing is prepared.
    Result<Status> start_job(std::string name, std::string_view when_running, std::function<Result<Beginning>()> const& prepare)
    {
        std::lock_guard const lock(m_mutex);
        if (m_job && !m_job->has_ended() && status().is_running())
            return fail(WorkspaceError(ErrorCode::score_sync_invalid, std::string(when_running)));
        (void)end_job(); // however the last one has ended
        auto [first, body] = TRY(prepare());

        auto const previous = status();
        first.revision = previous.revision;
        m_status.change([&](Status& status) { status = first; });
        auto job = BackgroundJob::start(std::move(name), [body = std::move(body)](std::stop_token stop) -> Result<> {
            body(stop);
            return {};
        });
        if (!job) {
            m_status.change([&](Status& status) { status = previous; });
            return fail(job.error());
        }
        m_job = std::move(*job);
        return first;
    }

    JobStatus<Status> m_status;

private:
    Result<> end_job()
    {
        auto const end = m_job ? m_job->stop() : Result<> {};
        m_job.reset();
        return end;
    }

    std::mutex m_mutex; // one start or stop at a time
    std::optional<BackgroundJob> m_job;
};
