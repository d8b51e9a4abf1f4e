#pragma once

#include "database/WorkspaceDatabase.h"
#include "json/Record.h"

// What a workspace database holds, in short.
struct WorkspaceSummary {
    struct Workspace {
        std::string name;
        static const json::Table fields;
        bool operator==(Workspace const&) const = default;
    };

    std::uint32_t schema_version { workspace_schema_version };
    std::optional<Workspace> workspace;
    // The logged operations, the imported roster and the draw revisions together.
    std::uint32_t operation_count { 0 };
    bool roster_imported { false };
    static const json::Table fields;
    bool operator==(WorkspaceSummary const&) const = default;
};

Result<WorkspaceSummary> read_workspace_summary(Connection&);

// Makes the database the workspace of that name. White space around the name is dropped; an empty name, one of more than
// 120 characters or with a line break is invalid_name, and a database that has its workspace workspace_exists.
Result<WorkspaceSummary> create_local_workspace(Connection&, std::string_view name);

// The same within a transaction of the caller and for a name of the program's own. False where there is a workspace
// already, which then keeps its name.
Result<bool> insert_workspace_rows(Connection&, std::string_view name);
