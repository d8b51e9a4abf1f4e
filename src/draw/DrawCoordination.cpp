/*
 * A change of a program on this computer first looks for an active lease. If there is one, it
 * takes the coordinator's file lock, which succeeds only when no coordinator runs, and then
 * deletes the claim left behind. The lock passes to the caller.
 */
#include "draw/DrawCoordination.h"

#include "database/Query.h"
#include "platform/Clock.h"

Result<std::optional<DrawLanLease>> read_active_draw_lan_lease(ProgramScope const& scope)
{
    return TRY(query_optional_row(scope.competition.database,
        "SELECT lease_id, command_id, candidate_digest, expected_revision, preview_token, (min(?3, expires_tick_ms - ?4) + 999) / 1000"
        " FROM local_draw_lan_lease"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND expires_tick_ms > ?4",
        { scope.package_digest, scope.program.id, draw_lan_lease_milliseconds, milliseconds_since_start() },
        [](Row const& row) {
            return DrawLanLease { row.column_text(0), row.column_text(1), row.column_bytes(2), row.column_u32(3), row.column_text(4), row.column_u32(5) };
        }));
}

Result<FileLock> lock_draw_lan_coordinator_file(Connection& connection)
{
    auto const* file = sqlite3_db_filename(connection.handle(), "main");
    std::error_code error;
    // The engine may have no file name to give, and a path cannot be built from a null pointer.
    auto path = std::filesystem::canonical(file ? file : "", error);
    if (error)
        return fail(ErrorCode::storage_unavailable);
    path += ".draw-lan.lock";
    auto lock = FileLock::acquire(path);
    if (!lock && lock.error().code == ErrorCode::workspace_busy)
        return fail(ErrorCode::draw_lan_busy);
    return lock;
}

Result<std::optional<FileLock>> clear_draw_lan_coordinator(ProgramScope const& scope)
{
    if (!TRY(read_active_draw_lan_lease(scope)))
        return std::nullopt;
    auto lock = TRY(lock_draw_lan_coordinator_file(scope.competition.database));
    // Only the claim of this package is withdrawn. TRY above has already returned if the lock was
    // taken, so a running coordinator keeps its row.
    TRY(execute_statement_with_params(scope.competition.database,
        "DELETE FROM local_draw_lan_coordinator WHERE workspace_id = 1 AND package_digest = ?1", { scope.package_digest }));
    return lock;
}
