#include "commands/CommandTable.h"
#include "roster/RosterStore.h"

namespace commands {

namespace {

Result<DesktopRoster> open_desktop_roster(DefaultWorkspaceCall& call, std::string const& transfer_code)
{
    auto opened = TRY(load_roster_import(call.database, transfer_code));
    TRY(call.state.session.open(opened));
    return std::move(opened.roster);
}

Result<WorkspaceRosterStatus> import_desktop_roster(DefaultWorkspaceCall& call, std::string const& package, std::string const& transfer_code)
{
    auto opened = TRY(open_desktop_roster_package(package, transfer_code));
    auto status = TRY(store_roster_import(call.database, package, opened.roster));
    TRY(call.state.session.open(opened));
    return WorkspaceRosterStatus { std::move(status), std::move(opened.roster) };
}

constexpr Command roster_commands[] {
    command<open_desktop_roster>("open_desktop_roster", { "transferCode" }),
    command<import_desktop_roster>("import_desktop_roster", { "packageText", "transferCode" }),
};

}

}

std::span<Command const> roster_commands()
{
    return commands::roster_commands;
}
