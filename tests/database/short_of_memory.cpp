#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "../support/TemporaryFolder.h"
#include "database/WorkspaceDatabase.h"

static thread_local bool memory_is_short = false;

// Not inlined, or g++ takes what fits together for a mismatch.
[[gnu::noinline]] void* operator new(std::size_t size)
{
    if (auto* memory = memory_is_short ? nullptr : std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

TEST(ShortOfMemory, ADatabaseOpensOnceThereIsEnoughAgain)
{
    TemporaryFolder const folder;
    auto const path = folder.path / "workspace.sqlite3";
    memory_is_short = true;
    EXPECT_THROW((void)open_workspace_database(path), std::bad_alloc);
    memory_is_short = false;
    EXPECT_TRUE(open_workspace_database(path));
}

TEST(ShortOfMemory, ALockThatIsRefusedCanBeTakenLater)
{
    TemporaryFolder const folder;
    auto database = Connection::open(folder.path / "workspace.sqlite3").value();
    memory_is_short = true;
    auto const code = sqlite3_exec(database.handle(), "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
    memory_is_short = false;
    EXPECT_EQ(code, SQLITE_BUSY);
    EXPECT_TRUE(execute_batch(database, "BEGIN IMMEDIATE; COMMIT"));
}

TEST(ShortOfMemory, TheEngineStartsOnceThereIsEnough)
{
    static sqlite3_mem_methods usual;
    static bool engine_is_short = true;
    sqlite3_shutdown();
    sqlite3_config(SQLITE_CONFIG_GETMALLOC, &usual);
    auto methods = usual;
    methods.xMalloc = [](int size) { return engine_is_short ? nullptr : usual.xMalloc(size); };
    sqlite3_config(SQLITE_CONFIG_MALLOC, &methods);
    EXPECT_FALSE(Connection::open_in_memory());
    engine_is_short = false;
    EXPECT_TRUE(Connection::open_in_memory());
}
