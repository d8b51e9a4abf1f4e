#include "commands/CommandTable.h"
#include "commands/Inputs.h"

namespace commands {

namespace {

Result<> lock_desktop_roster(ApplicationCall& call, WorkspaceEpoch const& epoch)
{
    auto claim = TRY(call.state.scopes.claim_workspace_if_epoch(epoch.text));
    TRY(call.state.session.stop_background_sessions());
    return claim.release();
}

constexpr Command workspace_commands[] {
    command<lock_desktop_roster>("lock_desktop_roster"),
};

}

}

std::span<Command const> workspace_commands()
{
    return commands::workspace_commands;
}
