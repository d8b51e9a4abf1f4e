/*
 * Checks that two processes can write to one workspace database while the catalog is in use. The
 * parent forks a child that saves, starts a thread that saves as well, and meanwhile imports and
 * lists until the thread is done. After both have ended, the number of operations and the
 * integrity of the file are compared with what must be there.
 */
#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "catalog/WorkspaceCatalog.h"
#include "database/WorkspaceDatabase.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

static constexpr int saves = 40;

// How many saves fail.
static int save_again_and_again(std::filesystem::path const& path)
{
    int failures = 0;
    for (int i = 0; i < saves; ++i) {
        auto database = open_workspace_database(path);
        // The database is opened anew for each save, and a failed opening counts like a failed
        // write.
        failures += !database || !execute_batch(*database, "INSERT INTO local_operation (workspace_id, kind) VALUES (1, 'workspace_created')");
    }
    return failures;
}

// This program looks at the slot and imports into others while it saves, and a second program saves into the same database.
TEST(TwoPrograms, LoseNothingOfWhatTheySave)
{
    TemporaryFolder folder;
    WorkspaceDatabases databases;
    auto slot = import_workspace_slot(databases, folder.path, make_roster_package(make_roster(R"({ "programs": [] })"), any_code), any_code).value();
    auto path = resolve_workspace_slot(folder.path, slot.id).value() / "workspace.sqlite3";

    // The fork comes before the thread starts, as a child gets only the thread that called fork.
    // It leaves through _exit, so it runs no exit handlers of the test program, and its status is
    // 0 or 1.
    auto other_program = fork();
    if (other_program == 0)
        _exit(save_again_and_again(path) != 0);
    // Stays at -1 until the thread stores its count, which is 0 or more and ends the loop.
    std::atomic<int> failures { -1 };
    std::thread saving([&] { failures = save_again_and_again(path); });
    for (int i = 0; failures == -1; ++i) {
        // Three names take turns, so later rounds meet competitions that are already there, and a
        // conflict is a proper answer.
        auto package = make_roster_package(make_roster(R"({ "programs": [], "name": "Кубок )" + std::to_string(i % 3) + "\" }"), any_code);
        auto import = import_workspace_slot(databases, folder.path, package, any_code);
        EXPECT_TRUE(import || import.error() == ErrorCode::roster_conflict);
        EXPECT_FALSE(list_workspace_slots(folder.path).value().front().unavailable);
    }
    saving.join();
    int status = 0;
    waitpid(other_program, &status, 0);

    EXPECT_EQ(failures, 0);
    EXPECT_EQ(status, 0);
    auto database = open_workspace_database(path).value();
    // Two writers with 40 saves each must add exactly 80 operations.
    EXPECT_EQ(read_workspace_summary(database).value().operation_count, slot.status.operation_count + 2 * saves);
    EXPECT_EQ(read_pragma_value(database, "integrity_check", &Row::column_text), "ok");
}
