#include <gmock/gmock.h>

#include "database/WorkspaceDatabase.h"
#include "results/Readiness.h"
#include "results/Results.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

std::string const code = "AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8";

constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Шаг", "profile": "rider_kids_walk", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]],
      "startsAt": "2026-09-12T06:00:00Z", "minutesBetweenDrawnStarts": 6,
      "starts": [["Лаптева", "Туман"], ["Белова", "Гранит"], ["Сомов", "Гранит"]] },
    { "name": "Две фазы", "discipline": "show_jumping", "profile": "rider_kids_two_phase_b2", "judges": [["JURY", "Ким Олег"]],
      "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Гранит"], ["Ким", "Туман"], ["Ким", "Гранит"]] },
    { "name": "Без судей", "starts": [["Белова", "Гранит"]] }
] })";

// The marks of each judge, as typed, with a dash for a gap.
using Marks = std::vector<std::string>;

DesktopResultInput sheets(std::vector<std::pair<std::string, Marks>> const& judges, std::optional<DesktopDressageRecord> record = DesktopDressageRecord {})
{
    DesktopResultInput::Dressage input { {}, std::move(record) };
    for (auto const& [judge, marks] : judges) {
        auto& sheet = input.sheets.emplace_back(sketched_id("Шаг: " + judge));
        for (auto const& mark : marks)
            sheet.marks.push_back({ "exercise_0" + std::to_string(sheet.marks.size() + 1), mark == "—" ? std::nullopt : std::optional(mark) });
    }
    return { input };
}

DesktopResultInput round_of(std::vector<DesktopJumpPhase> phases, std::optional<DesktopJumpDecision> decision = DesktopJumpDecision {})
{
    return { DesktopResultInput::ShowJumping { std::move(phases), std::move(decision) } };
}

class Results : public testing::Test {
protected:
    Results() { program.call("import_desktop_roster", { { "packageText", make_roster_package(roster, code) }, { "transferCode", code } }); }

    static TestClient::Arguments performance(std::string const& name, std::string const& rider, std::string const& horse)
    {
        return { { "programId", sketched_id(name) }, { "performanceId", sketched_performance_id(name, rider, horse) } };
    }
    TestClient::Arguments const walk_of_anna = performance("Шаг", "Белова", "Гранит");

    static TestClient::Arguments with(TestClient::Arguments performance, DesktopResultSaveCommand const& command)
    {
        performance.emplace("command", json::to_value(command));
        return performance;
    }
    DesktopResultsView save(TestClient::Arguments const& performance, DesktopResultSaveCommand const& command)
    {
        return program.call<DesktopResultsView>("save_desktop_result", with(performance, command));
    }
    DesktopResultsView confirm(TestClient::Arguments const& performance, DesktopResultInput input, std::optional<std::uint32_t> setup_revision = {})
    {
        return save(performance, { .expected_setup_revision = setup_revision, .input = std::move(input), .paper_confirmed = true, .operator_name = "Анна" });
    }
    std::string refusal(TestClient::Arguments const& performance, DesktopResultSaveCommand const& command)
    {
        return program.refusal("save_desktop_result", with(performance, command));
    }
    std::vector<DesktopSavedResult> history(TestClient::Arguments const& performance)
    {
        return program.call<std::vector<DesktopSavedResult>>("get_desktop_result_history", performance);
    }

    // The times allowed for the two phases.
    static TestClient::Arguments setup(std::uint32_t expected_revision, std::vector<std::string> const& times)
    {
        return { { "programId", sketched_id("Две фазы") }, { "expectedRevision", expected_revision }, { "timing", "electronic" }, { "timeAllowed", json::to_value(times) } };
    }
    DesktopResultsView configure(std::uint32_t expected_revision, std::vector<std::string> const& times)
    {
        return program.call<DesktopResultsView>("configure_desktop_jumping", setup(expected_revision, times));
    }

    static DesktopSavedResult current(DesktopResultsView const& view, TestClient::Arguments const& performance)
    {
        return std::ranges::find(view.rows, *performance.at("performanceId").get<std::string>(), &DesktopResultRow::performance_id)->current.value();
    }

    std::vector<std::string> standings(DesktopResultsView const& view) const
    {
        std::vector<std::string> lines;
        for (auto const& place : view.places) {
            auto entry = std::ranges::find(roster.entries, place.entry_id, &DesktopRosterEntry::id);
            lines.push_back((place.place ? std::to_string(*place.place) : "—") + (place.shared ? " разд. " : " ") + entry->athlete_name + ", " + entry->horse_name);
        }
        return lines;
    }

    DesktopRoster const roster = make_roster(sketch);
    TestProgram program;
};

}

