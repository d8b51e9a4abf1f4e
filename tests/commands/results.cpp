/*
 * Drives the program through its command interface and checks what it answers and stores for
 * dressage and show jumping results. The fixture imports a roster made from one sketch, so the
 * tests start from the same programs, judges and starts. Each save adds a revision: the caller
 * names the revision it saw, and a draft turns into a result when someone confirms the paper
 * protocol. Show jumping also needs its norms of time first, and its protocols may arrive from
 * another computer through a journal. Two tests bypass the commands and open the program's SQLite
 * file themselves.
 */
#include <gmock/gmock.h>

#include "database/WorkspaceDatabase.h"
#include "results/JumpingReview.h"
#include "results/Readiness.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

namespace {

// The tests lean on details here. The first and fourth start of the dressage program name the same
// rider and horse, so they make one performance that counts in two classes: four starts, three
// rows in the results. Only this program has start times, and the last program has no judges,
// which the readiness test needs.
constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Шаг", "profile": "rider_kids_walk", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]],
      "startsAt": "2026-09-12T06:00:00Z", "minutesBetweenDrawnStarts": 6,
      "starts": [["Лаптева", "Туман"], ["Белова", "Гранит"], ["Сомов", "Гранит"], ["Лаптева", "Туман", "Команды", "Заря"]] },
    { "name": "Две фазы", "discipline": "show_jumping", "profile": "rider_kids_two_phase_b2", "judges": [["JURY", "Ким Олег"]],
      "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Гранит"], ["Ким", "Туман"], ["Ким", "Гранит"]] },
    { "name": "Без судей", "starts": [["Белова", "Гранит"]] }
] })";

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// The marks of each judge, as typed, with a dash for a gap.
using Marks = std::vector<std::string>;

// Leaving out the record gives a default one, while passing {} gives none at all. Drafts here
// mostly pass {}, and a confirmation without a record is refused as incomplete.
DesktopResultInput sheets(std::vector<std::pair<std::string, Marks>> const& judges, std::optional<DesktopDressageRecord> record = DesktopDressageRecord {})
{
    DesktopResultInput::Dressage input { {}, std::move(record) };
    for (auto const& [judge, marks] : judges) {
        // The judge is found by an id derived from the program and the name, so a name absent from
        // the sketch still yields an id, just one the program does not accept.
        auto& sheet = input.sheets.emplace_back(sketched_id("Шаг: " + judge));
        // The size is read before the mark is added, so the first mark gets exercise_01 and the
        // fifth exercise_05. The leading zero is fixed text, which limits this helper to nine
        // marks.
        for (auto const& mark : marks)
            sheet.marks.push_back({ "exercise_0" + std::to_string(sheet.marks.size() + 1), mark == "—" ? std::nullopt : std::optional(mark) });
    }
    return { input };
}

// As with the sheets, the decision is present by default and {} removes it. An empty phase in the
// list is still a phase, with its values left as gaps.
DesktopResultInput round_of(std::vector<DesktopJumpPhase> phases, std::optional<DesktopJumpDecision> decision = DesktopJumpDecision {})
{
    return { DesktopResultInput::ShowJumping { std::move(phases), std::move(decision) } };
}

class Results : public testing::Test {
protected:
    // Members are initialized before this body runs, so the package and the program already exist
    // although they are declared further down. The code must be the one the package was made with.
    Results() { program.call("import_desktop_roster", { { "packageText", package }, { "transferCode", any_code } }); }

    // These two arguments identify a ride in the commands that save results and read their
    // history. The same rider and horse in another program are another performance.
    static TestClient::Arguments performance(std::string const& name, std::string const& rider, std::string const& horse)
    {
        return { { "programId", sketched_id(name) }, { "performanceId", sketched_performance_id(name, rider, horse) } };
    }
    TestClient::Arguments const walk_of_anna = performance("Шаг", "Белова", "Гранит");

