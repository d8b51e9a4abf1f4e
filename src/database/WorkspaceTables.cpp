/*
 * A constant list gives each table of a workspace a set of trait bits, and the functions build
 * their SQL from the lines whose bits match. Table names are therefore written into the statement
 * text, since a parameter can stand for a value but not for a table. One question covers all
 * matching tables in a single statement, while emptying them goes table by table, around a trigger
 * where there is one.
 */
#include "database/WorkspaceTables.h"

#include <algorithm>
#include <iterator>

#include <fmt/format.h>

#include "database/WorkspaceDatabase.h"

using enum WorkspaceTable::Trait;

static constexpr std::uint32_t content = Travels | Counts | Fills;
static constexpr std::uint32_t entry = content | Entered;

// The order of the lines is part of the answer of workspace_tables_with, so a new table goes
// behind those its rows refer to.
static constexpr WorkspaceTable workspace_tables[] {
    { "local_workspace", content },
    { "local_operation", content },
    { "local_roster_import", content },
    { "local_draw_revision", entry | Dated | Growing, "program_id,revision" },
    { "local_result_setup", entry | Dated, "program_id" },
    { "local_result_revision", entry | Dated | Growing, "program_id,performance_id,revision" },
    { "local_score_replica", Personal },
    { "local_score_operation", entry, "replica_id,counter" },
    { "local_draw_lan_coordinator", Role },
    { "local_draw_lan_lease", Personal },
    { "local_draw_lan_receipt", Travels | Counts },
    { "local_draw_lan_line", Travels | Counts },
    { "local_draw_lan_confirmed", content },
    { "local_draw_lan_failover", content },
    { "local_draw_lan_return_request", RoleRequest },
    { "local_draw_lan_return", content },
    { "local_draw_lan_rearm", content },
    { "local_jumping_replica", Personal },
    { "local_jumping_operation", entry, "replica_id,counter" },
    { "local_jumping_review", entry, "program_id,performance_id", "program_id,performance_id,replica_id,counter" },
    { "local_managed_draw_web", Counts },
};

std::vector<WorkspaceTable> workspace_tables_with(std::uint32_t traits)
{
    std::vector<WorkspaceTable> found;
    // One shared bit is enough: the mask Travels | Role finds tables with either trait, not just
    // those with both.
    std::ranges::copy_if(workspace_tables, std::back_inserter(found), [&](WorkspaceTable const& table) { return (table.traits & traits) != 0; });
    return found;
}

DatabaseResult<bool> has_rows_with(Connection& connection, std::uint32_t traits)
{
    // The leading 0 keeps the statement valid, and its answer false, when no table matches.
    std::string question = "SELECT 0";
    for (auto const& table : workspace_tables_with(traits))
        question += fmt::format(" OR EXISTS(SELECT 1 FROM {})", table.name);
    return query_one_row(connection, question, {}, &Row::column_flag);
}

DatabaseResult<std::optional<std::int64_t>> find_last_entry(Connection& connection)
{
    // This part yields no row, but it names the column for the sorting below and lets each table
    // follow with UNION ALL.
    std::string latest = "SELECT 0 AS recorded_at WHERE false";
    for (auto const& table : workspace_tables_with(WorkspaceTable::Dated)) {
        // A missing table would make the whole statement fail, so a table without key columns
        // here, as in an old schema, is passed over.
        if (!TRY(find_key_columns(connection, table.name)))
            continue;
        latest += fmt::format(" UNION ALL SELECT recorded_at FROM {}", table.name);
        // Rows of a growing table are only appended, so the highest rowid is the latest entry. In
        // an empty table max gives NULL, which equals no rowid, and the table adds nothing.
        if (table.traits & WorkspaceTable::Growing)
            latest += fmt::format(" WHERE rowid = (SELECT max(rowid) FROM {})", table.name);
    }
    return query_optional_row(connection, latest + " ORDER BY recorded_at DESC LIMIT 1", {}, &Row::column_i64);
}

Result<> clear_tables_with(Connection& connection, std::uint32_t traits)
{
    for (auto const& table : workspace_tables_with(traits)) {
        auto const clear = [&]() -> Result<> {
            TRY(execute_batch(connection, fmt::format("DELETE FROM main.{}", table.name)));
            return {};
        };
        auto const guard = fmt::format("{}_no_delete", table.name);
        // without_trigger has to read the trigger's text before it drops it, so it is used only
        // where the trigger exists.
        if (TRY(query_one_row(connection, "SELECT EXISTS(SELECT 1 FROM main.sqlite_schema WHERE type = 'trigger' AND name = ?1)", { guard }, &Row::column_flag)))
            TRY(without_trigger(connection, guard, clear));
        else
            TRY(clear());
    }
    return {};
}

DatabaseResult<std::optional<std::string>> find_key_columns(Connection& connection, std::string_view table)
{
    // The pk column is 0 outside the key and otherwise the place in it, counted from 1. The
    // aggregate gives one row even for an unknown table, with NULL in it, which becomes the empty
    // optional.
    return query_one_row(connection, "SELECT group_concat(name) FROM (SELECT name FROM pragma_table_info(?1, 'main') WHERE pk > 0 ORDER BY pk)", { table }, &Row::column_optional_text);
}
