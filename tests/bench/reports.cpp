/*
 * Times the building of one report document over a workspace that is filled beforehand through the
 * ordinary saving of results. Each of the ten programs gets 30 starts, and each start gets a
 * confirmed entry with a mark for every element from every judge. Only the building is inside the
 * loop, and its result is kept from being optimised away.
 */
#include <benchmark/benchmark.h>

#include "../support/TestWorkspace.h"
#include "core/dressage/ScoreProfile.h"
#include "reports/ReportPreparation.h"
#include "results/Results.h"
#include "support/RosterMaker.h"

// The final protocol of a competition with 300 confirmed rides in ten programs, each marked by three judges.
static void prepare_a_protocol_of_300_rides(benchmark::State& state)
{
    RosterSketch sketch;
    for (int program = 0; program < 10; ++program) {
        sketch.programs.push_back({ .name = "Программа " + std::to_string(program), .profile = "pony_1_1_2016", .judges = { { JudgingPanel::H, "Ким" }, { JudgingPanel::C, "Орлова" }, { JudgingPanel::B, "Ершов" } } });
        for (int start = 0; start < 30; ++start)
            sketch.programs.back().starts.push_back({ "Всадник " + std::to_string(start), "Лошадь " + std::to_string(start) });
    }
    TestWorkspace workspace(make_roster(sketch));
    for (auto const& program : workspace.open.roster.programs) {
        // One input serves all entries of a program, since its sheets name the judges of that
        // program by their ids. It can't be carried over to the next program. The elements come
        // from the same profile that the sketch names, so the marks fit the sheets.
        DesktopResultInput::Dressage input { {}, DesktopDressageRecord {} };
        for (auto const& judge : program.judging->assignments) {
            auto& sheet = input.sheets.emplace_back(judge.id);
            for (auto const& element : dressage::find_score_profile("pony_1_1_2016", 1)->elements)
                sheet.marks.push_back({ std::string(element.id), "7" });
        }
        for (auto const& entry : workspace.open.roster.entries) {
            if (entry.program_id == program.id)
                save_desktop_result_entry(workspace.competition, program.id, *entry.performance_id, { .input = { input }, .paper_confirmed = true, .operator_name = "Анна" }).value();
        }
    }
    for (auto _ : state)
        benchmark::DoNotOptimize(build_desktop_report_document(workspace.competition, { DesktopReportKind::FinalProtocol, {}, {} }).value());
}
BENCHMARK(prepare_a_protocol_of_300_rides)->Unit(benchmark::kMillisecond);
