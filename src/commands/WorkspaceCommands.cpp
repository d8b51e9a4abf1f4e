/*
 * Reports on the current workspace, creates a local one by name, and closes one. The first three
 * work on the database of their call, while closing goes through a claim.
 */
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "database/WorkspaceTables.h"
#include "workspace/WorkspaceSummary.h"

namespace commands {

namespace {

Result<WorkspaceSummary> get_workspace_status(WorkspaceCall& call)
{
    return read_workspace_summary(call.database);
}

// In seconds since 1970.
Result<std::optional<std::int64_t>> get_last_entry(WorkspaceCall& call)
{
    return TRY(find_last_entry(call.database));
}

Result<WorkspaceSummary> create_local_workspace(DefaultWorkspaceCall& call, std::string const& name)
{
    return ::create_local_workspace(call.database, name);
}

Result<> lock_desktop_roster(ApplicationCall& call, WorkspaceEpoch const& epoch)
{
    // The claim is asked for with the epoch that came with the call. If it is refused,
    // close_workspace is not run and the error goes to the page.
    auto claim = TRY(call.state.scopes.claim_workspace_if_epoch(epoch.text));
    return close_workspace(call.state, claim);
}

constexpr Command workspace_commands[] {
    command<get_workspace_status>("get_workspace_status", ManagedAccess::View),
    command<get_last_entry>("get_last_entry", ManagedAccess::View),
    command<create_local_workspace>("create_local_workspace", { "name" }),
    command<lock_desktop_roster>("lock_desktop_roster"),
};

}

}

std::span<Command const> workspace_commands()
{
    return commands::workspace_commands;
}