    // Takes the arguments by value, so adding the command leaves shared ones such as walk_of_anna
    // unchanged for the next call.
    static TestClient::Arguments with(TestClient::Arguments performance, DesktopResultSaveCommand const& command)
    {
        performance.emplace("command", json::to_value(command));
        return performance;
    }
    DesktopResultsView save(TestClient::Arguments const& performance, DesktopResultSaveCommand const& command)
    {
        return program.call<DesktopResultsView>("save_desktop_result", with(performance, command));
    }
    // Saves as the operator who has checked the paper. It names no expected result revision, so it
    // suits a performance without a result, or an exact repeat of its first save.
    DesktopResultsView confirm(TestClient::Arguments const& performance, DesktopResultInput input, std::optional<std::uint32_t> setup_revision = {})
    {
        return save(performance, { .expected_setup_revision = setup_revision, .input = std::move(input), .paper_confirmed = true, .operator_name = "Анна" });
    }
    // Gives only the code of the refusal, such as results_stale. Tests that also check the message
    // read the raw answer instead.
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

    // The view must contain a row for the performance, since the search result is used unchecked.
    // A row without a saved result makes value() throw, which fails the test.
    static DesktopSavedResult current(DesktopResultsView const& view, TestClient::Arguments const& performance)
    {
        return std::ranges::find(view.rows, *performance.at("performanceId").get<std::string>(), &DesktopResultRow::performance_id)->current.value();
    }

    std::string const package = make_roster_package(make_roster(sketch), any_code);
    TestProgram program;
};

}

TEST_F(Results, OfDressageAreShownAsTheyAreStored)
{
    // One mark is typed with a decimal comma. The judges average 7.75, 7.375 and 7.8, that is
    // 77.5, 73.75 and 78 percent. Their mean is 229.25 / 3 = 76.417 and their median 77.5, as the
    // summary below expects.
    auto const protocol = sheets({ { "Орлова Вера", { "8", "7,5", "7.0", "8.5" } }, { "Ким Олег", { "7", "7", "7.5", "8" } }, { "Ершов Пётр", { "8.2", "7.9", "7.1", "8" } } });
    auto const view = confirm(walk_of_anna, protocol);
    ASSERT_EQ(view.rows.size(), 3);
    EXPECT_EQ(view.rows[1].position, 2);
    EXPECT_EQ(current(view, walk_of_anna).input, protocol);
    EXPECT_EQ(json::write(current(view, walk_of_anna).summary),
        R"({"status":"finished","finalPercentage":"76.417","medianPercentage":"77.500","meanScore":"7.642","maxMeanScore":"10.000","totalFaults":null,"rankingTime":null})");
    // The answer to a save must match what a fresh read gives, so a caller can show it without
    // asking again.
    EXPECT_EQ(json::write(view), json::write(program.call<DesktopResultsView>("get_desktop_results", { { "programId", sketched_id("Шаг") } })));
    EXPECT_EQ(json::write(view), json::write(confirm(walk_of_anna, protocol))); // its answer was lost
    // The repeated command carries the same content as the stored revision, so it is answered with
    // the current view and adds no second revision.
    EXPECT_EQ(history(walk_of_anna).size(), 1);
}

TEST_F(Results, OfShowJumpingNeedTheNormsOfTime)
{
    auto const anna = performance("Две фазы", "Белова", "Гранит");
    // Without norms even a draft with empty phases is refused.
    EXPECT_EQ(refusal(anna, { .input = round_of({ {}, {} }) }), "results_setup_required");
    EXPECT_EQ(configure(0, { "40", "30" }).jumping_setup->revision, 1);
    // The norms may still change here because no result has been saved against them. The limits
    // come out as twice the times allowed: 45 gives 90 and 30.5 gives 61.
    auto view = configure(1, { "45", "30,5" });
    EXPECT_EQ(json::write(*view.jumping_setup), R"({"revision":2,"timing":"electronic","timeAllowed":["45.000","30.500"],"timeLimits":["90.000","61.000"],"elapsedStep":"0.010"})");

    // The setup revision must be 2, the one just made. The first phase takes 46.20 against 45
    // allowed and so runs over time, while the ranking time is that of the second phase alone,
    // 29.85.
    view = confirm(anna, round_of({ { "46,20", 1, 0, 0, false }, { "29.85", 0, 0, 1, false } }), 2);
    EXPECT_EQ(json::write(current(view, anna).summary),
        R"({"status":"finished","finalPercentage":null,"medianPercentage":null,"meanScore":null,"maxMeanScore":null,"totalFaults":"7.500","rankingTime":"29.850"})");
}

