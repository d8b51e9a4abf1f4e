/*
 * Times how a score journal is opened, with and without a memory of the last reading, and how one
 * that arrives as a file is received into an empty workspace. The journals are generated, with
 * clocks as if several computers had written them. The last benchmark does the bare work of
 * receiving, unsealing, parsing and inserting, without the journal's own checks, so that the
 * difference shows what the journal adds.
 */
#include <benchmark/benchmark.h>

#include "../support/TestWorkspace.h"
#include "journal/ExchangeFile.h"
#include "json/Document.h"
#include "scores/ScoreJournal.h"

namespace {

// Four computers entered marks after each other, each having seen the others' marks; 125 of them are a ride.
struct Office : TestWorkspace {
    // Fills the journal in one transaction. The writer changes every 1,000 marks: 0 to 999 belong
    // to the first computer, 1,000 to 1,999 to the second, and from 4,000 on it is the first one's
    // turn again.
    explicit Office(std::uint64_t marks)
        : TestWorkspace(roster())
    {
        auto transaction = Transaction::begin(connection).value();
        auto journal = ScoreJournal::open(competition).value();
        VersionVector clock;
        for (std::uint64_t i = 0; i < marks; ++i) {
            Uuid replica_id { 0x0123456789abcdef, i / 1000 % 4 };
            // One clock runs through all marks, so each operation has seen those before it and its
            // counter equals its own entry. Mark 1,000 carries 1,000 for the first computer and 1
            // for the second.
            ++clock[replica_id];
            // Ride, judge and element together are different for each mark, so none replaces
            // another and the number of heads equals the number of marks. Mark 137 belongs to ride
            // 1, judge 2 and row-2.
            ScoreOperation const operation {
                .competition_id = { 1, 1 },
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
            journal.add(operation).value();
        }
        (void)transaction.commit();
    }

    // Static because the base class needs the roster before an Office exists. The id must equal
    // the competition_id of the operations.
    static DesktopRoster roster()
    {
        DesktopRoster roster;
        roster.competition.id = Uuid { 1, 1 }.to_string();
        return roster;
    }
};

void open_a_journal(benchmark::State& state, std::shared_ptr<CompetitionMemory> memory)
{
    // Built once and shared by both benchmarks that open it, as they only read.
    static Office office(50'000);
    for (auto _ : state) {
        // Without a given memory each pass gets an empty one and must read the whole journal. A
        // given one is kept from pass to pass, so a later pass can build on what an earlier one
        // read.
        OpenCompetition competition { office.connection, office.open, memory ? memory : std::make_shared<CompetitionMemory>() };
        auto const transaction = Transaction::begin_reading(office.connection).value();
        auto const journal = ScoreJournal::open(competition);
        if (!journal || journal->log().heads.size() != 50'000)
            state.SkipWithError("the journal is not whole");
    }
}

void read_a_journal_of_50000_marks(benchmark::State& state)
{
    open_a_journal(state, nullptr);
}

void look_for_news_in_a_journal_of_50000_marks(benchmark::State& state)
{
    open_a_journal(state, std::make_shared<CompetitionMemory>());
}

// From another computer into an empty workspace.
void receive_a_journal_of_12000_marks(benchmark::State& state)
{
    Office sender(12'000);
    auto const file = write_exchange_file(ScoreJournal::open(sender.competition).value()).value();
    for (auto _ : state) {
        state.PauseTiming();
        // In a workspace that already had the marks, fewer than 12,000 would be added and the
        // check below would fail.
        TestWorkspace receiver(Office::roster());
        state.ResumeTiming();
        auto const operations = read_exchange_file<ScoreOperation>(receiver.competition, file->bytes).value();
        auto transaction = Transaction::begin(receiver.connection).value();
        if (ScoreJournal::open(receiver.competition)->receive(operations)->added != 12'000 || !transaction.commit())
            state.SkipWithError("the journal was not received");
    }
}

// What cannot be saved of it: to open the file, to read its JSON, and to write the same rows.
void open_read_and_write_12000_marks_bare(benchmark::State& state)
{
    Office sender(12'000);
    auto const file = write_exchange_file(ScoreJournal::open(sender.competition).value()).value();
    // The sealed records are taken as they are, so the loop writes the same bytes without sealing
    // anything.
    auto const rows = query_all_rows(sender.connection, "SELECT replica_id, counter, sealed_record FROM local_score_operation", {},
        [](Row const& row) { return std::tuple { row.column_text(0), row.column_i64(1), row.column_bytes(2) }; })
                          .value();
    for (auto _ : state) {
        state.PauseTiming();
        TestWorkspace receiver(Office::roster());
        state.ResumeTiming();
        auto const document = detail::unseal_exchange_file(receiver.competition, JournalOf<ScoreOperation>::kind, file->bytes).value();
        benchmark::DoNotOptimize(json::Document(text_of(document)));
        auto transaction = Transaction::begin(receiver.connection).value();
        // Prepared once in each pass and then bound anew for every row, all in one transaction.
        auto insertion = Statement::prepare(receiver.connection, "INSERT INTO local_score_operation VALUES (1, ?1, ?2, ?3, ?4)").value();
        Bytes32 const digest { 2 };
        for (auto const& [replica_id, counter, sealed] : rows) {
            (void)insertion.bind({ digest, replica_id, counter, sealed });
            (void)insertion.step();
        }
        (void)transaction.commit();
    }
}

}

BENCHMARK(read_a_journal_of_50000_marks)->Unit(benchmark::kMillisecond);
BENCHMARK(look_for_news_in_a_journal_of_50000_marks)->Unit(benchmark::kMillisecond)->MinWarmUpTime(0.5);
BENCHMARK(receive_a_journal_of_12000_marks)->Unit(benchmark::kMillisecond);
BENCHMARK(open_read_and_write_12000_marks_bare)->Unit(benchmark::kMillisecond);
