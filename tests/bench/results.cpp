#include <benchmark/benchmark.h>

#include "../support/TemporaryFolder.h"
#include "database/WorkspaceDatabase.h"
#include "platform/Sealing.h"
#include "results/Results.h"

// A dressage program of 200 performances, all confirmed, with 60 marks each, in a database on the disk.
namespace {

constexpr std::uint64_t performances = 200;

// As mixed as real ones.
std::string id(std::uint64_t kind, std::uint64_t number)
{
    return Uuid { kind * 0x9e3779b97f4a7c15, (number + 1) * 0xbf58476d1ce4e5b9 }.to_string();
}

DesktopRoster make_roster()
{
    DesktopRosterProgram program { .id = id(1, 1), .classes = { { id(2, 1), "Общий зачёт" } } };
    program.judging = DesktopRosterJudging { id(3, 1), 1, std::string(core_version), "pony_1_4_2016", 1,
        { { id(4, 1), JudgingPanel::C, id(5, 1) }, { id(4, 2), JudgingPanel::H, id(5, 2) }, { id(4, 3), JudgingPanel::B, id(5, 3) } } };
    DesktopRoster roster { .export_id = id(6, 1), .abi_version = "1", .core_version = std::string(core_version), .competition = { .id = id(7, 1) }, .programs = { program } };
    for (std::uint64_t i = 0; i < performances; ++i)
        roster.entries.push_back({ .id = id(8, i), .program_id = id(1, 1), .class_id = id(2, 1), .performance_id = id(9, i), .athlete_id = id(10, i), .horse_id = id(11, i) });
    return roster;
}

struct Office {
    Office()
    {
        execute_batch(database, "INSERT INTO local_workspace VALUES (1, 'Кубок')");
        execute_statement_with_params(database, "INSERT INTO local_roster_import VALUES (1, ?1, x'00', ?2)", { open.roster.competition.id, digest }).value();
        for (std::uint64_t i = 0; i < performances; ++i)
            save(i, 0, i % 20);
    }

    Result<DesktopResultsView> save(std::uint64_t performance, std::uint32_t revision, std::uint64_t halves)
    {
        DesktopResultInput::Dressage input { .official_record = DesktopDressageRecord {} };
        for (std::uint64_t judge = 1; judge <= 3; ++judge) {
            auto& sheet = input.sheets.emplace_back(id(4, judge));
            for (auto const& element : dressage::find_score_profile("pony_1_4_2016", 1)->elements)
                sheet.marks.push_back({ std::string(element.id), Decimal { static_cast<std::int64_t>((halves + judge) % 21 * 500) }.to_string() });
        }
        return save_desktop_result_entry(database, open, id(1, 1), id(9, performance),
            { .expected_revision = revision, .input = { input }, .paper_confirmed = true, .operator_name = "Анна", .reason = "Ошибка" });
    }

    Bytes32 const digest { 2 };
    TemporaryFolder folder;
    OpenRoster open { make_roster(), { 1 } };
    Connection database { open_workspace_database(folder.path / "workspace.sqlite3").value() };
};

Office& office()
{
    static Office office;
    return office;
}

void results_of_200_performances(benchmark::State& state)
{
    auto& [digest, folder, open, database] = office();
    for (auto _ : state) {
        auto view = load_desktop_results(database, open, id(1, 1));
        if (!view || view->places.size() != performances)
            state.SkipWithError("the results are not whole");
    }
}

void reading_and_unsealing_their_rows(benchmark::State& state)
{
    auto& [digest, folder, open, database] = office();
    for (auto _ : state) {
        auto rows = query_all_rows(database, "SELECT performance_id, revision, sealed_record FROM local_result_revision", {}, [&](Row const& row) -> Result<Bytes> {
            return open_sealed_record(open.key, join_bytes("trevalon.desktop-results:1", digest, open.roster.export_id, id(1, 1), row.column_text(0), row.column_u32(1)), row.column_bytes(2));
        });
        if (!rows || rows->size() != performances)
            state.SkipWithError("the rows do not open");
    }
}

void reading_their_records(benchmark::State& state)
{
    auto& [digest, folder, open, database] = office();
    auto const scope = resolve_results_scope(database, open, id(1, 1)).value();
    for (auto _ : state) {
        auto results = read_latest_result_revisions(database, scope);
        if (!results || results->latest.size() != performances)
            state.SkipWithError("the records do not read");
    }
}

void save_a_result(benchmark::State& state)
{
    auto& office = ::office();
    static std::uint32_t revision = 1; // the benchmark runs more than once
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
BENCHMARK(save_a_result)->Unit(benchmark::kMillisecond)->UseRealTime();
