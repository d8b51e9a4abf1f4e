/*
 * Serves the page's requests around the local network permit and invites of a managed copy. Three
 * commands pass the epoch on to the global functions that do the work, while redeeming an invite
 * goes by channel and codes instead and needs no epoch.
 */
#include "base/Text.h"
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "commands/ManagedCopy.h"
#include "loans/OfficeInvites.h"

namespace commands {

namespace {

Result<ManagedLanReadiness> get_managed_lan_state(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    return read_managed_lan_readiness(call.state, epoch.text);
}

Result<ManagedLanReadiness> refresh_managed_lan_permit(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    // The leading :: names the global function, not the command around it.
    return ::refresh_managed_lan_permit(call.state, epoch.text);
}

Result<ManagedLanInviteCode> create_managed_lan_invite(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    return ::create_managed_lan_invite(call.state, epoch.text);
}

Result<ManagedOperatorCodeStatus> redeem_managed_lan_invite(ApplicationCall& call, std::string const& channel_name, std::string const& code, std::string const& operator_code)
{
    // An unknown channel name is refused before any code is tried.
    auto const channel = find_by_name<Channel>(channel_name);
    if (!channel)
        return fail(ErrorCode::managed_access_denied);
    // The invite code is trimmed, but the operator code is passed on exactly as typed.
    return code_status_of(TRY(::redeem_managed_lan_invite(call.state, *channel, std::string(trim(code)), operator_code)));
}

constexpr Command managed_lan_commands[] {
    command<get_managed_lan_state>("get_managed_lan_state"),
    command<refresh_managed_lan_permit>("refresh_managed_lan_permit"),
    command<create_managed_lan_invite>("create_managed_lan_invite"),
    command<redeem_managed_lan_invite>("redeem_managed_lan_invite", { "channel", "code", "operatorCode" }),
};

}

}

std::span<Command const> managed_lan_commands()
{
    return commands::managed_lan_commands;
}
