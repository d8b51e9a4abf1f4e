#include "session/WorkspaceScopes.h"

#include "database/WorkspaceDatabase.h"
#include "platform/Random.h"

bool WorkspaceScopes::Current::is_named_by(std::optional<std::string> const& epoch) const
{
    switch (state) {
    case State::Closed:
        return !epoch;
    case State::Open:
        return epoch == workspace->epoch;
    default:
        return false;
    }
}

Result<CommandScope> WorkspaceScopes::claim_command_scope(std::optional<std::string> const& epoch)
{
    std::lock_guard lock(m_mutex);
    if (m_current.state == State::Busy)
        return fail(ErrorCode::workspace_busy);
    if (!m_current.is_named_by(epoch))
        return fail(ErrorCode::workspace_changed);
    ++m_command_scopes;
    return CommandScope { *this, m_current.workspace };
}

template<typename Admission>
Result<WorkspaceSessionClaim> WorkspaceScopes::claim(ErrorCode refusal, Admission const& admits)
{
    std::unique_lock lock(m_mutex);
    if (m_current.state == State::Busy)
        return fail(ErrorCode::workspace_busy);
    if (!admits(m_current))
        return fail(refusal);
    if (m_command_scopes > 0)
        return fail(ErrorCode::workspace_busy);
    WorkspaceSessionClaim claim { *this, std::exchange(m_current, Current { State::Busy, {} }) };
    lock.unlock();
    if (auto const& workspace = claim.previous().workspace)
        workspace->take_idle_database();
    return claim;
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_current_workspace()
{
    auto claim = TRY(this->claim(ErrorCode::workspace_busy, [](auto& current) { return current.state != State::Open; }));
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

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_workspace_by_id(std::string const& epoch)
{
    auto claim = TRY(claim_workspace_if_epoch(epoch));
    TRY(claim.prepare_epoch());
    claim.m_folder = claim.previous().workspace->folder;
    return claim;
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_workspace_if_epoch(std::optional<std::string> const& epoch)
{
    return claim(ErrorCode::workspace_changed, [&](auto& current) { return current.is_named_by(epoch); });
}

Result<WorkspaceSessionClaim> WorkspaceScopes::claim_abandoned_workspace()
{
    return claim(ErrorCode::workspace_changed, [](auto&) { return true; });
}

WorkspaceScopes::FileListing::FileListing(WorkspaceScopes& scopes)
    : m_scopes(scopes)
{
    ++scopes.m_file_listings;
    std::unique_lock lock(scopes.m_mutex);
    auto const workspace = scopes.m_current.workspace;
    lock.unlock();
    if (workspace)
        workspace->take_idle_database();
}

WorkspaceScopes::FileListing::~FileListing()
{
    --m_scopes.m_file_listings;
}

void WorkspaceScopes::set_current(Current current)
{
    std::lock_guard lock(m_mutex);
    m_current = std::move(current);
}

std::optional<Connection> WorkspaceScopes::OpenWorkspace::take_idle_database() const
{
    std::unique_lock lock(mutex);
    auto database = std::exchange(idle_database, std::nullopt);
    lock.unlock();
    if (!database)
        return {};

    int has_moved = 0;
    sqlite3_file_control(database->handle(), "main", SQLITE_FCNTL_HAS_MOVED, &has_moved);
    if (has_moved || read_workspace_schema_version(*database) != workspace_schema_version) {
        // Someone put another file in its place, or a newer program has changed the schema. Closing must leave the journal of
        // either as it is.
        sqlite3_db_config(database->handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        return {};
    }
    return database;
}

Result<CommandDatabase> CommandScope::open_database(std::filesystem::path const& path) const
{
    auto database = m_workspace ? m_workspace->take_idle_database() : std::nullopt;
    if (!database)
        database = TRY(open_workspace_database(path));
    return CommandDatabase { std::move(*database), *m_scopes, m_workspace };
}

CommandDatabase::~CommandDatabase()
{
    // A transaction that could not be ended would keep everyone from saving. Closing the connection ends it.
    if (!m_workspace || sqlite3_txn_state(handle(), nullptr) != SQLITE_TXN_NONE)
        return;
    std::lock_guard lock(m_workspace->mutex);
    if (!m_workspace->idle_database && m_scopes->m_file_listings == 0)
        m_workspace->idle_database = std::move(*this);
}

void CommandScope::End::operator()(WorkspaceScopes* scopes) const
{
    std::lock_guard lock(scopes->m_mutex);
    --scopes->m_command_scopes;
}

Result<std::string> WorkspaceSessionClaim::commit(std::filesystem::path const& folder)
{
    if (!m_new_epoch || (m_folder && *m_folder != folder))
        return fail(ErrorCode::workspace_changed);
    auto workspace = std::make_shared<WorkspaceScopes::OpenWorkspace const>(*m_new_epoch, folder);
    m_scopes.release()->set_current({ WorkspaceScopes::State::Open, std::move(workspace) });
    return std::move(*m_new_epoch);
}

Result<> WorkspaceSessionClaim::release()
{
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