// Each judge can give 40 points. Anna has 31, 29.5 and 31.2, which are 77.5 %, 73.75 % and 78 %; an error of course and a
// technical one take 1 % off each, and 226.25 % / 3 are left. Ira reaches the same sum with a lower median.
TEST_F(Results, OfDressageFollowThePaperProtocol)
{
    auto view = confirm(walk_of_anna,
        sheets({ { "Орлова Вера", { "8", "7,5", "7.0", "8.5" } }, { "Ким Олег", { "7", "7", "7.5", "8" } }, { "Ершов Пётр", { "8.2", "7.9", "7.1", "8" } } },
            DesktopDressageRecord { .scheme_errors = 1, .technical_errors = 1 }));
    ASSERT_EQ(view.rows.size(), 3);
    EXPECT_EQ(view.rows[1].position, 2);
    EXPECT_EQ(json::write(current(view, walk_of_anna).summary),
        R"({"status":"finished","finalPercentage":"75.417","medianPercentage":"76.500","meanScore":"7.642","maxMeanScore":"10.000","totalFaults":null,"rankingTime":null})");

    view = confirm(performance("Шаг", "Лаптева", "Туман"),
        sheets({ { "Орлова Вера", { "7.5", "7.5", "7.5", "8" } }, { "Ким Олег", { "7.5", "7.5", "7.5", "7.5" } }, { "Ершов Пётр", { "7.5", "7.5", "7.5", "7.5" } } }));
    EXPECT_EQ(view.rows[0].current->summary->final_percentage, Decimal { 75'417 });
    EXPECT_THAT(standings(view), ElementsAre());

    view = confirm(performance("Шаг", "Сомов", "Гранит"), sheets({}, DesktopDressageRecord { .scheme_errors = 3 }));
    EXPECT_EQ(view.rows[2].current->summary->status, ResultStatus::Eliminated);
    EXPECT_THAT(standings(view), ElementsAre("1 Белова, Гранит", "2 Лаптева, Туман", "— Сомов, Гранит"));
    EXPECT_EQ(json::write(view), json::write(program.call<DesktopResultsView>("get_desktop_results", { { "programId", sketched_id("Шаг") } })));
}

// Anna gets 4.5 for a knock-down and two started seconds over the norm, and 3 for a disobedience; Kim on Granit rides just the
// same. Ira collects 7.5 as well, but is slower in the second phase.
TEST_F(Results, OfShowJumpingFollowTheNormsOfTime)
{
    auto const anna = performance("Две фазы", "Белова", "Гранит");
    EXPECT_EQ(refusal(anna, { .input = round_of({ {}, {} }) }), "results_setup_required");
    EXPECT_EQ(configure(0, { "40", "30" }).jumping_setup->revision, 1);
    auto view = configure(1, { "45", "30,5" });
    EXPECT_EQ(json::write(*view.jumping_setup), R"({"revision":2,"timing":"electronic","timeAllowed":["45.000","30.500"],"timeLimits":["90.000","61.000"],"elapsedStep":"0.010"})");

    view = confirm(anna, round_of({ { "46,20", 1, 0, 0, false }, { "29.85", 0, 0, 1, false } }), 2);
    EXPECT_EQ(json::write(current(view, anna).summary),
        R"({"status":"finished","finalPercentage":null,"medianPercentage":null,"meanScore":null,"maxMeanScore":null,"totalFaults":"7.500","rankingTime":"29.850"})");
    confirm(performance("Две фазы", "Ким", "Гранит"), round_of({ { "46.20", 1, 0, 0, false }, { "29.85", 0, 0, 1, false } }), 2);
    confirm(performance("Две фазы", "Лаптева", "Туман"), round_of({ { "45", 1, 0, 1, false }, { "31.51", 0, 0, 0, false } }), 2);
    confirm(performance("Две фазы", "Сомов", "Гранит"), round_of({ {}, {} }, DesktopJumpDecision { jumping::Decision::Kind::Retired }), 2);
    view = confirm(performance("Две фазы", "Ким", "Туман"), round_of({ { "50", 0, 0, 0, true }, {} }), 2);
    EXPECT_THAT(standings(view), UnorderedElementsAre("1 разд. Белова, Гранит", "1 разд. Ким, Гранит", "3 Лаптева, Туман", "— Сомов, Гранит", "— Ким, Туман"));
}

TEST_F(Results, OfDraftsKeepTheirGapsAndGiveNoPlaces)
{
    std::vector<std::pair<std::string, Marks>> const full { { "Орлова Вера", { "8", "8", "8", "8" } }, { "Ким Олег", { "8", "8", "8", "8" } }, { "Ершов Пётр", { "8", "8", "8", "8" } } };
    confirm(performance("Шаг", "Лаптева", "Туман"), sheets(full));
    confirm(performance("Шаг", "Сомов", "Гранит"), sheets(full));
    auto const with_gaps = sheets({ { "Орлова Вера", { "0", "—", "7", "—" } } }, {});
    auto view = save(walk_of_anna, { .input = with_gaps });
    EXPECT_EQ(current(view, walk_of_anna).input, with_gaps);
    EXPECT_EQ(current(view, walk_of_anna).summary, std::nullopt);

    view = save(walk_of_anna, { .expected_revision = 1, .input = sheets(full) });
    EXPECT_EQ(current(view, walk_of_anna).summary, std::nullopt);
    EXPECT_TRUE(view.places.empty());
    view = save(walk_of_anna, { .expected_revision = 2, .input = sheets(full), .paper_confirmed = true, .operator_name = "Анна" });
    EXPECT_EQ(view.places.size(), 3);
}

TEST_F(Results, AreRefusedWithWhatIsWrongInThem)
{
    configure(0, { "45", "30" });
    auto const jump = performance("Две фазы", "Белова", "Гранит");
    Marks const eights { "8", "8", "8", "8" };
    std::string const invalid = R"({"code":"results_input_invalid","message":"Проверьте оценки, показатели фаз и решение судьи."})";
    std::string const incomplete = R"({"code":"results_incomplete","message":"Для расчёта укажите данные бумажного протокола и подтвердите перенос."})";

    struct Case {
        TestClient::Arguments const& performance;
        DesktopResultSaveCommand command;
        std::string answer;
    };
    for (auto const& [performance, command, answer] : std::vector<Case> {
             // Also in a draft, since its marks go to the other computers.
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "10.1", "—", "—", "—" } } }, {}) }, R"({"code":"results_input_invalid","message":"Оценка выходит за шкалу строки: exercise_01"})" },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "—", "7.55", "—", "—" } } }, {}) }, R"({"code":"results_input_invalid","message":"Оценка не соответствует допустимому шагу: exercise_02"})" },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "8", "8", "8", "8", "8" } } }, {}) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "восемь", "8", "8", "8" } } }, {}) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", eights }, { "Ким Олег", eights } }) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Посторонний", eights } }) }, invalid },
             { walk_of_anna, { .input = sheets({}, DesktopDressageRecord { .reason = DesktopDressageReason::Other }) }, R"({"code":"results_input_invalid","message":"Несогласованный общий судейский акт: reason"})" },
             { walk_of_anna, { .input = round_of({ {} }) }, invalid },
             { walk_of_anna, { .input = sheets({}), .operator_name = "Анна\t" + std::string(120, 'n') }, invalid },
             { walk_of_anna, { .input = sheets({}), .paper_confirmed = true, .operator_name = "  " }, incomplete },
             { walk_of_anna, { .input = sheets({}, {}), .paper_confirmed = true, .operator_name = "Анна" }, incomplete },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "8", "8", "—", "8" } } }), .paper_confirmed = true, .operator_name = "Анна" }, R"({"code":"results_incomplete","message":"Для итога нужны все оценки судейского листа: H"})" },
             { jump, { .expected_setup_revision = 1, .input = round_of({ { "45.005" }, {} }, {}) }, R"({"code":"results_input_invalid","message":"Точность времени не соответствует способу хронометража: phases.0.elapsed"})" },
             { jump, { .expected_setup_revision = 1, .input = round_of({ {}, {} }, DesktopJumpDecision { .reason = "Падение" }) }, invalid },
             { jump, { .expected_setup_revision = 1, .input = round_of({ { "45", 0, 0, 0, false }, { "30", {}, 0, 0, false } }), .paper_confirmed = true, .operator_name = "Анна" }, incomplete },
             { jump, { .input = round_of({ {}, {} }) }, R"({"code":"results_stale","message":"Открытая редакция устарела. Обновите результаты."})" },
         }) {
        EXPECT_EQ(program.start("save_desktop_result", with(performance, command)).get().json, answer);
        EXPECT_TRUE(history(performance).empty());
    }
}

