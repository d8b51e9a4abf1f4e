/*
 * Times the reading of results at three depths: the whole view with its places, the latest
 * records, and the bare query with unsealing. The differences between them show where the time
 * goes. These three share one office of 200 performances and leave it as it is. Saving is timed in
 * an office of its own, because each correction adds a revision, and the shared one must keep one
 * row for each performance.
 */
#include <benchmark/benchmark.h>

#include "database/WorkspaceDatabase.h"
#include "platform/Sealing.h"
#include "results/Results.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

// Dressage programs whose performances are all confirmed, with 60 marks each, in a database on the disk.
namespace {

// Makes one program for each number in the list, with that many starts and three judges.
DesktopRoster make_roster_of(std::vector<std::uint64_t> const& starts)
{
    RosterSketch sketch;
    for (auto const count : starts) {
        auto& program = sketch.programs.emplace_back();
        program.name = "Езда " + std::to_string(sketch.programs.size());
        program.profile = "pony_1_4_2016";
        program.judges = { { JudgingPanel::C, "Орлова" }, { JudgingPanel::H, "Ким" }, { JudgingPanel::B, "Ершов" } };
        for (std::uint64_t i = 0; i < count; ++i)
            program.starts.push_back({ "Всадник " + std::to_string(i), "Лошадь " + std::to_string(i) });
    }
    return make_roster(sketch);
}

// A database on the disk with a result for each entry. The members are unpacked by position in the
// benchmarks below, so a change in their number or order has to be made there too.
struct Office {
    explicit Office(std::vector<std::uint64_t> const& starts)
        : open { make_roster_of(starts), { 1 } }
    {
        (void)execute_batch(database, "INSERT INTO local_workspace VALUES (1, 'Кубок'); PRAGMA synchronous = OFF");
        // The digest stored here is also part of what a sealed record is bound to, so the same
        // member is used for both.
        execute_statement_with_params(database, "INSERT INTO local_roster_import VALUES (1, ?1, x'00', ?2)", { open.roster.competition.id, digest }).value();
        // Expected revision 0 stands for a first save. The marks repeat after 20 performances, so
        // in a program of 200 ten performances share each set of marks and the places have ties to
        // settle. Syncing is off for this filling alone and is turned on again before anything is
        // measured.
        for (std::uint64_t i = 0; i < open.roster.entries.size(); ++i)
            save(i, 0, i % 20).value();
        (void)execute_batch(database, "PRAGMA synchronous = FULL");
    }

    // Saves one performance over the given revision. The third argument shifts all the marks, so
    // that a correction can differ from what is stored.
    Result<DesktopResultsView> save(std::uint64_t performance, std::uint32_t revision, std::uint64_t halves)
    {
        auto const& entry = open.roster.entries[performance];
        auto const& program = *open.roster.find_program(entry.program_id);
        DesktopResultInput::Dressage input { .official_record = DesktopDressageRecord {} };
        for (auto const& judge : program.judging->assignments) {
            // The sheet is added before its marks are worked out, so the size below is 1, 2 and 3
            // for the three judges. With 19 halves they get (19 + 1) % 21 * 500 = 10000, then 0,
            // then 500: the remainder keeps the value from 0 to 10000 in steps of 500.
            auto& sheet = input.sheets.emplace_back(judge.id);
            for (auto const& element : dressage::find_score_profile("pony_1_4_2016", 1)->elements)
                sheet.marks.push_back({ std::string(element.id), Decimal { static_cast<std::int64_t>((halves + input.sheets.size()) % 21 * 500) }.to_string() });
        }
        return save_desktop_result_entry(competition, program.id, *entry.performance_id,
            { .expected_revision = revision, .input = { input }, .paper_confirmed = true, .operator_name = "Анна", .reason = "Ошибка" });
    }

    Bytes32 const digest { 2 };
    TemporaryFolder folder;
    OpenRoster open;
    // Refers into the roster of the member above, which must therefore be initialised first and
    // stay in place. The database comes after the folder, so it is closed before the folder goes.
    DesktopRosterProgram const& program { open.roster.programs[0] };
    Connection database { open_workspace_database(folder.path / "workspace.sqlite3").value() };
    OpenCompetition competition { database, open };
};

constexpr std::uint64_t performances = 200;

Office& office()
{
    static Office office({ performances });
    return office;
}

void results_of_200_performances(benchmark::State& state)
{
    auto& [digest, folder, open, program, database, competition] = office();
    for (auto _ : state) {
        auto view = load_desktop_results(competition, program.id);
        // A short or failed view would look fast, so the number of places is checked in the loop.
        if (!view || view->places.size() != performances)
            state.SkipWithError("the results are not whole");
    }
}

void reading_and_unsealing_their_rows(benchmark::State& state)
{
    auto& [digest, folder, open, program, database, competition] = office();
    for (auto _ : state) {
        // A record opens only with the same context it was sealed with: the digest, the export,
        // the program, the performance and the revision, in this order. The last two come from the
        // row itself, so the column numbers have to follow the SELECT.
        auto rows = query_all_rows(database, "SELECT performance_id, revision, sealed_record FROM local_result_revision", {}, [&](Row const& row) -> Result<Bytes> {
            return open_sealed_record(open.key, join_bytes("trevalon.desktop-results:1", digest, open.roster.export_id, program.id, row.column_text(0), row.column_u32(1)), row.column_bytes(2));
        });
        if (!rows || rows->size() != performances)
            state.SkipWithError("the rows do not open");
    }
}

void reading_their_records(benchmark::State& state)
{
    auto& [digest, folder, open, program, database, competition] = office();
    // The scope is looked up before the loop, so the time holds the reading of the records without
    // the search for the program.
    auto const scope = competition.find_program(program.id, ErrorCode::results_input_invalid).value();
    for (auto _ : state) {
        auto results = read_latest_result_revisions(scope);
        if (!results || results->latest.size() != performances)
            state.SkipWithError("the records do not read");
    }
}

// A correction in a program of 20 performances, beside so many others with as many results.
void save_a_result_beside_programs(benchmark::State& state)
{
    // Arguments 1 and 100 give 2 and 101 programs, which is 40 and 2,020 results. Round brackets
    // are needed: braces would make a list of two numbers.
    Office office(std::vector<std::uint64_t>(1 + state.range(0), 20));
    // The filling has left every performance at revision 1. Each save expects the current number
    // and makes the next one. Its remainder by 20 changes each time, so two saves in a row don't
    // bring the same marks.
    std::uint32_t revision = 1;
    for (auto _ : state) {
        if (!office.save(0, revision, revision % 20))
            state.SkipWithError("the save failed");
        ++revision;
    }
}

}

BENCHMARK(results_of_200_performances)->Unit(benchmark::kMillisecond);
BENCHMARK(reading_and_unsealing_their_rows)->Unit(benchmark::kMillisecond);
BENCHMARK(reading_their_records)->Unit(benchmark::kMillisecond);
// The iterations are fixed so that both sizes gather the same history of 300 corrections. Real
// time is taken because waiting for the disk uses no CPU time.
BENCHMARK(save_a_result_beside_programs)->Arg(1)->Arg(100)->Iterations(300)->Unit(benchmark::kMillisecond)->UseRealTime();
