/*
 * Hands out command scopes and session claims from one state and two counters under a mutex. A
 * claim swaps the state for Busy and carries the old one: commit writes Open, release writes
 * Invalidated over an open workspace, and otherwise the old state comes back. Scopes and claims
 * act through a pointer to this object, so it has to outlive them.
 */
#include "session/WorkspaceScopes.h"

#include "platform/Random.h"

bool WorkspaceScopes::Current::is_named_by(std::optional<std::string> const& epoch) const
{
    switch (state) {
    case State::Closed:
        return !epoch;
    case State::Open:
        return epoch == workspace->epoch;
    // Busy and Invalidated answer to no epoch, not even to an absent one.
    default:
        return false;
    }
}

Result<CommandScope> WorkspaceScopes::claim_command_scope(std::optional<std::string> const& epoch)
{
    std::lock_guard lock(m_mutex);
    if (m_current.state == State::Busy || m_waiting_claims > 0)
        return fail(ErrorCode::workspace_busy);
    if (!m_current.is_named_by(epoch))
        return fail(ErrorCode::workspace_changed);
    ++m_command_scopes;
    return CommandScope { *this, m_current.workspace };
}

bool WorkspaceScopes::is_open()
{
    std::lock_guard lock(m_mutex);
    return m_current.state == State::Open;
}

template<typename Admission>
Result<WorkspaceSessionClaim> WorkspaceScopes::claim(ErrorCode refusal, Admission const& admits, WhenInUse when_in_use)
{
    std::unique_lock lock(m_mutex);
    if (when_in_use == WhenInUse::Wait) {
        ++m_waiting_claims;
        // Also stops waiting once the current state is not admitted, so that the refusal does not
        // wait for running commands. With two scopes held and the right epoch, it sleeps until
        // both have ended.
        m_freed.wait(lock, [&] { return m_current.state != State::Busy && (m_command_scopes == 0 || !admits(m_current)); });
        --m_waiting_claims;
    }
    if (m_current.state == State::Busy)
        return fail(ErrorCode::workspace_busy);
    if (!admits(m_current))
        return fail(refusal);
    if (m_command_scopes > 0)
        return fail(ErrorCode::workspace_busy);
    return WorkspaceSessionClaim { *this, std::exchange(m_current, Current { State::Busy, {} }) };
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_current_workspace()
{
    auto claim = TRY(this->claim(ErrorCode::workspace_busy, [](auto& current) { return current.state != State::Open; }));
    // Runs after the lock is let go. If it fails, the destroyed claim puts the old state back,
    // which takes m_mutex again.
    TRY(claim.prepare_epoch());
    return claim;
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_workspace_with_path(std::filesystem::path folder)
{
    auto claim = TRY(this->claim(ErrorCode::workspace_busy, [&](auto& current) {
        return current.state != State::Open || current.workspace->folder == folder;
    }));
    TRY(claim.prepare_epoch());
    claim.m_folder = std::move(folder);
    return claim;
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_workspace_by_id(std::string const& epoch, WhenInUse when_in_use)
{
    auto claim = TRY(this->claim(
        ErrorCode::workspace_changed, [&](auto& current) { return current.is_named_by(epoch); }, when_in_use));
    TRY(claim.prepare_epoch());
    // Not null: an epoch that is present is admitted only in the state Open.
    claim.m_folder = claim.previous().workspace->folder;
    return claim;
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_workspace_if_epoch(std::optional<std::string> const& epoch)
{
    return claim(ErrorCode::workspace_changed, [&](auto& current) { return current.is_named_by(epoch); });
}

WorkspaceSessionClaim WorkspaceScopes::claim_abandoned_workspace()
{
    // Cannot fail: every state is admitted, and the wait ends only when no claim and no scope is
    // left.
    return claim(
        ErrorCode::workspace_changed, [](auto&) { return true; }, WhenInUse::Wait)
        .value();
}

void WorkspaceScopes::set_current(Current current)
{
    std::lock_guard lock(m_mutex);
    m_current = std::move(current);
    m_freed.notify_all();
}

void CommandScope::End::operator()(WorkspaceScopes* scopes) const
{
    std::lock_guard lock(scopes->m_mutex);
    if (--scopes->m_command_scopes == 0)
        scopes->m_freed.notify_all();
}

Result<std::string> WorkspaceSessionClaim::commit(std::filesystem::path const& folder)
{
    if (!m_new_epoch || (m_folder && *m_folder != folder))
        return fail(ErrorCode::workspace_changed);
    auto workspace = std::make_shared<WorkspaceScopes::OpenWorkspace const>(*m_new_epoch, folder);
    // Letting go of the pointer keeps PutBack from writing the old state over the new one.
    m_scopes.release()->set_current({ WorkspaceScopes::State::Open, std::move(workspace) });
    return std::move(*m_new_epoch);
}

Result<> WorkspaceSessionClaim::release()
{
    // If nothing was open before, a claim that carries a new epoch is refused and stays held; one
    // without it runs PutBack, so Closed stays Closed.
    if (previous().state == WorkspaceScopes::State::Open)
        m_scopes.release()->set_current({ WorkspaceScopes::State::Invalidated, {} });
    else if (m_new_epoch)
        return fail(ErrorCode::workspace_changed);
    else
        m_scopes.reset();
    return {};
}

// Without randomness there is no new epoch, and the claim ends.
Result<> WorkspaceSessionClaim::prepare_epoch()
{
    m_new_epoch = TRY_OR(random_uuid(), ErrorCode::workspace_busy).to_string();
    return {};
}
