/*
 * Times the preview and the save of a start order for 300 starts. The preview is built directly
 * from the roster, while the save goes through a running Program, which first has to hand out a
 * preview with its token. The bare write puts a record of the same kind into a plain table with
 * SQLite's own calls, one transaction per pass, as a measure for the save.
 */
#include <benchmark/benchmark.h>

#include "bench/Program.h"
#include "database/WorkspaceDatabase.h"
#include "draw/DrawPreview.h"
#include "support/RosterMaker.h"

// A dressage program of 300 starts, in which every tenth rider has two horses.
namespace {

DesktopRoster roster_of_300_starts()
{
    ProgramSketch program { .name = "Утро" };
    // Starts 270 to 299 go to riders 0 to 29 again, each on another horse, so 30 of the 270 riders
    // start twice.
    for (int start = 0; start < 300; ++start)
        program.starts.push_back({ "Всадник " + std::to_string(start % 270), "Лошадь " + std::to_string(start) });
    return make_roster(RosterSketch { .programs = { program } });
}

DesktopDrawProposal proposal_after(std::uint32_t revision)
{
    return { .expected_revision = revision, .min_rider_gap = 3, .schedule = DesktopDrawSchedule { "09:00", 420, { { 100, 900 }, { 200, 3600 } } } };
}

void preview_300_starts(benchmark::State& state)
{
    auto roster = roster_of_300_starts();
    for (auto _ : state) {
        if (!build_draw_preview(roster, roster.programs[0].id, {}, proposal_after(0)))
            state.SkipWithError("there is no preview");
    }
}

// The two stand side by side: a save from the page's call to its answer, and what the engine needs to write and sync as
// much.
void save_300_starts(benchmark::State& state)
{
    auto roster = roster_of_300_starts();
    json::Value const program_id = roster.programs[0].id;
    Program program(make_roster_package(roster, Program::code));
    // Must follow the stored revision exactly. The first proposal expects 0 and its save answers
    // 1; the comparison below raises the counter, so the next proposal expects 1.
    std::uint32_t revision = 0;
    for (auto _ : state) {
        auto preview = program.call("preview_desktop_draw", { { "programId", program_id }, { "proposal", json::to_value(proposal_after(revision)) } });
        // The pause between preview and save comes from the argument and is not part of the
        // result, which holds the save alone.
        std::this_thread::sleep_for(std::chrono::milliseconds(state.range(0)));
        auto saved = program.call("save_desktop_draw",
            { { "programId", program_id }, { "proposal", *preview.find("proposal") }, { "token", *preview.find("token") }, { "reason", "Снялась пара" }, { "replaceConfirmed", true } });
        state.SetIterationTime(program.duration_of_last_call.count());
        if (*saved.find("revision") != json::Value(++revision))
            state.SkipWithError("not saved");
    }
}

void write_300_starts_bare(benchmark::State& state)
{
    TemporaryFolder folder;
    auto connection = open_workspace_database(folder.path / "workspace.sqlite3").value();
    (void)execute_batch(connection, "CREATE TABLE bare (revision INTEGER PRIMARY KEY, record BLOB)");
    auto roster = roster_of_300_starts();
    auto preview = build_draw_preview(roster, roster.programs[0].id, {}, proposal_after(0)).value();
    auto record = json::write(DesktopSavedDraw { 1, preview.proposal, preview.list, preview.token });
    sqlite3_stmt* insert;
    sqlite3_prepare_v2(connection.handle(), "INSERT INTO bare (record) VALUES (?1)", -1, &insert, nullptr);
    // The binding outlasts sqlite3_reset, so once is enough. With SQLITE_STATIC the text is not
    // copied, so the record must stay unchanged until the statement is finalized.
    sqlite3_bind_text(insert, 1, record.data(), static_cast<int>(record.size()), SQLITE_STATIC);
    for (auto _ : state) {
        sqlite3_exec(connection.handle(), "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
        sqlite3_step(insert);
        sqlite3_reset(insert);
        if (sqlite3_exec(connection.handle(), "COMMIT", nullptr, nullptr, nullptr) != SQLITE_OK)
            state.SkipWithError("not written");
    }
    // Has to come before the connection closes at the end of the scope.
    sqlite3_finalize(insert);
}

}

BENCHMARK(preview_300_starts)->Unit(benchmark::kMillisecond);
BENCHMARK(save_300_starts)->Unit(benchmark::kMillisecond)->UseManualTime()->ArgName("after_ms")->Arg(0);
// Twenty passes sleep for at least 20 seconds. The library does not see the sleep in the reported
// time and would otherwise choose far more passes.
BENCHMARK(save_300_starts)->Unit(benchmark::kMillisecond)->UseManualTime()->ArgName("after_ms")->Arg(1000)->Iterations(20);
BENCHMARK(write_300_starts_bare)->Unit(benchmark::kMillisecond)->UseRealTime();
