#pragma once

#include "roster/RosterPackage.h"
#include "workspace/WorkspaceSummary.h"

// A workspace holds at most one roster: its package as it came, never the opened roster or the transfer code. Draws,
// set-ups, marks and results belong to that one package, so it is never replaced; a newer roster makes a new workspace.

// Which competition and package a workspace holds.
struct RosterIdentity {
    std::string competition_id;
    Bytes package_digest;

    bool is_of_competition(DesktopRoster const&) const;
};

// What the page gets when a roster has come into the workspace.
struct WorkspaceRosterStatus {
    WorkspaceSummary status;
    DesktopRoster roster;

    static json::Table const fields;
};

// Puts a package that was just opened into the workspace, which gets a name if it has none. The same package again
// changes nothing.
Result<WorkspaceSummary> store_roster_import(Connection&, std::string_view package, DesktopRoster const&);

// The stored package as it came.
Result<std::string> read_roster_package(Connection&);
// Reads the stored package and opens it as open_desktop_roster_package does.
Result<OpenRoster> load_roster_import(Connection&, std::optional<Bytes32> const& key);

// Nothing when the workspace holds no package. Opens none.
DatabaseResult<std::optional<RosterIdentity>> read_roster_import_digest(Connection&);