TEST_F(Results, AreNeverOverwrittenByWhoSawAnOldRevision)
{
    DesktopResultSaveCommand const first { .input = sheets({ { "Ким Олег", { "8", "—", "—", "—" } } }, {}) };
    save(walk_of_anna, first);
    save(walk_of_anna, first); // its answer was lost
    DesktopResultSaveCommand other { .input = sheets({ { "Ким Олег", { "9", "—", "—", "—" } } }, {}) };
    EXPECT_EQ(refusal(walk_of_anna, other), "results_stale");
    other.expected_revision = 5;
    EXPECT_EQ(refusal(walk_of_anna, other), "results_stale");
    other.expected_revision = UINT32_MAX;
    EXPECT_EQ(refusal(walk_of_anna, other), "results_stale");

    DesktopResultSaveCommand confirmed { .expected_revision = 1, .input = sheets({}, DesktopDressageRecord { dressage::Disposition::Withdrawn, DesktopDressageReason::Other }), .paper_confirmed = true, .operator_name = "Анна" };
    save(walk_of_anna, confirmed);
    confirmed.expected_revision = 2;
    confirmed.reason = " \n";
    EXPECT_EQ(refusal(walk_of_anna, confirmed), "results_correction_required");
    confirmed.reason = " Ошибка\nпереноса ";
    save(walk_of_anna, confirmed);

    auto const revisions = history(walk_of_anna);
    ASSERT_EQ(revisions.size(), 3);
    EXPECT_EQ(revisions[0].input, first.input);
    EXPECT_EQ(revisions[2].reason, "Ошибка\nпереноса");
    EXPECT_EQ(program.refusal("get_desktop_result_history", performance("Две фазы", "Белова", "Туман")), "results_input_invalid");
}