TEST_F(Results, OfDraftsKeepTheirGapsAndGiveNoPlaces)
{
    // Of each place. Ira's ride counts in both classes, and hers is the only team.
    auto classes_with_places = [](DesktopResultsView const& view) {
        std::vector<std::string> names;
        for (auto const& place : view.places)
            names.push_back(place.class_id == sketched_id("Шаг: Команды") ? "Команды" : "Общий зачёт");
        return names;
    };
    std::vector<std::pair<std::string, Marks>> const full { { "Орлова Вера", { "8", "8", "8", "8" } }, { "Ким Олег", { "8", "8", "8", "8" } }, { "Ершов Пётр", { "8", "8", "8", "8" } } };
    confirm(performance("Шаг", "Лаптева", "Туман"), sheets(full));
    confirm(performance("Шаг", "Сомов", "Гранит"), sheets(full));
    // A typed zero is a mark and a dash is a gap, and the two must stay distinct when the draft is
    // read back. The sheets of the other two judges are missing altogether, which a draft allows.
    auto const with_gaps = sheets({ { "Орлова Вера", { "0", "—", "7", "—" } } }, {});
    auto view = save(walk_of_anna, { .input = with_gaps });
    EXPECT_EQ(current(view, walk_of_anna).input, with_gaps);
    EXPECT_EQ(current(view, walk_of_anna).summary, std::nullopt);

    // The marks are now complete, but nobody has confirmed the paper, so there is still no
    // summary. The general class gives no places even to the two confirmed rides while this one is
    // open. The team class does, because its single ride is confirmed.
    view = save(walk_of_anna, { .expected_revision = 1, .input = sheets(full) });
    EXPECT_EQ(current(view, walk_of_anna).summary, std::nullopt);
    EXPECT_THAT(classes_with_places(view), ElementsAre("Команды"));
    // No reason is needed, since revisions 1 and 2 were drafts. With the last ride confirmed, the
    // general class places all three riders and the team class its one.
    view = save(walk_of_anna, { .expected_revision = 2, .input = sheets(full), .paper_confirmed = true, .operator_name = "Анна" });
    EXPECT_THAT(classes_with_places(view), UnorderedElementsAre("Общий зачёт", "Общий зачёт", "Общий зачёт", "Команды"));

    // Replacing a confirmed result takes a reason, even with the same marks. Because this revision
    // is not confirmed, the summary disappears and the general class loses all its places again.
    view = save(walk_of_anna, { .expected_revision = 3, .input = sheets(full), .reason = "Протест" });
    EXPECT_EQ(current(view, walk_of_anna).summary, std::nullopt);
    EXPECT_THAT(classes_with_places(view), ElementsAre("Команды"));
}

