#include "draw/DrawStore.h"

#include "database/Query.h"
#include "draw/DrawCoordination.h"
#include "draw/ProgramStarts.h"
#include "platform/Sealing.h"
#include "roster/RosterStore.h"

static constexpr std::size_t greatest_record_size = 4 << 20;

static Bytes encode_draw_record_context(DrawRecordContext const& context, std::uint32_t revision)
{
    return join_bytes("trevalon.desktop-draw:1", context.package_digest, context.export_id, context.program_id, revision);
}

Result<DrawRecordContext> require_program_in_roster(Connection& connection, DesktopRoster const& roster, std::string_view program_id)
{
    auto const* program = roster.find_program(program_id);
    if (!program)
        return fail(ErrorCode::draw_program_invalid);
    auto digest = TRY(roster_digest_for_competition(connection, roster));
    return DrawRecordContext { roster.export_id, program->id, digest };
}

Result<std::optional<DesktopSavedDraw>> load_desktop_draw(Connection& connection, OpenRoster const& open, std::string_view program_id)
{
    auto context = TRY(require_program_in_roster(connection, open.roster, program_id));
    return read_latest_draw_revision(connection, context, open.key);
}

Result<DesktopProgramDraw> load_roster_program(Connection& connection, OpenRoster const& open, std::string_view program_id)
{
    return load_roster_program(open.roster, program_id, TRY(load_desktop_draw(connection, open, program_id)));
}

Result<std::optional<DesktopSavedDraw>> read_latest_draw_revision(Connection& connection, DrawRecordContext const& context, Bytes32 const& key, std::optional<std::uint32_t> revision)
{
    struct Stored {
        std::uint32_t revision;
        Bytes sealed_record;
    };

    auto stored = TRY(query_optional_row(connection,
        "SELECT revision, sealed_record FROM local_draw_revision"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND (?3 IS NULL OR revision = ?3)"
        " ORDER BY revision DESC LIMIT 1",
        { context.package_digest, context.program_id, revision },
        [](Row const& row) { return Stored { row.column_u32(0), row.column_bytes(1) }; }));
    if (!stored)
        return std::nullopt;
    auto text = TRY(open_sealed_record(key, encode_draw_record_context(context, stored->revision), stored->sealed_record));
    auto draw = TRY_OR(json::read<DesktopSavedDraw>(text_of(text)), ErrorCode::storage_unavailable);
    if (draw.revision != stored->revision)
        return fail(ErrorCode::storage_unavailable);
    return draw;
}

// The time is now when none is given.
static Result<> write_draw_revision(Connection& connection, DrawRecordContext const& context, Bytes32 const& key, DesktopSavedDraw const& draw, std::optional<std::int64_t> recorded_at = {})
{
    auto const text = json::write(draw);
    if (text.size() > greatest_record_size)
        return fail(ErrorCode::draw_input_invalid);
    auto const sealed = TRY(seal_record(key, encode_draw_record_context(context, draw.revision), bytes_of(text)));
    TRY(execute_statement_with_params(connection,
        "INSERT INTO local_draw_revision (workspace_id, package_digest, program_id, revision, sealed_record, recorded_at)"
        " VALUES (1, ?1, ?2, ?3, ?4, coalesce(?5, unixepoch()))",
        { context.package_digest, context.program_id, draw.revision, sealed, recorded_at }));
    return {};
}

Result<> insert_draw_revision(Connection& connection, DrawRecordContext const& context, Bytes32 const& key, DesktopSavedDraw const& draw)
{
    return write_draw_revision(connection, context, key, draw);
}

Result<> save_desktop_draw_revision(Connection& connection, OpenRoster const& open, std::string_view program_id, DesktopSavedDraw const& draw)
{
    auto transaction = TRY(Transaction::begin(connection));
    auto context = TRY(require_program_in_roster(connection, open.roster, program_id));
    auto latest = TRY(read_latest_draw_revision(connection, context, open.key));
    if (latest == draw)
        return {};
    if (draw.revision != (latest ? latest->revision : 0) + 1)
        return fail(ErrorCode::draw_stale);
    auto coordination = TRY(clear_draw_lan_coordinator(connection, context));
    TRY(insert_draw_revision(connection, context, open.key, draw));
    TRY(transaction.commit());
    return {};
}

Result<> copy_draw_revisions(Connection& old_connection, OpenRoster const& old_roster, Connection& new_connection, OpenRoster const& new_roster, std::string_view program_id)
{
    struct Stored {
        std::uint32_t revision;
        std::int64_t recorded_at;
    };

    auto old_context = TRY(require_program_in_roster(old_connection, old_roster.roster, program_id));
    auto new_context = TRY(require_program_in_roster(new_connection, new_roster.roster, program_id));
    auto revisions = TRY(query_all_rows(old_connection,
        "SELECT revision, recorded_at FROM local_draw_revision WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 ORDER BY revision",
        { old_context.package_digest, old_context.program_id },
        [](Row const& row) { return Stored { row.column_u32(0), row.column_i64(1) }; }));
    for (auto [revision, recorded_at] : revisions) {
        auto draw = TRY(read_latest_draw_revision(old_connection, old_context, old_roster.key, revision));
        if (!draw)
            return fail(ErrorCode::storage_unavailable);
        TRY(write_draw_revision(new_connection, new_context, new_roster.key, *draw, recorded_at));
    }
    return {};
}

std::string derive_draw_command_id(DrawRecordContext const& context, std::string_view purpose, DesktopSavedDraw const& draw)
{
    return Uuid::from_bytes(sha256(join_bytes(purpose, encode_draw_record_context(context, draw.revision), draw.token)), 8).to_string();
}
