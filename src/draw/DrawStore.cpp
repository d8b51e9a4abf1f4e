/*
 * Keeps the revisions of start orders as sealed rows in the database, and reads, appends and
 * copies them. All reading of records goes through read_latest_draw_revision and all writing
 * through write_draw_revision, so both sides use the same binding of a record to its package,
 * export, program and number. A save checks the latest revision and inserts the next one within a
 * single transaction.
 */
#include "draw/DrawStore.h"

#include "database/Query.h"
#include "draw/CoordinatorClaim.h"
#include "draw/ProgramStarts.h"
#include "platform/Sealing.h"

// 4 times 2 to the power of 20, which is 4194304 bytes. It limits the JSON text before sealing.
static constexpr std::size_t greatest_record_size = 4 << 20;

static Bytes draw_binding(ProgramScope const& scope, std::uint32_t revision)
{
    // Sealing and opening must be given the same bytes. They also enter the command identifiers,
    // so a change here would give a new identifier to a draw that was already exported.
    return join_bytes("trevalon.desktop-draw:1", scope.package_digest, scope.competition.roster.export_id, scope.program.id, revision);
}

Result<std::optional<DesktopSavedDraw>> load_desktop_draw(OpenCompetition& competition, std::string_view program_id)
{
    return read_latest_draw_revision(TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid)));
}

Result<DesktopProgramDraw> load_roster_program(OpenCompetition& competition, std::string_view program_id)
{
    return load_roster_program(competition.roster, program_id, TRY(load_desktop_draw(competition, program_id)));
}

Result<std::optional<DesktopSavedDraw>> read_latest_draw_revision(ProgramScope const& scope, std::optional<std::uint32_t> revision)
{
    struct Stored {
        std::uint32_t revision;
        Bytes sealed_record;
    };

    // A null revision switches the last condition off, and the sorting picks the newest row. With
    // revisions 1, 2 and 3 stored, null gives 3, while 2 gives 2 and 7 gives nothing.
    auto stored = TRY(query_optional_row(scope.competition.database,
        "SELECT revision, sealed_record FROM local_draw_revision"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND (?3 IS NULL OR revision = ?3)"
        " ORDER BY revision DESC LIMIT 1",
        { scope.package_digest, scope.program.id, revision },
        [](Row const& row) { return Stored { row.column_u32(0), row.column_bytes(1) }; }));
    if (!stored)
        return std::nullopt;
    // The binding takes the number from the row, as the caller may have asked for none.
    auto draw = TRY(scope.competition.unseal_as<DesktopSavedDraw>(draw_binding(scope, stored->revision), stored->sealed_record));
    // The number stands in the record and in the column; if they differ, neither is believed.
    if (draw.revision != stored->revision)
        return fail(ErrorCode::storage_unavailable);
    return draw;
}

// The time is now when none is given, and the row stands behind all others.
static Result<> write_draw_revision(ProgramScope const& scope, DesktopSavedDraw const& draw, std::optional<std::int64_t> recorded_at = {}, std::optional<std::int64_t> row_id = {})
{
    auto const text = json::write(draw);
    if (text.size() > greatest_record_size)
        return fail(ErrorCode::draw_input_invalid);
    auto const sealed = TRY(scope.competition.seal(draw_binding(scope, draw.revision), bytes_of(text)));
    // Null is allowed for both optional values: SQLite then chooses the rowid itself, and coalesce
    // puts in the present time.
    TRY(execute_statement_with_params(scope.competition.database,
        "INSERT INTO local_draw_revision (rowid, workspace_id, package_digest, program_id, revision, sealed_record, recorded_at)"
        " VALUES (?6, 1, ?1, ?2, ?3, ?4, coalesce(?5, unixepoch()))",
        { scope.package_digest, scope.program.id, draw.revision, sealed, recorded_at, row_id }));
    return {};
}

// Does not check whether the number follows the latest one. The caller must have done so in the
// same transaction.
Result<> insert_draw_revision(ProgramScope const& scope, DesktopSavedDraw const& draw)
{
    return write_draw_revision(scope, draw);
}

Result<> save_desktop_draw_revision(OpenCompetition& competition, std::string_view program_id, DesktopSavedDraw const& draw)
{
    // Declared before the transaction because locals are destroyed in reverse order, which
    // releases the lock last.
    std::optional<FileLock> coordinator; // kept away until the transaction has ended, however it does
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    auto latest = TRY(read_latest_draw_revision(scope));
    // The same draw sent twice succeeds without a second row.
    if (latest == draw)
        return {};
    // After revision 4 only 5 is accepted, and 1 when nothing is saved yet.
    if (draw.revision != (latest ? latest->revision : 0) + 1)
        return fail(ErrorCode::draw_stale);
    // Called only after both checks, so a repeated or stale save does not reach it.
    coordinator = TRY(clear_draw_lan_coordinator(scope));
    TRY(insert_draw_revision(scope, draw));
    TRY(transaction.commit());
    return {};
}

Result<> copy_draw_revisions(OpenCompetition& from, OpenCompetition& to, std::string_view program_id)
{
    struct Stored {
        std::uint32_t revision;
        std::int64_t recorded_at;
        std::int64_t row_id;
    };

    auto const old_scope = TRY(from.find_program(program_id, ErrorCode::draw_program_invalid));
    auto const new_scope = TRY(to.find_program(program_id, ErrorCode::draw_program_invalid));
    // Only the numbers, times and row numbers are listed here; the records are opened one by one
    // below.
    auto revisions = TRY(query_all_rows(from.database,
        "SELECT revision, recorded_at, rowid FROM local_draw_revision WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 ORDER BY revision",
        { old_scope.package_digest, old_scope.program.id },
        [](Row const& row) { return Stored { row.column_u32(0), row.column_i64(1), row.column_i64(2) }; }));
    for (auto [revision, recorded_at, row_id] : revisions) {
        // The record cannot be copied as sealed bytes, since its binding names the old package and
        // export. It is opened with the old scope and sealed anew with the new one.
        auto draw = TRY(read_latest_draw_revision(old_scope, revision));
        if (!draw)
            return fail(ErrorCode::storage_unavailable);
        // The rowid is kept as well, so it must still be free in the target, or the insert fails.
        // No transaction is opened here; a caller that wants all revisions or none must hold one.
        TRY(write_draw_revision(new_scope, *draw, recorded_at, row_id));
    }
    return {};
}

std::string derive_draw_command_id(ProgramScope const& scope, std::string_view purpose, DesktopSavedDraw const& draw)
{
    // Built from nothing that varies between calls, so the same draw and purpose give the same
    // identifier each time. Another purpose gives another one for the same draw.
    return Uuid::from_bytes(sha256(join_bytes(purpose, draw_binding(scope, draw.revision), draw.token)), 8).to_string();
}
