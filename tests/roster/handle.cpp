/*
 * Opens a job through a competition handle while a command still holds its own connection to the
 * same database with a read transaction open, and lets the job write. Once the database file is
 * gone, the handle must report that rather than make a new one.
 */
#include <gtest/gtest.h>

#include "roster/CompetitionHandle.h"
#include "roster/RosterStore.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

TEST(CompetitionHandle, LetsAJobWorkBesideACommand)
{
    TemporaryFolder const folder;
    auto const path = workspace_database_in(folder.path);
    WorkspaceDatabases databases;
    auto const package = make_roster_package(make_roster(R"({ "programs": [] })"), any_code);
    auto const open = open_desktop_roster_package(package, any_key).value();
    {
        auto command = databases.borrow(path).value();
        store_roster_import(command, package, open.roster).value();
        auto const reading = Transaction::begin_reading(command).value();
        CompetitionHandle const handle(databases, path, open);
        auto job = handle.open_step().value();
        EXPECT_TRUE(job.package_digest());
        EXPECT_TRUE(execute_batch(job.database, "INSERT INTO local_operation (workspace_id, kind) VALUES (1, 'workspace_created')"));
    }
    // The inner scope has ended job, then reading, then command, so none of them is in use here.
    databases.close(path);
    std::filesystem::remove(path);
    EXPECT_EQ(CompetitionHandle(databases, path, open).open_step().error(), ErrorCode::storage_unavailable);
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
}
