/*
 * Lets the page save, show and restore backups of the whole workspace. Restoring fills only the
 * workspace of the data folder itself.
 */
#include "backup/BackupImage.h"
#include "backup/DesktopBackup.h"
#include "commands/CommandTable.h"
#include "commands/Inputs.h"

namespace commands {

namespace {

Result<SavedFileLocation> save_desktop_backup(SessionCall& call)
{
    return write_desktop_backup_file(call.competition, call.folder(), DesktopBackupKind::Workspace);
}

Result<> open_desktop_backup_folder(ScopedCall& call)
{
    return show_saved_files(call, backup_files);
}

Result<WorkspaceRosterStatus> restore_desktop_backup(DefaultWorkspaceCall& call, BackupFile const& file, TransferCodeHeader const& transfer_code)
{
    // The database is restored first and the session opened from the result, so a file or code
    // that is refused leaves the session as it was.
    auto [opened, status] = TRY(restore_desktop_backup_file(call.database, file.bytes, decode_transfer_code(transfer_code.text), DesktopBackupKind::Workspace));
    TRY(call.state.session.open(opened, call.state.databases, call.database_path()));
    return WorkspaceRosterStatus { std::move(status), std::move(opened.roster) };
}

constexpr Command backup_commands[] {
    // No row names a ManagedAccess, so all three are refused in a workspace that the organiser
    // manages.
    command<save_desktop_backup>("save_desktop_backup"),
    command<open_desktop_backup_folder>("open_desktop_backup_folder"),
    command<restore_desktop_backup>("restore_desktop_backup"),
};

}

}

std::span<Command const> backup_commands()
{
    return commands::backup_commands;
}
