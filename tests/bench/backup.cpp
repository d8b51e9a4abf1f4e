/*
 * Times four jobs on one large workspace: writing its backup file, restoring that file into a new
 * database, preparing a reserve from it, and copying and checking the database with SQLite alone.
 * Each benchmark builds the workspace before its loop, so filling it is not measured. Whatever is
 * made inside a loop, temporary folders and fresh databases included, counts towards the result.
 */
#include <benchmark/benchmark.h>

#include "backup/DesktopBackup.h"
#include "coordination/ConfirmedOrders.h"
#include "reserve/ReserveSteps.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

// A workspace of 30 MiB in 60,000 sealed records. Saving and restoring stand beside the engine's own backup into a file
// followed by its integrity check.
namespace {

// The members depend on their order: the database lies in the folder, and the competition is built
// from the database and the roster. Destruction runs backwards, so the connection is closed before
// its folder goes.
struct LargeWorkspace {
    LargeWorkspace()
    {
        auto package = make_roster_package(make_roster(R"({ "programs": [{ "name": "Езда" }] })"), any_code);
        // The import has to be stored before the batch runs. The batch joins local_roster_import
        // with the numbers 1 to 60,000, so without an imported row it would insert nothing. 60,000
        // blobs of 400 bytes alone make 24,000,000 bytes.
        open = open_desktop_roster_package(package, any_key).value();
        (void)store_roster_import(database, package, open.roster);
        (void)execute_batch(database,
            "WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 60000)"
            " INSERT INTO local_score_operation SELECT 1, package_digest, printf('%036d', 1), n, randomblob(400) FROM local_roster_import, number");
    }

    Bytes save() { return read_file(write(), 64 << 20).value(); }
    std::filesystem::path write()
    {
        auto location = write_desktop_backup_file(competition, folder.path, DesktopBackupKind::Workspace).value();
        return std::filesystem::path(location.directory) / location.filename;
    }

    TemporaryFolder folder;
    Connection database { open_workspace_database(folder.path / "workspace.sqlite3").value() };
    OpenRoster open;
    OpenCompetition competition { database, open };
};

void save_backup(benchmark::State& state)
{
    LargeWorkspace workspace;
    for (auto _ : state)
        std::filesystem::remove(workspace.write());
}

void restore_backup(benchmark::State& state)
{
    // The temporary workspace is gone after this statement, and only the bytes of its file are
    // kept for the loop.
    auto const file = LargeWorkspace().save();
    for (auto _ : state) {
        TemporaryFolder folder;
        auto database = open_workspace_database(folder.path / "workspace.sqlite3").value();
        (void)restore_desktop_backup_file(database, file, any_key, DesktopBackupKind::Workspace).value();
    }
}

// Of the same file. Its workspace has coordinated once.
void install_reserve(benchmark::State& state)
{
    LargeWorkspace workspace;
    (void)ensure_draw_lan_line(workspace.competition);
    auto const file = workspace.save();
    // These two outlive the passes, while the folder is new in each.
    WorkspaceDatabases databases;
    DrawLanCoordinator coordinator;
    for (auto _ : state) {
        TemporaryFolder folder;
        if (!prepare_reserve({ workspace.competition, workspace.open, folder.path / "workspace.sqlite3", databases, coordinator }, file))
            state.SkipWithError("there is no reserve");
    }
}

void back_up_and_check_with_the_engine_alone(benchmark::State& state)
{
    LargeWorkspace workspace;
    for (auto _ : state) {
        TemporaryFolder folder;
        auto copy = Connection::open(folder.path / "copy.sqlite3").value();
        (void)copy_database(workspace.database, copy);
        (void)read_pragma_value(copy, "integrity_check", &Row::column_text).value();
    }
}

}

BENCHMARK(save_backup)->Unit(benchmark::kMillisecond);
BENCHMARK(restore_backup)->Unit(benchmark::kMillisecond);
BENCHMARK(install_reserve)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(back_up_and_check_with_the_engine_alone)->Unit(benchmark::kMillisecond);
