#include <benchmark/benchmark.h>

#include "../support/TestWorkspace.h"
#include "scores/ScoreJournal.h"

// Four computers entered the marks of 50 rides after each other, each having seen the others' marks.
static void read_a_journal_of_50000_marks(benchmark::State& state)
{
    DesktopRoster roster;
    roster.competition.id = Uuid { 1, 1 }.to_string();
    TestWorkspace workspace(roster);

    ScoreJournal journal;
    journal.competition_id = { 1, 1 };
    journal.package_digest = { 2 };
    VersionVector clock;
    auto transaction = Transaction::begin(workspace.connection).value();
    for (std::uint64_t i = 0; i < 50'000; ++i) {
        Uuid replica_id { 0x0123456789abcdef, i / 1000 % 4 };
        ++clock[replica_id];
        ScoreOperation operation {
            .competition_id = journal.competition_id,
            .replica_id = replica_id,
            .counter = clock[replica_id],
            .clock = clock,
            .performance_id = { 2, i / 125 },
            .judging_revision_id = { 3, 3 },
            .judge_id = { 4, i % 5 },
            .element_id = "row-" + std::to_string(i / 5 % 25),
            .points_milli = 7500,
            .actor_id = replica_id,
            .wall_time_ms = 1'790'000'000'000,
        };
        record_operation(journal, workspace.competition, operation).value();
    }
    (void)transaction.commit();

    for (auto _ : state) {
        auto read = list_score_operations(workspace.competition);
        if (!read || read->operations.size() != 50'000 || read->heads.size() != 50'000)
            state.SkipWithError("the journal is not whole");
    }
}
BENCHMARK(read_a_journal_of_50000_marks)->Unit(benchmark::kMillisecond);