TEST_F(Results, AreRefusedWithWhatIsWrongInThem)
{
    configure(0, { "45", "30" });
    auto const jump = performance("Две фазы", "Белова", "Гранит");
    Marks const eights { "8", "8", "8", "8" };
    std::string const invalid = R"({"code":"results_input_invalid","message":"Проверьте оценки, показатели фаз и решение судьи."})";
    std::string const incomplete = R"({"code":"results_incomplete","message":"Для расчёта укажите данные бумажного протокола и подтвердите перенос."})";

    struct Case {
        // A reference, so it must name an object that outlives the loop, as walk_of_anna and jump
        // do. A temporary put here would dangle.
        TestClient::Arguments const& performance;
        DesktopResultSaveCommand command;
        std::string answer;
    };
    // Values and shape are checked in drafts too, completeness only on confirmation. A mark of
    // 7.55 misses the step although tenths pass elsewhere, and 45.005 misses the electronic step
    // of 0.010. A gap in a confirmed sheet is incomplete, but a sheet of three marks instead of
    // four is invalid, even when the record is missing as well. The last case names no setup
    // revision although one exists, so it is stale.
    for (auto const& [performance, command, answer] : std::vector<Case> {
             // Also in a draft, since its marks go to the other computers.
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "10.1", "—", "—", "—" } } }, {}) }, R"({"code":"results_input_invalid","message":"Оценка выходит за шкалу строки: exercise_01"})" },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "—", "7.55", "—", "—" } } }, {}) }, R"({"code":"results_input_invalid","message":"Оценка не соответствует допустимому шагу: exercise_02"})" },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "8", "8", "8", "8", "8" } } }, {}) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "восемь", "8", "8", "8" } } }, {}) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "", "8", "8", "8" } } }, {}) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", eights }, { "Ким Олег", eights } }) }, invalid },
             { walk_of_anna, { .input = sheets({ { "Посторонний", eights } }) }, invalid },
             { walk_of_anna, { .input = sheets({}, DesktopDressageRecord { .reason = DesktopDressageReason::Other }) }, R"({"code":"results_input_invalid","message":"Несогласованный общий судейский акт: reason"})" },
             { walk_of_anna, { .input = round_of({ {} }) }, invalid },
             { walk_of_anna, { .input = sheets({}), .operator_name = "Анна\t" + std::string(120, 'n') }, invalid },
             { walk_of_anna, { .input = sheets({}), .paper_confirmed = true, .operator_name = "  " }, incomplete },
             { walk_of_anna, { .input = sheets({}, {}), .paper_confirmed = true, .operator_name = "Анна" }, incomplete },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "8", "8", "8" } } }, {}), .paper_confirmed = true, .operator_name = "Анна" }, invalid },
             { walk_of_anna, { .input = sheets({ { "Ким Олег", { "8", "8", "—", "8" } } }), .paper_confirmed = true, .operator_name = "Анна" }, R"({"code":"results_incomplete","message":"Для итога нужны все оценки судейского листа: H"})" },
             { jump, { .expected_setup_revision = 1, .input = round_of({ { "45.005" }, {} }, {}) }, R"({"code":"results_input_invalid","message":"Точность времени не соответствует способу хронометража: phases.0.elapsed"})" },
             { jump, { .expected_setup_revision = 1, .input = round_of({ {}, {} }, DesktopJumpDecision { .reason = "Падение" }) }, invalid },
             { jump, { .expected_setup_revision = 1, .input = round_of({ {}, {} }, DesktopJumpDecision { jumping::Decision::Kind::Eliminated }) }, invalid },
             { jump, { .expected_setup_revision = 1, .input = round_of({ {}, {} }, DesktopJumpDecision { jumping::Decision::Kind::Eliminated, " " }) }, R"({"code":"results_input_invalid","message":"Для исключения нужна причина длиной от 1 до 1000 знаков: decision.reason"})" },
             { jump, { .expected_setup_revision = 1, .input = round_of({ { "45", 0, 0, 0, false }, { "30", {}, 0, 0, false } }), .paper_confirmed = true, .operator_name = "Анна" }, incomplete },
             { jump, { .input = round_of({ {}, {} }) }, R"({"code":"results_stale","message":"Открытая редакция устарела. Обновите результаты."})" },
         }) {
        // Compares the whole answer, as the message tells the operator which value to correct.
        EXPECT_EQ(program.start("save_desktop_result", with(performance, command)).get().json, answer);
        // A refused command must leave nothing behind. This also keeps the cases independent,
        // since they share two performances and expect no earlier revision.
        EXPECT_TRUE(history(performance).empty());
    }
}

