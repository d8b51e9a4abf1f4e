/*
 * Kills the program's process around the saving of a result, a hundred times over, and checks that
 * the database holds each answered save and at most one more. The rounds alternate between a
 * dressage and a show jumping programme and share one folder, so each starts from what the last
 * kill left. After a kill the test opens the database itself and compares the history and the
 * journals with the input it sent.
 */
#include <gtest/gtest.h>

#include "database/WorkspaceDatabase.h"
#include "results/Results.h"
#include "scores/ResultMarks.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Шаг", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"]] },
    { "name": "Маршрут", "discipline": "show_jumping", "profile": "rider_kids_90cm_b2", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"]] }
] })";

// Another one for the next revision.
DesktopResultInput protocol(DesktopRosterProgram const& program, std::size_t revision)
{
    // Runs from 0 to 10 and starts again, so that neighbouring revisions differ: revision 10 gives
    // "10" and revision 11 gives "0".
    auto const figure = std::to_string(revision % 11);
    if (program.discipline == Discipline::ShowJumping)
        return { DesktopResultInput::ShowJumping { { { figure, 0, 0, 0, false } }, DesktopJumpDecision {} } };
    DesktopResultInput::Dressage input { .official_record = DesktopDressageRecord {} };
    // One sheet for each judge. The second exercise stays at 7, so every save after the first also
    // carries marks that haven't changed.
    for (auto const& judge : program.judging->assignments)
        input.sheets.push_back({ judge.id, { { "exercise_01", figure }, { "exercise_02", "7" }, { "exercise_03", figure }, { "exercise_04", figure } } });
    return { input };
}

}

TEST(KilledProgram, KeepsEverySaveThatItAnswered)
{
    TemporaryFolder const folder;
    auto const package = make_roster_package(make_roster(sketch), any_code);
    auto const open = open_desktop_roster_package(package, any_key).value();
    // Sets up the folder and closes in the regular way, so that the rounds start from a sound
    // state.
    TestProcess first(folder.path);
    first.call("import_desktop_roster", { { "packageText", package }, { "transferCode", any_code } });
    first.call("configure_desktop_jumping", { { "programId", sketched_id("Маршрут") }, { "expectedRevision", 0 }, { "timing", "hand" }, { "timeAllowed", json::Value::Array { "60" } } });
    EXPECT_TRUE(first.close());

    std::map<std::string, std::size_t> saves; // that must be there
    for (int kill = 0; kill < 100; ++kill) {
        auto const& program = open.roster.programs[kill % 2];
        auto const performance_id = sketched_performance_id(program.name, "Белова", "Гранит");
        // A reference into the map: whatever is counted here is the starting point two rounds
        // later, when the same programme has its turn.
        auto& revision = saves[program.id];
        // Reads revision when it is called, so the second use, after the increment, builds the
        // following save.
        auto save = [&] {
            DesktopResultSaveCommand command { .expected_revision = static_cast<std::uint32_t>(revision), .input = protocol(program, revision + 1), .paper_confirmed = true, .operator_name = "Анна", .reason = "Ошибка" };
            if (program.discipline == Discipline::ShowJumping)
                command.expected_setup_revision = 1;
            return TestClient::Arguments { { "programId", program.id }, { "performanceId", performance_id }, { "command", json::to_value(command) } };
        };

        TestProcess office(folder.path);
        office.call("open_desktop_roster", { { "transferCode", any_code } });
        // The first save of the round is timed to learn how long one takes at present.
        auto const begin = Clock::now();
        office.call("save_desktop_result", save());
        auto const duration = Clock::now() - begin;
        ++revision;
        // The next save is cut off somewhere between its beginning and its answer.
        auto answer = office.start("save_desktop_result", save());
        // The delay grows from nothing to 1.1 times the measured duration: at kill 45 it is half
        // of it, at 90 the whole.
        std::this_thread::sleep_for(duration * kill / 90);
        office.kill();
        // Adds one if the save was answered with success and nothing otherwise.
        revision += answer.get().ok;

        auto database = open_workspace_database(folder.path / "workspace.sqlite3").value();
        OpenCompetition competition { database, open };
        auto const history = load_result_history(competition, program.id, performance_id).value();
        ASSERT_GE(history.size(), revision);
        ASSERT_LE(history.size(), revision + 1); // stored, and killed before it could say so
        // An unanswered save may have been stored, and the next one must name the revision that is
        // really there.
        revision = history.size();
        auto const& latest = history.back().input;
        // The input follows from the revision, so equality shows that the last entry is whole and
        // belongs to its number.
        EXPECT_EQ(latest, protocol(program, revision));
        // The journals, from which other computers get what was entered, hold the same.
        if (program.discipline == Discipline::ShowJumping) {
            auto const state = read_jumping_log_state(competition).value();
            // Each jumping save adds one operation, whereas the dressage journal below is compared
            // by its current marks.
            EXPECT_EQ(state.journal.log().operations.size(), revision);
            EXPECT_EQ(state.journal.log().operations.at(state.reviews.begin()->second).protocol.value.input, latest);
        } else {
            auto const journal = ScoreJournal::open(competition).value();
            auto const marks = saved_marks_by_slot(program, std::array { SavedInput { performance_id, &latest } }).value();
            EXPECT_EQ(journal.log().heads.size(), marks.size());
            for (auto const& [key, mark] : marks)
                EXPECT_FALSE(slot_needs_review(journal.log(), key, marks));
        }
    }
}
