#pragma once

#include "managed/ManagedSlots.h"
#include "workspace/SavedFiles.h"

// Backups of competitions on loan. One opens on the installation that wrote it, for an operator of its copy, and nowhere else:
//
//     offset  length  content
//     0       33      TREVALON-MANAGED-WORKSPACE-BACKUP
//     33      2       0, 1
//     35      2       length of the header, most significant byte first
//     37      h       the header, a JSON object: workspaceId, packageSha256, salt
//     37 + h  n       image of the workspace (backup/BackupImage.h) as a sealed record (platform/Sealing.h)
//
// All before the image is its associated data, and goes into its key together with the roster's key and the secret of the
// installation.

// Saves the copy as it stands at one moment; others may go on writing. managed_grant_expired and managed_access_denied once the
// access has lapsed, but not while the copy is being handed over.
Result<SavedFileLocation> write_managed_backup(ManagedStorage const&, OpenManagedSlot const&);

// How the copy on this computer compares with a backup.
enum class CurrentCopyComparison : std::uint8_t {
    Same,
    Different,
    Unavailable, // there is none that can be read
};
constexpr std::array<std::string_view, 3> spellings(CurrentCopyComparison) { return { "same", "different", "unavailable" }; }

struct ManagedRestorePreview {
    std::string confirmation; // names the backup, the copy and its grant, all as they are now
    CurrentCopyComparison current_copy {};

    static json::Table const fields;
};

// Both need a copy that nobody has open and whose operator may work. A file that is damaged, of another copy or from another
// installation is backup_invalid.
Result<ManagedRestorePreview> preview_managed_restore(ManagedStorage const&, std::string_view slot_id, std::string_view operator_code, ByteView file);

// Puts the backup in the place of the copy, which gets a new id. What was there stays on the disk. workspace_changed unless the
// confirmation is the one that a preview would give now.
Result<SlotAccess> restore_managed_backup(ManagedStorage const&, std::string_view slot_id, std::string_view operator_code, ByteView file, std::string_view confirmation);
