/*
 * Times the opening of a large roster from its slot, and two steps of it alone: unsealing the text
 * and reading the JSON. The steps work in memory on what was made before the loop, so the rest of
 * the whole opening can be told from them. A last benchmark lists a data folder with 50 imported
 * competitions.
 */
#include <benchmark/benchmark.h>

#include "LargeRoster.h"
#include "catalog/WorkspaceCatalog.h"
#include "platform/Sealing.h"
#include "support/TemporaryFolder.h"

// The roster of a large competition, and a computer that keeps 50 competitions.
namespace {

// From the slot on the disk to the roster in the program.
void open_roster(benchmark::State& state)
{
    TemporaryFolder folder;
    WorkspaceDatabases databases;
    auto slot = import_workspace_slot(databases, folder.path, make_roster_package(make_large_roster(), any_code), any_code).value();
    for (auto _ : state)
        benchmark::DoNotOptimize(open_workspace_slot(databases, folder.path, slot.id, any_code).value());
}

// What no opening can do without.
void open_roster_decrypt(benchmark::State& state)
{
    // Sealed with the same key and the same empty context that the loop opens it with; a
    // difference in either would time a refusal.
    auto sealed = seal_record(any_key, {}, bytes_of(json::write(make_large_roster()))).value();
    for (auto _ : state)
        benchmark::DoNotOptimize(open_sealed_record(any_key, {}, sealed));
}

void open_roster_parse(benchmark::State& state)
{
    auto text = json::write(make_large_roster());
    for (auto _ : state)
        benchmark::DoNotOptimize(json::read<DesktopRoster>(text));
}

void list_fifty_competitions(benchmark::State& state)
{
    TemporaryFolder folder;
    WorkspaceDatabases databases;
    auto roster = make_large_roster();
    for (int i = 0; i < 50; ++i) {
        // Each copy needs an id of its own, because importing a competition that is already there
        // makes no further slot.
        roster.competition.id = sketched_id(std::to_string(i));
        (void)import_workspace_slot(databases, folder.path, make_roster_package(roster, any_code), any_code).value();
    }
    for (auto _ : state)
        benchmark::DoNotOptimize(list_workspace_slots(folder.path).value());
}

}

BENCHMARK(open_roster)->Unit(benchmark::kMillisecond);
BENCHMARK(open_roster_decrypt)->Unit(benchmark::kMillisecond);
BENCHMARK(open_roster_parse)->Unit(benchmark::kMillisecond);
BENCHMARK(list_fifty_competitions)->Unit(benchmark::kMillisecond);
