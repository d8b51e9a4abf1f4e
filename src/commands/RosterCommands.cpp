/*
 * Opens, imports, compares and updates the roster of a workspace. Opening reads a roster already
 * stored in the database, while importing unpacks a package and stores it first; both then make it
 * the roster of the session. Comparing, previewing and exporting work against the roster of a
 * session that is already open.
 */
#include "commands/CommandTable.h"
#include "roster/RosterStore.h"
#include "update/RosterUpdate.h"

namespace commands {

namespace {

Result<DesktopRoster> open_desktop_roster(DefaultWorkspaceCall& call, std::string const& transfer_code)
{
    auto opened = TRY(load_roster_import(call.database, decode_transfer_code(transfer_code)));
    TRY(call.state.session.open(opened, call.state.databases, call.database_path()));
    // The roster is moved out last, because opening the session still needs it whole.
    return std::move(opened.roster);
}

Result<WorkspaceRosterStatus> import_desktop_roster(DefaultWorkspaceCall& call, std::string const& package, std::string const& transfer_code)
{
    // A package that does not open with this code ends the import here, before the database or the
    // session is touched.
    auto opened = TRY(open_desktop_roster_package(package, decode_transfer_code(transfer_code)));
    auto status = TRY(store_roster_import(call.database, package, opened.roster));
    // Comes after storing, so a roster that could not be stored does not become the session's.
    TRY(call.state.session.open(opened, call.state.databases, call.database_path()));
    return WorkspaceRosterStatus { std::move(status), std::move(opened.roster) };
}

Result<DesktopRosterComparison> compare_desktop_roster(ScopedCall& call, std::string const& package, std::string const& transfer_code)
{
    // The hold lasts until the comparison is done, so the roster cannot be replaced underneath it.
    auto session = TRY(call.state.session.hold());
    return compare_roster_package(session->roster, package, transfer_code);
}

Result<DesktopRosterUpdatePreview> preview_desktop_roster_update(SessionCall& call, std::string const& package, std::string const& transfer_code)
{
    return preview_roster_update(call.competition, package, transfer_code);
}

Result<SavedFileLocation> export_desktop_roster_update(SessionCall& call, std::string const& package, std::string const& transfer_code, std::string const& token)
{
    return export_roster_update(call.competition, call.folder(), package, transfer_code, token);
}

constexpr Command roster_commands[] {
    command<open_desktop_roster>("open_desktop_roster", { "transferCode" }),
    command<import_desktop_roster>("import_desktop_roster", { "packageText", "transferCode" }),
    command<compare_desktop_roster>("compare_desktop_roster", { "packageText", "transferCode" }),
    command<preview_desktop_roster_update>("preview_desktop_roster_update", { "packageText", "transferCode" }, ManagedAccess::Work),
    command<export_desktop_roster_update>("export_desktop_roster_update", { "packageText", "transferCode", "token" }),
};

}

}

std::span<Command const> roster_commands()
{
    return commands::roster_commands;
}
