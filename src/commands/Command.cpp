/*
 * Decides whether a command may run in the workspace that the page shows: the epoch of the call
 * claims the scope, and a folder in the managed storage must also pass the check of its access.
 */
#include "commands/Command.h"

#include "commands/Inputs.h"

namespace {

// Compares whole path components: /a/b contains /a/b/c and itself, but not /a/bc. Links are not
// resolved.
bool is_inside(std::filesystem::path const& path, std::filesystem::path const& folder)
{
    return std::ranges::mismatch(folder, path).in1 == folder.end();
}

// A workspace that the organiser manages admits only what its operator may do at this moment.
Result<> check_managed_access(Command const& command, ApplicationState const& state, std::filesystem::path const& folder)
{
    if (!is_inside(folder, state.managed_storage.root()))
        return {};
    auto const copy = state.managed.open_copy();
    if (!copy || copy->slot->folder != folder)
        return fail(ErrorCode::managed_access_denied);
    auto const access = TRY(read_slot_access(state.managed_storage, copy->slot->access));
    if (access.has_lapsed())
        return fail(ErrorCode::managed_grant_expired);
    // With a status other than Active, View and Backup still pass and Work does not.
    if (command.managed_access == ManagedAccess::Refused || (command.managed_access == ManagedAccess::Work && access.status != SlotStatus::Active))
        return fail(ErrorCode::managed_access_denied);
    return {};
}

}

Result<CommandScope> detail::claim_scope(Command const& command, ApplicationState& state, Call const& call)
{
    auto epoch = TRY(WorkspaceEpoch::take_from(call));
    auto scope = TRY(state.scopes.claim_command_scope(epoch.text));
    if (scope.folder())
        TRY(check_managed_access(command, state, *scope.folder()));
    return scope;
}