TEST_F(Results, AreNeverOverwrittenByWhoSawAnOldRevision)
{
    DesktopResultSaveCommand const first { .input = sheets({ { "Ким Олег", { "8", "—", "—", "—" } } }, {}) };
    save(walk_of_anna, first);
    save(walk_of_anna, first); // its answer was lost
    DesktopResultSaveCommand other { .input = sheets({ { "Ким Олег", { "9", "—", "—", "—" } } }, {}) };
    // The same missing revision was accepted for the repeat above because its content matched.
    // Different content must name revision 1.
    EXPECT_EQ(refusal(walk_of_anna, other), "results_stale");
    other.expected_revision = 5;
    EXPECT_EQ(refusal(walk_of_anna, other), "results_stale");
    // The largest value guards the arithmetic: adding one to it would wrap round to 0 and could
    // pass for a new result.
    other.expected_revision = UINT32_MAX;
    EXPECT_EQ(refusal(walk_of_anna, other), "results_stale");

    // A withdrawal can be confirmed without a single mark. It replaces a draft, so it needs no
    // reason for correction yet.
    DesktopResultSaveCommand confirmed { .expected_revision = 1, .input = sheets({}, DesktopDressageRecord { dressage::Disposition::Withdrawn, DesktopDressageReason::Other }), .paper_confirmed = true, .operator_name = "Анна" };
    save(walk_of_anna, confirmed);
    confirmed.expected_revision = 2;
    // Blanks and line breaks alone do not count as a reason, and the confirmed revision 2 stays in
    // force.
    confirmed.reason = " \n";
    EXPECT_EQ(refusal(walk_of_anna, confirmed), "results_correction_required");
    confirmed.reason = " Ошибка\nпереноса ";
    save(walk_of_anna, confirmed);

    auto const revisions = history(walk_of_anna);
    // The history runs from the oldest revision: the first draft, stored once although sent twice,
    // then the withdrawal and its correction. The refused attempts left no trace.
    ASSERT_EQ(revisions.size(), 3);
    EXPECT_EQ(revisions[0].input, first.input);
    // Only the ends of the reason are trimmed, and the line break inside it stays.
    EXPECT_EQ(revisions[2].reason, "Ошибка\nпереноса");
    // This rider has no start on this horse in the sketch, so the id belongs to no performance of
    // the program.
    EXPECT_EQ(program.refusal("get_desktop_result_history", performance("Две фазы", "Белова", "Туман")), "results_input_invalid");
}

TEST_F(Results, FixTheNormsOfTheirProgram)
{
    configure(0, { "45", "30" });
    auto change = [&](std::uint32_t revision, std::vector<std::string> const& times) { return program.refusal("configure_desktop_jumping", setup(revision, times)); };
    // Times are compared by value, so 30.0 equals the stored 30 and the repeat is answered with
    // revision 1 despite its outdated expectation.
    EXPECT_EQ(configure(0, { "45", "30.0" }).jumping_setup->revision, 1); // sent twice
    EXPECT_EQ(change(0, { "45", "31" }), "results_stale");
    EXPECT_EQ(change(UINT32_MAX, { "45", "31" }), "results_stale");
    EXPECT_EQ(change(1, { "45" }), "results_input_invalid");
    // Even a draft with no values in it is enough to lock the norms, since it was saved against
    // revision 1.
    save(performance("Две фазы", "Белова", "Гранит"), { .expected_setup_revision = 1, .input = round_of({ {}, {} }, {}) });
    EXPECT_EQ(change(1, { "45", "31" }), "results_setup_locked");
    // Repeating the stored norms changes nothing, so it still succeeds after the lock.
    EXPECT_EQ(configure(0, { "45", "30" }).jumping_setup->revision, 1);
}

TEST_F(Results, OfOtherProgramsStayReadableBesideADamagedOne)
{
    auto const draft = sheets({ { "Ким Олег", { "8", "—", "—", "—" } } }, {});
    auto const ira = performance("Шаг", "Лаптева", "Туман");
    save(walk_of_anna, { .input = draft });
    save(ira, { .input = draft });
    auto database = open_workspace_database(program.data_folder.path / "workspace.sqlite3").value();
    // The program opens no database that lacks a trigger.
    EXPECT_TRUE(without_trigger(database, "local_result_revision_no_update", [&]() -> Result<> {
        // Replaces the sealed record of one ride with bytes that the program cannot read. The
        // trigger has to be out of the way for this update.
        TRY(execute_statement_with_params(database, "UPDATE local_result_revision SET sealed_record = zeroblob(99) WHERE performance_id = ?1", { sketched_performance_id("Шаг", "Белова", "Гранит") }));
        return {};
    }));

    // One unreadable record makes the results of its whole program unavailable, since places
    // depend on every ride in it.
    EXPECT_EQ(program.refusal("get_desktop_results", { { "programId", sketched_id("Шаг") } }), "storage_unavailable");
    EXPECT_EQ(program.refusal("get_desktop_result_history", walk_of_anna), "storage_unavailable");
    // This ride's own record is intact, yet saving it is refused, because the answer would need
    // the results of the damaged program. Its history stays readable, and the count of one shows
    // that the refused save was not stored.
    EXPECT_EQ(refusal(ira, { .expected_revision = 1, .input = draft }), "storage_unavailable");
    EXPECT_EQ(history(ira).size(), 1);
    program.call("get_desktop_results", { { "programId", sketched_id("Две фазы") } });
}

