/*
 * Two things together tell whether a coordinator is at work: a file lock, held by the running
 * program, and a claim row, which outlives a program that was killed. A claim whose lock can be
 * taken is therefore a leftover and may be deleted, and its leases go with it. Leases are rows for
 * one program of one package, with an expiry in clock ticks that is compared anew at each reading;
 * running out deletes nothing by itself.
 */
#include "draw/CoordinatorClaim.h"

#include "database/Query.h"
#include "platform/Clock.h"
#include "platform/Random.h"

static constexpr std::int64_t lease_milliseconds = 300'000;

Result<FileLock> lock_draw_lan_coordinator_file(Connection& connection)
{
    std::error_code error;
    // The canonical path gives one lock file however the database was reached, for example through
    // a symbolic link. It needs a file that exists.
    auto path = std::filesystem::canonical(connection.file(), error);
    if (error)
        return fail(ErrorCode::storage_unavailable);
    path += ".draw-lan.lock";
    auto lock = FileLock::acquire(path);
    // Callers here tell a running coordinator from other failures by draw_lan_busy, so the general
    // code of the file lock is translated. Other errors pass unchanged.
    if (!lock && lock.error().code == ErrorCode::workspace_busy)
        return fail(WorkspaceError(ErrorCode::draw_lan_busy, "Координатор этого соревнования уже работает в другом окне приложения."));
    return lock;
}

// The one statement that ends a claim; its leases go with it.
static DatabaseResult<> end_claim(Connection& connection, std::optional<std::string> const& epoch_id)
{
    // A null epoch makes the first condition true for each row and ends any claim; otherwise only
    // the row of that epoch goes.
    TRY(execute_statement_with_params(connection, "DELETE FROM local_draw_lan_coordinator WHERE ?1 IS NULL OR epoch_id = ?1", { epoch_id }));
    return {};
}

Result<> claim_draw_lan_coordinator(OpenCompetition& competition, std::string const& epoch_id)
{
    auto const package_digest = TRY(competition.package_digest());
    // Earlier claims go whatever their package or epoch, so that the new row is the only one.
    TRY(clear_draw_lan_coordinators(competition.database));
    TRY(execute_statement_with_params(competition.database,
        "INSERT INTO local_draw_lan_coordinator (workspace_id, package_digest, epoch_id) VALUES (1, ?1, ?2)", { package_digest, epoch_id }));
    return {};
}

// Asks for this very run: the answer turns false once another epoch has taken the claim or it was
// ended.
Result<bool> has_draw_lan_claim(ProgramScope const& scope, std::string const& epoch_id)
{
    return TRY(query_one_row(scope.competition.database,
        "SELECT EXISTS(SELECT 1 FROM local_draw_lan_coordinator WHERE workspace_id = 1 AND package_digest = ?1 AND epoch_id = ?2)",
        { scope.package_digest, epoch_id }, &Row::column_flag));
}

Result<bool> has_draw_lan_claim(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return TRY(query_one_row(competition.database,
        "SELECT EXISTS(SELECT 1 FROM local_draw_lan_coordinator WHERE workspace_id = 1 AND package_digest = ?1)", { package_digest }, &Row::column_flag));
}

Result<> end_draw_lan_claim_of_dead_program(Connection& connection)
{
    // Without a claim there is nothing to clear, and the lock file is not touched.
    if (!TRY(query_one_row(connection, "SELECT EXISTS(SELECT 1 FROM local_draw_lan_coordinator)", {}, &Row::column_flag)))
        return {};
    auto const lock = lock_draw_lan_coordinator_file(connection);
    // A busy lock means that the claim belongs to a coordinator that runs, so it stays and this
    // counts as success.
    if (!lock)
        return lock.error().code == ErrorCode::draw_lan_busy ? Result<> {} : fail(lock.error());
    TRY(clear_draw_lan_coordinators(connection));
    return {};
}