TEST_F(Results, FixTheNormsOfTheirProgram)
{
    configure(0, { "45", "30" });
    auto change = [&](std::uint32_t revision, std::vector<std::string> const& times) { return program.refusal("configure_desktop_jumping", setup(revision, times)); };
    EXPECT_EQ(configure(0, { "45", "30.0" }).jumping_setup->revision, 1); // sent twice
    EXPECT_EQ(change(0, { "45", "31" }), "results_stale");
    EXPECT_EQ(change(UINT32_MAX, { "45", "31" }), "results_stale");
    EXPECT_EQ(change(1, { "45" }), "results_input_invalid");
    save(performance("Две фазы", "Белова", "Гранит"), { .expected_setup_revision = 1, .input = round_of({ {}, {} }, {}) });
    EXPECT_EQ(change(1, { "45", "31" }), "results_setup_locked");
    EXPECT_EQ(configure(0, { "45", "30" }).jumping_setup->revision, 1);
}

TEST_F(Results, OfOtherProgramsStayReadableBesideADamagedOne)
{
    auto const draft = sheets({ { "Ким Олег", { "8", "—", "—", "—" } } }, {});
    auto const ira = performance("Шаг", "Лаптева", "Туман");
    save(walk_of_anna, { .input = draft });
    save(ira, { .input = draft });
    auto database = open_workspace_database(program.data_folder.path / "workspace.sqlite3").value();
    execute_batch(database, "DROP TRIGGER local_result_revision_no_update");
    execute_statement_with_params(database, "UPDATE local_result_revision SET sealed_record = zeroblob(99) WHERE performance_id = ?1", { sketched_performance_id("Шаг", "Белова", "Гранит") }).value();

    EXPECT_EQ(program.refusal("get_desktop_results", { { "programId", sketched_id("Шаг") } }), "storage_unavailable");
    EXPECT_EQ(program.refusal("get_desktop_result_history", walk_of_anna), "storage_unavailable");
    EXPECT_EQ(refusal(ira, { .expected_revision = 1, .input = draft }), "storage_unavailable");
    EXPECT_EQ(history(ira).size(), 1);
    program.call("get_desktop_results", { { "programId", sketched_id("Две фазы") } });
}

TEST_F(Results, AreCountedInTheReadinessOfThePrograms)
{
    save(walk_of_anna, { .input = sheets({}, {}) });
    auto readiness = [&] { return json::write(program.call<DesktopReadiness>("get_desktop_readiness").programs); };
    auto item = [](std::string const& name, std::string const& rest) { return R"({"programId":")" + sketched_id(name) + R"(","name":")" + name + "\"," + rest + "}"; };
    auto const walk = item("Шаг", R"("admittedCount":3,"hasStartList":true,"judgingReady":true,"timingReady":true,"savedResultCount":1)");
    auto const unjudged = item("Без судей", R"("admittedCount":1,"hasStartList":false,"judgingReady":false,"timingReady":false,"savedResultCount":0)");
    EXPECT_EQ(readiness(), "[" + walk + "," + item("Две фазы", R"("admittedCount":5,"hasStartList":false,"judgingReady":true,"timingReady":false,"savedResultCount":0)") + "," + unjudged + "]");
    configure(0, { "45", "30" });
    EXPECT_EQ(readiness(), "[" + walk + "," + item("Две фазы", R"("admittedCount":5,"hasStartList":false,"judgingReady":true,"timingReady":true,"savedResultCount":0)") + "," + unjudged + "]");
    EXPECT_EQ(program.refusal("get_desktop_results", { { "programId", sketched_id("Без судей") } }), "results_unavailable");
}
