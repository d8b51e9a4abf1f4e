#pragma once

#include "roster/OpenCompetition.h"
#include "roster/RosterStore.h"
#include "workspace/SavedFiles.h"

// Backup files, with which another computer goes on with a competition. Whoever has the transfer code of the roster can open
// them, and nobody else:
//
//     offset  length  content
//     0       t       tag of the kind, in ASCII
//     t       2       0, 1
//     t + 2   n       image of the workspace (backup/BackupImage.h) as a sealed record (platform/Sealing.h) under the
//                     roster's key, with the context of the kind as its associated data
//
// A file has at most 64 MiB. All kinds but the first carry the journal of start orders between a coordinator and its
// reserve (coordination/DrawReserve.h).

enum class DesktopBackupKind : std::uint8_t {
    Workspace,
    Reserve, // the reserve's journal, for a third computer
    Return, // the role and the journal on their way back to the coordinator
    Rearm, // the coordinator's journal, to prepare the reserve anew
};

constexpr SavedFileFolder backup_files { "backups", ErrorCode::backup_writing_failed };

// Saves the workspace as it stands at one moment; others may go on writing. draw_lan_conflict while the role of the
// coordinator is where this kind makes no sense.
Result<SavedFileLocation> write_desktop_backup_file(OpenCompetition&, std::filesystem::path const& workspace_folder, DesktopBackupKind);

// The same for a file with which the coordinator's role leaves this computer. The step that gives the role away is done in the
// copy that goes into the file, and in the workspace only once the whole file is on the disk: where that fails, the role stays.
// The step must change nothing when it is done again; then the file is written anew.
Result<SavedFileLocation> write_backup_with_role(OpenCompetition&, std::filesystem::path const& workspace_folder, DesktopBackupKind, std::function<Result<>(OpenCompetition&)> const& give_role_away);

// The reserve's backup, which the operator may ask for once the coordinator has met the reserve.
Result<SavedFileLocation> write_reserve_journal_copy(OpenCompetition&, std::filesystem::path const& workspace_folder);

// Fills an empty workspace from a backup file, with all of it or nothing. Every history comes as it was, with its numbers
// and times; this computer writes on under a name of its own. A file that is damaged, of another kind, or sealed with
// another key is backup_invalid, and a workspace that holds anything backup_destination_not_empty.
Result<std::pair<OpenRoster, WorkspaceSummary>> restore_desktop_backup_file(Connection&, ByteView file, std::optional<Bytes32> const& roster_key, DesktopBackupKind);
