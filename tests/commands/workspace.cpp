/*
 * Checks how a workspace is kept on disk: made on first use, left as one file once locked, and
 * shared between processes. Commands go to a program within the test or to separate processes on
 * one folder. The epoch has to fit the open workspace, and is empty when there is none.
 */
#include <fstream>

#include "support/TestProgram.h"

#include "workspace/WorkspaceSummary.h"

TEST(WorkspaceCommands, MakeOneWorkspaceInTheDataFolder)
{
    TestProgram program;
    auto const database = program.data_folder.path / "workspace.sqlite3";
    // remove takes away an empty folder only, so this also shows that the program starts with
    // nothing in it. The first status call must make the folder and the database.
    std::filesystem::remove(program.data_folder.path);

    EXPECT_EQ(program.call<WorkspaceSummary>("get_workspace_status"), WorkspaceSummary {});
    EXPECT_TRUE(exists(database));
    EXPECT_EQ(program.refusal("create_local_workspace", { { "name", "Кубок\nгорода" } }), "invalid_name");
    auto const created = program.call<WorkspaceSummary>("create_local_workspace", { { "name", " Кубок " } });
    // The name is stored without the spaces around it, and making the workspace counts as one
    // operation.
    EXPECT_EQ(created, (WorkspaceSummary { .workspace = { { "Кубок" } }, .operation_count = 1 }));
    EXPECT_EQ(program.refusal("create_local_workspace", { { "name", "Другой" } }), "workspace_exists");
    EXPECT_EQ(program.call<WorkspaceSummary>("get_workspace_status"), created);

    // Without an open workspace there is nothing to lock, whatever the page believes.
    program.call("lock_desktop_roster");
    program.epoch = "01234567-89ab-4def-8123-456789abcdef";
    EXPECT_EQ(program.refusal("lock_desktop_roster"), "workspace_changed");
    EXPECT_EQ(program.refusal("get_workspace_status"), "workspace_changed");

    // Cleared so that the refusal below comes from the storage and not from the epoch.
    program.epoch = {};
    std::filesystem::remove_all(program.data_folder.path);
    // The temporary stream is closed at the end of the statement, leaving a file where the folder
    // should be.
    std::ofstream(program.data_folder.path) << "a file";
    EXPECT_EQ(program.refusal("get_workspace_status"), "storage_unavailable");
}

TEST(WorkspaceCommands, LeaveOneWholeFileToCopy)
{
    TestProgram program;
    for (int round = 0; round < 3; ++round) {
        auto const opening = program.call("import_workspace_slot", package_and_code(make_roster(RosterSketch { .name = std::to_string(round) }), any_code));
        program.epoch = text_at(opening, "epoch");
        program.call("lock_desktop_roster");
        std::vector<std::string> files;
        for (auto const& entry : std::filesystem::directory_iterator(program.data_folder.path / "workspaces" / text_at(opening, "slotId")))
            files.push_back(entry.path().filename());
        // SQLite may keep a journal beside its database. After locking none may be left, or a copy
        // of this file could lack changes.
        EXPECT_EQ(files, std::vector<std::string> { "workspace.sqlite3" });
        program.epoch = {};
    }
}

// The workspace outlives a program that is killed, and a second program may work in it at the same time.
TEST(WorkspaceCommands, ShareTheWorkspaceBetweenPrograms)
{
    // Declared first, so that it outlives both processes.
    TemporaryFolder const folder;
    TestProcess killed(folder.path);
    killed.call("create_local_workspace", { { "name", "Кубок" } });
    TestProcess second(folder.path);
    auto const status = second.call<WorkspaceSummary>("get_workspace_status");
    EXPECT_EQ(status.workspace->name, "Кубок");
    killed.kill();
    // Killing the first process must neither change the data nor leave a lock that stops the
    // second.
    EXPECT_EQ(second.call<WorkspaceSummary>("get_workspace_status"), status);
    EXPECT_TRUE(second.close());
}
