#include "commands/Command.h"

#include "commands/Inputs.h"

namespace {

bool is_inside(std::filesystem::path const& path, std::filesystem::path const& folder)
{
    return std::ranges::mismatch(folder, path).in1 == folder.end();
}

// A workspace that the organiser manages admits only operators whose access was checked when it was opened.
Result<> check_managed_command_access(ApplicationState const& state, std::filesystem::path const& folder)
{
    if (is_inside(folder, state.data_folder / "managed-workspaces"))
        return fail(ErrorCode::managed_access_denied);
    return {};
}

}

Result<CommandScope> detail::claim_scope(Command const&, ApplicationState& state, Call const& call)
{
    auto epoch = TRY(WorkspaceEpoch::take_from(call));
    auto scope = TRY(state.scopes.claim_command_scope(epoch.text));
    if (scope.folder())
        TRY(check_managed_command_access(state, *scope.folder()));
    return scope;
}
