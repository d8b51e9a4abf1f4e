#pragma once

#include <filesystem>
#include <functional>

#include "platform/Files.h"
#include "roster/RosterStore.h"
#include "workspace/CopyDates.h"
#include "workspace/WorkspaceDatabases.h"

// The competitions that this computer keeps, each with a workspace of its own, its slot, in the program's data folder:
//
//     workspace.sqlite3                           the slot "legacy": the workspace of the data folder itself
//     workspaces/<identifier>/workspace.sqlite3   any other slot, named by its folder
//     workspaces/.staging-<6 characters>/         a slot that is being made; it is renamed when it is whole
//     workspaces/.catalog.lock                    held by whoever makes slots
//
// Slots are never removed or replaced. Whoever reads them takes no lock and meets only whole ones. An unknown identifier
// is workspace_changed.

struct WorkspaceSlotSummary {
    std::string id;
    bool roster_imported { false };
    // The slot cannot be read.
    bool unavailable { false };

    bool operator==(WorkspaceSlotSummary const&) const = default;
    static json::Table const fields;
};

struct WorkspaceSlotMatch {
    std::string id;
    // Of the competition.
    std::string name;
    std::string starts_on;
    std::string ends_on;

    bool operator==(WorkspaceSlotMatch const&) const = default;
    static json::Table const fields;
};

// A slot as it stands once a roster was put into it or read from it.
struct OpenedWorkspaceSlot {
    std::string id;
    OpenRoster roster;
    WorkspaceSummary status;
};

Result<std::vector<WorkspaceSlotSummary>> list_workspace_slots(std::filesystem::path const& data_folder);

// Of the slots that can be read.
Result<std::vector<CopyDates>> list_copy_dates(std::filesystem::path const& data_folder);

// The slots whose rosters open with the code.
Result<std::vector<WorkspaceSlotMatch>> find_workspace_slots_by_code(std::filesystem::path const& data_folder, std::string_view transfer_code);

// The folder of a slot.
Result<std::filesystem::path> resolve_workspace_slot(std::filesystem::path const& data_folder, std::string_view id);

// Opens the roster of a slot with its code.
Result<OpenedWorkspaceSlot> open_workspace_slot(WorkspaceDatabases&, std::filesystem::path const& data_folder, std::string const& id, std::string_view transfer_code);

// Puts a package into the slot that holds it already, and of several into the one with the latest entry, or else the one that
// was written last; into the workspace of the data folder while that is free for a roster; or into a new slot. Another package
// of a competition that has its slot is roster_conflict. Slots that cannot be read are passed over.
Result<OpenedWorkspaceSlot> import_workspace_slot(WorkspaceDatabases&, std::filesystem::path const& data_folder, std::string_view package, std::string_view transfer_code);

// The right to make slots. Nobody waits for it: workspace_busy while someone else has it.
Result<FileLock> acquire_catalog_lock(std::filesystem::path const& data_folder);

// Makes a slot out of what the given step puts into its empty database. Nothing remains when the step fails. Needs the
// catalog lock.
using FillSlot = std::function<Result<std::pair<OpenRoster, WorkspaceSummary>>(Connection&)>;
Result<OpenedWorkspaceSlot> create_staged_slot(WorkspaceDatabases&, std::filesystem::path const& data_folder, FillSlot const&);
