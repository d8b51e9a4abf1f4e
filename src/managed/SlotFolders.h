#pragma once

#include "managed/SignedDocuments.h"
#include "platform/Files.h"
#include "roster/RosterStore.h"

// The folder of the competitions on loan, managed-workspaces in the program's data folder:
//
//     authorization.sqlite3            which slots there are, and who may open them (managed/AuthorizationStore.h)
//     slots/<id>/workspace.sqlite3     the workspace of a slot
//     slots/<id>/local.lock            held by whoever has the copy open or changes it
//     slots/<id>/backups/              its backups
//     slots/staging-<6 characters>/    a slot that is being made; it is renamed when it is whole
//
// A folder that the store does not know is ignored. Links are never followed. Failures of files and folders are
// managed_access_unavailable.

constexpr auto managed_workspaces_name = "managed-workspaces";

std::filesystem::path managed_slots_in(std::filesystem::path const& root);

// Where a slot has its folder, if it has one. managed_access_denied for an id that is not written as the program does it.
Result<std::filesystem::path> managed_slot_folder(std::filesystem::path const& root, std::string_view slot_id);

// The folder of a slot that has its database.
Result<std::filesystem::path> find_managed_slot(std::filesystem::path const& root, std::string_view slot_id);

// workspace_busy while anyone else holds the slot, in this program or another.
Result<FileLock> lock_managed_slot(std::filesystem::path const& slot_folder);

// A new slot, not yet under its name. Its database is what the given step puts into an empty file.
Result<PendingFolder> stage_managed_slot(std::filesystem::path const& root, std::function<Result<>(std::filesystem::path const& database)> const& fill);

// A copy that begins anew where a workspace says who this computer is: it has no lease on start orders, and logs marks under a
// name of its own. Every failure is backup_writing_failed.
Result<PendingFolder> stage_managed_copy(std::filesystem::path const& root, Connection& workspace);

// The roster of a slot, which must be the one of its grant. managed_access_denied for any other.
Result<OpenRoster> load_granted_roster(Connection& workspace, OfflineGrant const&, Bytes32 const& roster_key);
