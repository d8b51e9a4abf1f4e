/*
 * Brings a workspace file from another computer into this one's reserve copy. Each operation first
 * opens the file as a database in memory and checks that it belongs to the same roster and
 * package. It then applies the change of role, and where a new copy is needed, writes the memory
 * database beside the own one. A refused file therefore never becomes a copy on disk.
 */
#include "reserve/ReserveFiles.h"

#include "backup/BackupImage.h"
#include "backup/DesktopBackup.h"
#include "coordination/DrawRoles.h"
#include "platform/Files.h"

namespace {

// The workspace in a file, in memory, where nothing is left of it when it is refused.
struct ArrivedWorkspace {
    // The competition is built from the two members above it, so their order matters. Copying is
    // deleted, which also rules out an implicit move, and the object stays where the competition
    // expects it.
    Connection database;
    OpenRoster open;
    OpenCompetition competition { database, open };

    ArrivedWorkspace(Connection database, OpenRoster open)
        : database(std::move(database))
        , open(std::move(open))
    {
    }
    ArrivedWorkspace(ArrivedWorkspace const&) = delete;
};

// The empty database gets the current schema before the backup is restored into it. Foreign keys
// are switched on separately, because SQLite keeps that setting for each connection. A file that
// opens but has another roster or package digest gives the error of the caller.
Result<std::unique_ptr<ArrivedWorkspace>> open_file(OpenCompetition& own, ByteView file, DesktopBackupKind kind, WorkspaceError const& when_of_another)
{
    auto database = TRY(Connection::open_in_memory());
    TRY(run_workspace_migrations(database, 0, workspace_schema_version));
    TRY(execute_batch(database, "PRAGMA foreign_keys = ON"));
    auto opened = TRY(restore_desktop_backup_file(database, file, encode_transfer_code(own.key), kind)).first;
    auto arrived = std::make_unique<ArrivedWorkspace>(std::move(database), std::move(opened));
    if (arrived->open.roster != own.roster || TRY(arrived->competition.package_digest()) != TRY(own.package_digest()))
        return fail(when_of_another);
    return arrived;
}

Result<std::unique_ptr<ArrivedWorkspace>> open_copy(OpenCompetition& own, ByteView file, DesktopBackupKind kind)
{
    return open_file(own, file, kind, draw_lan_conflict("Выберите копию координатора, созданную из того же пакета состава."));
}

// Looks at the entry itself and not at the target of a link, so a dangling link also counts as
// present. A missing file has the type not_found; none means that the status could not be read,
// and that must not pass for absence.
Result<> ensure_not_there(std::filesystem::path const& copy)
{
    std::error_code error;
    auto const status = std::filesystem::symlink_status(copy, error);
    if (status.type() == std::filesystem::file_type::none)
        return fail(ErrorCode::storage_unavailable);
    if (exists(status))
        return fail(draw_lan_conflict("На этом компьютере уже подготовлен резерв. Сохранённые данные не будут заменены."));
    return {};
}

// A program that was killed may have left the beginnings of a copy.
Result<> remove_unfinished_copies(std::filesystem::path const& folder)
{
    std::error_code error;
    std::vector<std::filesystem::path> unfinished;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        // Paths are gathered first and removed afterwards, so the folder does not change while it
        // is being read.
        if (entry->path().filename().native().starts_with(".tmp"))
            unfinished.push_back(entry->path());
    }
    for (auto path = unfinished.begin(); !error && path != unfinished.end(); ++path)
        std::filesystem::remove_all(*path, error);
    return error ? fail(ErrorCode::storage_unavailable) : Result<> {};
}

// Leftovers are cleared before the new pending file is created, as the clearing takes everything
// whose name starts with ".tmp". The check for an existing copy comes last, right before
// publishing, to leave little time for another to appear.
Result<> install(ArrivedWorkspace& arrived, std::filesystem::path const& database)
{
    auto const copy = reserve_copy_beside(database);
    auto const folder = copy.parent_path();
    TRY_OR(ensure_folder(folder), ErrorCode::backup_writing_failed);
    TRY(remove_unfinished_copies(folder));
    auto const image = TRY_OR(pack_backup_image(arrived.database), ErrorCode::storage_unavailable);
    auto file = TRY(PendingFile::create(folder));
    TRY(file.append(image));
    TRY(ensure_not_there(copy));
    return file.publish(copy.filename());
}

}

// The mark is set in memory before installing, so the copy on disk carries it from the start.
Result<> prepare_reserve(OpenCompetition& own, std::filesystem::path const& database, ByteView file)
{
    auto const arrived = TRY(open_copy(own, file, DesktopBackupKind::Workspace));
    TRY(mark_reserve_copy_prepared(arrived->competition));
    return install(*arrived, database);
}

Result<> restore_reserve(OpenCompetition& own, std::filesystem::path const& database, ByteView file)
{
    auto const arrived = TRY(open_copy(own, file, DesktopBackupKind::Reserve));
    // No newer order may be received meanwhile.
    auto const nobody_saves = TRY(Transaction::begin(own.database));
    // A role already being handed over by file, or a return requested here, has to be finished
    // with that file; promoting this journal as well would be a second way to the same role.
    auto const role = TRY(read_draw_lan_return_phase(arrived->competition));
    if ((role && !role->is_received) || TRY(read_return_request_id(own)))
        return fail(draw_lan_conflict("Для возврата роли используйте файл передачи координатора."));
    TRY(check_reserve_copy_against_received(arrived->competition, own));
    TRY(promote_draw_lan_failover(arrived->competition));
    return install(*arrived, database);
}

Result<> receive_returned_role(OpenCompetition& own, OpenCompetition* copy, std::filesystem::path const& database, ByteView file)
{
    auto const arrived = TRY(open_copy(own, file, DesktopBackupKind::Return));
    auto const nobody_saves = TRY(Transaction::begin(own.database));
    TRY(receive_draw_lan_return(own, copy, arrived->competition));
    // An existing copy has been given to the call above and stays in place; install would refuse
    // to replace it.
    return copy ? Result<> {} : install(*arrived, database);
}

// Works on the existing copy, so nothing is installed. The file gets its own refusal text, because
// here a mismatch concerns the journal of the last transfer.
Result<> receive_rearm_file(OpenCompetition& own, OpenCompetition& copy, ByteView file)
{
    auto const arrived = TRY(open_file(own, file, DesktopBackupKind::Rearm, draw_lan_conflict("Файл повторной подготовки должен продолжать журнал последней передачи на этом резерве.")));
    auto const nobody_saves = TRY(Transaction::begin(own.database));
    return receive_draw_lan_rearm(own, copy, arrived->competition);
}
