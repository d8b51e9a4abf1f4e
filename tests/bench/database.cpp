#include <benchmark/benchmark.h>

#include "database/WorkspaceDatabase.h"
#include "support/TemporaryFolder.h"

// The two stand side by side: what opening costs over the engine's own work, for a database that is up to date.
namespace {

struct WorkspaceFile {
    WorkspaceFile() { (void)open_workspace_database(path); }

    TemporaryFolder folder;
    std::filesystem::path path = folder.path / "workspace.sqlite3";
};

void open_workspace(benchmark::State& state)
{
    WorkspaceFile file;
    for (auto _ : state)
        benchmark::DoNotOptimize(open_workspace_database(file.path));
}

void open_bare_with_the_same_pragmas(benchmark::State& state)
{
    WorkspaceFile file;
    for (auto _ : state) {
        sqlite3* connection;
        sqlite3_open_v2(file.path.c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
        sqlite3_busy_timeout(connection, 5000);
        sqlite3_exec(connection, "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON", nullptr, nullptr, nullptr);
        sqlite3_close(connection);
    }
}

}

BENCHMARK(open_workspace);
BENCHMARK(open_bare_with_the_same_pragmas);
