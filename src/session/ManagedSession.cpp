/*
 * Keeps the open managed copy, its staged update and an account counter behind one mutex, and
 * hands out copies of them. Whoever opens a copy reads the counter first and passes it to open,
 * which refuses when change_account has raised it since.
 */
#include "session/ManagedSession.h"

std::optional<ManagedSession::OpenCopy> ManagedSession::open_copy() const
{
    std::lock_guard const lock(m_mutex);
    return m_open;
}

void ManagedSession::close()
{
    std::lock_guard const lock(m_mutex);
    m_open.reset();
    m_staged_update.reset();
}

std::uint64_t ManagedSession::account_generation() const
{
    std::lock_guard const lock(m_mutex);
    return m_account_generation;
}

// The step runs with m_mutex held, so change_account cannot slip in between check and assignment,
// and the step must not call methods that lock it. With 3 passed and 4 reached, the step does not
// run; if it fails, m_open stays.
Result<> ManagedSession::open(std::uint64_t account_generation, std::function<Result<OpenCopy>()> const& step)
{
    std::lock_guard const lock(m_mutex);
    if (account_generation != m_account_generation)
        return fail(ErrorCode::workspace_changed);
    m_open = TRY(step());
    return {};
}

std::optional<ManagedSession::OpenCopy> ManagedSession::change_account()
{
    std::lock_guard const lock(m_mutex);
    ++m_account_generation;
    return m_open;
}

void ManagedSession::rebind(OpenCopy copy)
{
    std::lock_guard const lock(m_mutex);
    m_open = std::move(copy);
    m_staged_update.reset();
}

std::optional<StagedRosterUpdate> ManagedSession::staged_update() const
{
    std::lock_guard const lock(m_mutex);
    return m_staged_update;
}

void ManagedSession::stage_update(std::optional<StagedRosterUpdate> update)
{
    std::lock_guard const lock(m_mutex);
    m_staged_update = std::move(update);
}

Result<std::unique_lock<std::mutex>> enter(std::mutex& gate)
{
    std::unique_lock lock(gate, std::try_to_lock);
    if (!lock)
        return fail(ErrorCode::workspace_busy);
    return lock;
}