DatabaseResult<> retire_draw_lan_coordinator_epoch(Connection& connection, std::string const& epoch_id)
{
    // If a later run has claimed the database since, its epoch differs and its row stays.
    return end_claim(connection, epoch_id);
}

DatabaseResult<> clear_draw_lan_coordinators(Connection& connection)
{
    return end_claim(connection, {});
}

Result<std::optional<FileLock>> clear_draw_lan_coordinator(ProgramScope const& scope)
{
    // Only an active lease stands in the way of a change. Without one the claim is left alone,
    // even that of a dead run, and no lock is handed out.
    if (!TRY(read_active_draw_lan_lease(scope)))
        return std::nullopt;
    auto lock = lock_draw_lan_coordinator_file(scope.competition.database);
    if (!lock && lock.error().code == ErrorCode::draw_lan_busy)
        return fail(ErrorCode::draw_lan_busy); // what is in the way is the comparison, not the coordinator
    if (!lock)
        return fail(lock.error());
    // This ends the leases of other programs too, not just the one found above.
    TRY(clear_draw_lan_coordinators(scope.competition.database));
    // The deletion is not yet committed here. If the lock were let go now, a new coordinator could
    // start before the caller's transaction ends.
    return std::move(*lock);
}

Result<std::optional<DrawLanLease>> read_active_draw_lan_lease(ProgramScope const& scope)
{
    // The remaining time is rounded up to whole seconds: 1 ms gives (1 + 999) / 1000 = 1, and 1001
    // ms gives 2. As expired rows are filtered out, the result is never 0. The min keeps it at 300
    // or less when the stored tick lies further ahead than a new lease could reach.
    return TRY(query_optional_row(scope.competition.database,
        "SELECT lease_id, command_id, candidate_digest, expected_revision, preview_token, (min(?3, expires_tick_ms - ?4) + 999) / 1000"
        " FROM local_draw_lan_lease"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND expires_tick_ms > ?4",
        { scope.package_digest, scope.program.id, lease_milliseconds, milliseconds_since_start() },
        [](Row const& row) {
            return DrawLanLease { row.column_text(0), row.column_text(1), row.column_bytes(2), row.column_u32(3), row.column_text(4), row.column_u32(5) };
        }));
}

Result<DrawLanLease> insert_draw_lan_lease(ProgramScope const& scope, std::string const& command_id, Bytes32 const& candidate_digest, std::uint32_t expected_revision, std::string const& preview_token)
{
    // Each lease gets a fresh id, so whoever still holds the id of a replaced lease cannot end the
    // new one. The statement does not check whether the lease it replaces has run out.
    auto const lease_id = TRY(random_uuid()).to_string();
    TRY(execute_statement_with_params(scope.competition.database,
        "INSERT OR REPLACE INTO local_draw_lan_lease"
        " (workspace_id, package_digest, program_id, lease_id, command_id, candidate_digest, expected_revision, preview_token, expires_tick_ms)"
        " VALUES (1, ?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
        { scope.package_digest, scope.program.id, lease_id, command_id, candidate_digest, expected_revision, preview_token, milliseconds_since_start() + lease_milliseconds }));
    return DrawLanLease { lease_id, command_id, join_bytes(candidate_digest), expected_revision, preview_token, lease_milliseconds / 1000 };
}

Result<bool> end_draw_lan_lease(ProgramScope const& scope, std::string const& lease_id)
{
    // The row is deleted even when it has run out, and RETURNING tells whether it was still active
    // at that moment. An unknown id deletes nothing and gives false.
    auto const was_active = TRY(query_optional_row(scope.competition.database,
        "DELETE FROM local_draw_lan_lease WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND lease_id = ?3"
        " RETURNING expires_tick_ms > ?4",
        { scope.package_digest, scope.program.id, lease_id, milliseconds_since_start() }, &Row::column_flag));
    return was_active.value_or(false);
}