// Another computer of the office has entered a protocol; here it becomes the result when the operator confirms it.
TEST_F(Results, OfShowJumpingMayComeFromAnotherComputer)
{
    auto const anna = performance("Две фазы", "Белова", "Гранит");
    auto const ride = round_of({ { "45", 0, 0, 0, false }, { "30", 0, 0, 0, false } });
    configure(0, { "45", "30" });
    // Asks the program anew on each call. This matters because a token is valid only for the state
    // in which it was read.
    auto status = [&] { return program.call<DesktopJumpingSyncStatus>("desktop_jumping_sync_status", { { "programId", sketched_id("Две фазы") } }).rows; };
    EXPECT_TRUE(status().empty());
    EXPECT_EQ(program.refusal("desktop_jumping_sync_status", { { "programId", sketched_id("Шаг") } }), "results_unavailable");

    auto const open = open_desktop_roster_package(package, any_key).value();
    // A protocol belongs to a program, a performance and a judging. The judging id is taken from
    // the roster itself, so the package is opened here a second time.
    ProtocolKey const key { *Uuid::parse(sketched_id("Две фазы")), *Uuid::parse(*anna.at("performanceId").get<std::string>()), *Uuid::parse(open.roster.find_program(sketched_id("Две фазы"))->judging->id) };
    Uuid const other_computer { 1, 2 };
    // Writes an operation straight into the journal, as if it had come from the other computer.
    // The counter must differ for each call, because together with the computer it forms the id
    // used below, such as the one ending in :1.
    auto receive = [&](std::uint64_t counter, DesktopJumpingSetup const& setup) {
        auto database = open_workspace_database(program.data_folder.path / "workspace.sqlite3").value();
        OpenCompetition competition { database, open };
        auto state = read_jumping_log_state(competition).value();
        JumpingOperation const operation { state.journal.log().competition_id, other_computer, counter, { { other_computer, counter } }, key, { setup, { jumping_setup_fingerprint(setup), ride } } };
        EXPECT_TRUE(state.journal.add(operation));
    };
    // The times and limits equal the local ones, but timing by hand with a step of 0.100 differs
    // from the local electronic timing. That alone makes this protocol impossible to confirm here.
    DesktopJumpingSetup const by_hand { 1, jumping::Timing::Hand, { "45.000", "30.000" }, { "90.000", "60.000" }, "0.100" };
    receive(1, by_hand);

    // Naming an operation picks a received protocol, while an empty id picks the local draft. The
    // expected revision is that of the local result, 0 while there is none.
    auto choice = [&](std::string const& token, std::optional<std::string> const& operation_id, std::uint32_t expected_revision = 0) {
        auto arguments = anna;
        arguments.emplace("command", json::to_value(DesktopJumpingSyncConfirm { token, operation_id, expected_revision, 1, "Анна", {} }));
        return arguments;
    };
    auto const first = other_computer.to_string() + ":1";
    auto const second = other_computer.to_string() + ":2";
    auto const outdated = status().at(0).token;
    EXPECT_EQ(program.refusal("confirm_desktop_jumping_sync", choice(outdated, first)), "jumping_sync_setup_mismatch");
    // Its setup carries revision 7 and the local one revision 1, but the norms themselves agree,
    // so this protocol can be confirmed later. Its arrival also outdates the token read before it.
    receive(2, { 7, jumping::Timing::Electronic, { "45.000", "30.000" }, { "90.000", "60.000" }, "0.010" });
    EXPECT_EQ(program.refusal("confirm_desktop_jumping_sync", choice(outdated, second)), "jumping_sync_stale");
    auto const slower = round_of({ { "46", 0, 0, 0, false }, { "30", 0, 0, 0, false } });
    // While a received protocol waits for a choice, a different one cannot be confirmed by an
    // ordinary save. Otherwise the operator could pass over the other computer's entry without
    // seeing it.
    EXPECT_EQ(refusal(anna, { .expected_setup_revision = 1, .input = slower, .paper_confirmed = true, .operator_name = "Анна" }), "jumping_sync_pending");
    EXPECT_TRUE(history(anna).empty());

    auto result = current(program.call<DesktopResultsView>("confirm_desktop_jumping_sync", choice(status().at(0).token, second)), anna);
    EXPECT_EQ(result.input, ride);
    // Both times exactly equal the times allowed, 45 and 30, and cost no faults.
    EXPECT_EQ(result.summary->total_faults, Decimal {});
    EXPECT_TRUE(status().empty());

    // A draft is one more choice once it has no gaps.
    receive(3, by_hand);
    // Revision 1 is confirmed, so this draft needs a reason. It leaves the second phase empty and
    // therefore is not among the two variants.
    save(anna, { .expected_revision = 1, .expected_setup_revision = 1, .input = round_of({ { "46" }, {} }, {}), .reason = "Ошибка" });
    EXPECT_EQ(status().at(0).variants.size(), 2);
    save(anna, { .expected_revision = 2, .expected_setup_revision = 1, .input = slower });
    EXPECT_EQ(status().at(0).variants.size(), 3);
    // The token is fresh, but the draft is now revision 3, so expecting 2 is refused. The token
    // and the revision are checked separately.
    EXPECT_EQ(program.refusal("confirm_desktop_jumping_sync", choice(status().at(0).token, {}, 2)), "results_stale");
    result = current(program.call<DesktopResultsView>("confirm_desktop_jumping_sync", choice(status().at(0).token, {}, 3)), anna);
    EXPECT_EQ(result.input, slower);
    // The draft was saved without confirmation. Choosing it here confirms it and settles the open
    // choice, so the status is empty again.
    EXPECT_TRUE(result.paper_confirmed);
    EXPECT_TRUE(status().empty());
}

