/*
 * Takes memory away from the process or from the engine, and checks that a database works as soon
 * as memory is back. The shared counter must be restored before the next expectation, which
 * allocates too.
 */
#include <gtest/gtest.h>

#include "../support/ScarceMemory.h"
#include "../support/TemporaryFolder.h"
#include "database/WorkspaceDatabase.h"

TEST(ShortOfMemory, ADatabaseOpensOnceThereIsEnoughAgain)
{
    TemporaryFolder const folder;
    auto const path = folder.path / "workspace.sqlite3";
    allocations_left = 0;
    EXPECT_THROW((void)open_workspace_database(path), std::bad_alloc);
    allocations_left = INT_MAX;
    EXPECT_TRUE(open_workspace_database(path));
}

TEST(ShortOfMemory, ALockThatIsRefusedCanBeTakenLater)
{
    TemporaryFolder const folder;
    auto database = Connection::open(folder.path / "workspace.sqlite3").value();
    allocations_left = 0;
    auto const code = sqlite3_exec(database.handle(), "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
    allocations_left = INT_MAX;
    EXPECT_EQ(code, SQLITE_BUSY);
    EXPECT_TRUE(execute_batch(database, "BEGIN IMMEDIATE; COMMIT"));
}

TEST(ShortOfMemory, TheEngineStartsOnceThereIsEnough)
{
    // Static, because the replaced allocator captures nothing, and the engine goes on using it
    // after the test.
    static sqlite3_mem_methods usual;
    static bool engine_is_short = true;
    // SQLite accepts a new allocator only while it is shut down. It starts again by itself at the
    // next opening.
    sqlite3_shutdown();
    sqlite3_config(SQLITE_CONFIG_GETMALLOC, &usual);
    auto methods = usual;
    methods.xMalloc = [](int size) { return engine_is_short ? nullptr : usual.xMalloc(size); };
    sqlite3_config(SQLITE_CONFIG_MALLOC, &methods);
    EXPECT_FALSE(Connection::open_in_memory());
    engine_is_short = false;
    EXPECT_TRUE(Connection::open_in_memory());
}
