/*
 * Creates the one workspace of a database and sums up what the database holds.
 * create_local_workspace() checks the name, inserts the rows and reads the summary within a single
 * transaction, so the summary it returns already counts the creation.
 */
#include "workspace/WorkspaceSummary.h"

#include "base/Text.h"

static constexpr json::Field workspace_fields[] {
    json::field<&WorkspaceSummary::Workspace::name>("name"),
};
const json::Table WorkspaceSummary::Workspace::fields { "Workspace", json::closed, workspace_fields };

static constexpr json::Field summary_fields[] {
    json::field<&WorkspaceSummary::schema_version>("schemaVersion"),
    json::field<&WorkspaceSummary::workspace>("workspace"),
    json::field<&WorkspaceSummary::operation_count>("operationCount"),
    json::field<&WorkspaceSummary::roster_imported>("rosterImported"),
};
const json::Table WorkspaceSummary::fields { "WorkspaceSummary", json::closed, summary_fields };

Result<WorkspaceSummary> read_workspace_summary(Connection& connection)
{
    // One statement, so all figures come from the same state. With 12 operations, 1 roster import
    // and 3 draw revisions the count is 16.
    return TRY(query_one_row(connection,
        "SELECT"
        " (SELECT name FROM local_workspace WHERE id = 1),"
        " (SELECT COUNT(*) FROM local_operation) + (SELECT COUNT(*) FROM local_roster_import) + (SELECT COUNT(*) FROM local_draw_revision),"
        " EXISTS(SELECT 1 FROM local_roster_import WHERE workspace_id = 1)",
        {},
        [](Row const& row) {
            WorkspaceSummary summary { .operation_count = row.column_u32(1), .roster_imported = row.column_flag(2) };
            // Without a workspace row the subquery gives NULL, and the workspace stays unset.
            if (auto name = row.column_optional_text(0))
                summary.workspace = { std::move(*name) };
            return summary;
        }));
}

Result<bool> insert_workspace_rows(Connection& connection, std::string_view name)
{
    // The row's id is fixed at 1, so a second insert conflicts, changes 0 rows and logs nothing.
    if (TRY(execute_statement_with_params(connection, "INSERT INTO local_workspace (id, name) VALUES (1, ?1) ON CONFLICT(id) DO NOTHING", { name })) == 0)
        return false;
    TRY(execute_statement_with_params(connection, "INSERT INTO local_operation (workspace_id, kind) VALUES (1, 'workspace_created')", {}));
    return true;
}

Result<WorkspaceSummary> create_local_workspace(Connection& connection, std::string_view name)
{
    name = trim(name);
    // Checked after trimming: a name of blanks alone counts as empty.
    if (name.empty() || count_characters(name) > 120 || has_control_character(name))
        return fail(ErrorCode::invalid_name);

    auto transaction = TRY(Transaction::begin(connection));
    if (!TRY(insert_workspace_rows(connection, name)))
        return fail(ErrorCode::workspace_exists);
    // Read before the commit, so that a failure here leaves no workspace behind.
    auto summary = TRY(read_workspace_summary(connection));
    TRY(transaction.commit());
    return summary;
}