TEST_F(Results, AreCountedInTheReadinessOfThePrograms)
{
    // An empty draft, without sheets or a record, already counts as a saved result below.
    save(walk_of_anna, { .input = sheets({}, {}) });
    auto readiness = [&] { return json::write(program.call<DesktopReadiness>("get_desktop_readiness").programs); };
    auto item = [](std::string const& name, std::string const& rest) { return R"({"programId":")" + sketched_id(name) + R"(","name":")" + name + "\"," + rest + "}"; };
    // Four admitted starts, though they make three performances. Dressage is ready in timing
    // without any setup.
    auto const walk = item("Шаг", R"("admittedCount":4,"hasStartList":true,"judgingReady":true,"timingReady":true,"savedResultCount":1)");
    auto const unjudged = item("Без судей", R"("admittedCount":1,"hasStartList":false,"judgingReady":false,"timingReady":false,"savedResultCount":0)");
    EXPECT_EQ(readiness(), "[" + walk + "," + item("Две фазы", R"("admittedCount":5,"hasStartList":false,"judgingReady":true,"timingReady":false,"savedResultCount":0)") + "," + unjudged + "]");
    // Setting the norms changes just one value, the readiness of the timing of the show jumping
    // program.
    configure(0, { "45", "30" });
    EXPECT_EQ(readiness(), "[" + walk + "," + item("Две фазы", R"("admittedCount":5,"hasStartList":false,"judgingReady":true,"timingReady":true,"savedResultCount":0)") + "," + unjudged + "]");
    // A program without judges is listed in the readiness but has no results to open.
    EXPECT_EQ(program.refusal("get_desktop_results", { { "programId", sketched_id("Без судей") } }), "results_unavailable");
}
