/*
 * Builds reports from a small sketched competition and compares their sections, printed as text,
 * with the expected tables. The fixture gives each test a fresh workspace; its helpers save
 * dressage and jumping results there, and the report builder then reads the workspace. Besides the
 * tables, the tests pin which selections are refused, when unsettled entries from another computer
 * hold a report back, and when a token goes stale.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "coordination/ConfirmedOrders.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "draw/ProgramStarts.h"
#include "jumping/ProtocolJournal.h"
#include "reports/ReportModel.h"
#include "reports/ReportPreparation.h"
#include "scores/ScoreJournal.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

namespace {

using testing::ElementsAre;

// The tests rely on the oddities of this sketch. Белова and Гранит are entered twice in «Шаг», the
// second time in another class and for a team, and still make one start. Гранит also carries a
// second rider, so a horse alone does not identify a performance. «Без судей» has neither judges
// nor start times, and «Две фазы» comes first here though its day is the last.
constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Две фазы", "discipline": "show_jumping", "day": "2026-09-13", "profile": "rider_kids_two_phase_b2", "judges": [["JURY", "Ким Олег"]],
      "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Гранит"]] },
    { "name": "Шаг", "arena": "Манеж", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]],
      "startsAt": "2026-09-11T20:57:00Z", "minutesBetweenDrawnStarts": 6,
      "starts": [["Лаптева", "Туман"], ["Белова", "Гранит"], ["Белова", "Гранит", "Юниоры", "Заря"], ["Сомов", "Гранит"]] },
    { "name": "Без судей", "starts": [["Белова", "Гранит"]] }
] })";

// A section as it would be read aloud: its heading, its notes, the columns and the rows.
std::string print(DesktopReportSection const& section)
{
    std::vector<std::string> columns;
    // A grouped column gets its group in front, as in "Фаза 1: Время, с".
    for (auto const& [heading, group, width] : section.columns)
        columns.push_back(group ? *group + ": " + heading : heading);
    // The text begins with a line break so that it matches a raw string whose content starts on
    // the line below its opening.
    auto text = fmt::format("\n{}\n{}\n| {} |\n", section.heading, fmt::join(section.notes, "\n"), fmt::join(columns, " | "));
    for (auto const& row : section.rows) {
        // A row that is too short or too long would shift its cells under the wrong headings.
        EXPECT_EQ(row.cells.size(), section.columns.size());
        auto line = fmt::format("| {} |", fmt::join(row.cells, " | "));
        // Line breaks inside a cell become "//", which keeps a row on one line. The search can
        // start from the front each time because the replacement holds no line break.
        for (auto at = line.find('\n'); at != line.npos; at = line.find('\n'))
            line.replace(at, 1, "//");
        text += line + "\n";
    }
    return text;
}

class Reports : public testing::Test {
protected:
    // A class id is made from the names of both program and class, so a ranking must not be passed
    // without its program. Tests that want such a selection fill in the structure by hand.
    static DesktopReportSelection of(DesktopReportKind kind, std::optional<std::string> program = {}, std::optional<std::string> ranking = {})
    {
        DesktopReportSelection selection { kind, {}, {} };
        if (program)
            selection.program_id = sketched_id(*program);
        if (ranking)
            selection.class_id = sketched_id(*program + ": " + *ranking);
        return selection;
    }
    // Returns the error as well, for tests of refused selections; document() is for those that
    // must succeed.
    Result<DesktopReportPreview> prepare(DesktopReportSelection const& selection) { return build_desktop_report_document(workspace.competition, selection); }
    DesktopReportDocument document(DesktopReportSelection const& selection) { return prepare(selection).value().model; }

    // A failed ASSERT leaves only this helper. The calling test goes on, already marked as failed.
    void save(std::string const& program, std::string const& rider, std::string const& horse, DesktopResultSaveCommand const& command)
    {
        ASSERT_TRUE(save_desktop_result_entry(workspace.competition, sketched_id(program), sketched_performance_id(program, rider, horse), command));
    }
    // Takes one list of marks per judge, in the order of the program's assignments. There may be
    // fewer lists than judges, which leaves the entry incomplete, but not more, since the
    // assignments are indexed without a check.
    void walk(std::string const& rider, std::string const& horse, std::vector<std::vector<std::string>> const& marks, DesktopDressageRecord const& record, bool paper_confirmed = true)
    {
        DesktopResultInput::Dressage input { {}, record };
        for (std::size_t judge = 0; judge < marks.size(); ++judge) {
            auto& sheet = input.sheets.emplace_back(workspace.open.roster.find_program(sketched_id("Шаг"))->judging->assignments[judge].id);
            for (auto const& mark : marks[judge])
                sheet.marks.push_back({ "exercise_0" + std::to_string(sheet.marks.size() + 1), mark });
        }
        save("Шаг", rider, horse, { .input = { input }, .paper_confirmed = paper_confirmed, .operator_name = "Анна" });
    }
    void jump(std::string const& rider, std::string const& horse, std::vector<DesktopJumpPhase> phases, DesktopJumpDecision const& decision)
    {
        // Expects setup revision 1, so a test has to configure the timing exactly once before it
        // calls this.
        save("Две фазы", rider, horse, { .expected_setup_revision = 1, .input = { DesktopResultInput::ShowJumping { std::move(phases), decision } }, .paper_confirmed = true, .operator_name = "Анна" });
    }

    // GoogleTest creates the fixture anew for each test, so saved results do not carry over from
    // one to the next.
    TestWorkspace workspace { make_roster(sketch) };
};

using enum DesktopReportKind;

}

TEST_F(Reports, CoverWhatTheirKindNeeds)
{
    // The master list and the final protocol cover the whole competition and take no program. Both
    // start lists need a program, and the start list takes no class. Technical results need a
    // program together with one of its own classes. Unknown names and a class of another program
    // are refused too.
    for (auto const& selection : {
             of(MasterList, "Шаг"), of(FinalProtocol, "Шаг"), of(StartList), of(StartList, "Шаг", "Юниоры"), of(StartList, "Вечер"), of(CoordinatorStartList),
             of(TechnicalResults), of(TechnicalResults, "Шаг"), of(TechnicalResults, "Шаг", "Взрослые"), DesktopReportSelection { TechnicalResults, {}, sketched_id("Шаг: Юниоры") },
             DesktopReportSelection { TechnicalResults, sketched_id("Без судей"), sketched_id("Шаг: Юниоры") } }) {
        EXPECT_EQ(prepare(selection).error(), ErrorCode::report_invalid_selection) << json::write(selection);
    }
    // Nothing was drawn, nothing was received.
    EXPECT_EQ(prepare(of(StartList, "Без судей")).error(), ErrorCode::report_unavailable);
    EXPECT_EQ(prepare(of(CoordinatorStartList, "Шаг")).error(), ErrorCode::report_unavailable);
    // The selection is valid here, but there is nothing to list, so the error is a different one
    // than above.
    TestWorkspace empty { make_roster(R"({ "programs": [] })") };
    EXPECT_EQ(build_desktop_report_document(empty.competition, of(MasterList)).error(), ErrorCode::report_unavailable);
}

TEST_F(Reports, ListThePairsOfAllProgramsByTheirDays)
{
    auto const master_list = document(of(MasterList));
    EXPECT_EQ(master_list.title, "Мастер-лист");
    EXPECT_TRUE(master_list.preliminary);
    EXPECT_THAT(master_list.headings, ElementsAre("Кубок весны", "12.09.2026 — 13.09.2026", "Закрытый документ секретариата"));
    std::vector<std::string> headings;
    for (auto const& section : master_list.sections)
        headings.push_back(section.heading);
    // Sections follow the days, not the sketch, where «Две фазы» stands first. The two programs of
    // one day keep their order from the sketch.
    EXPECT_THAT(headings, ElementsAre("12.09.2026 · Шаг", "12.09.2026 · Без судей", "13.09.2026 · Две фазы"));

    // The master list has a row for each entry in a class, so Белова appears twice. Here the rows
    // go by class and then by rider, not by start time.
    EXPECT_EQ(print(master_list.sections.front()), R"(
12.09.2026 · Шаг
Допущенные заявки по сохранённому составу.
Арена: Манеж.
| Спортсмен | Лошадь | Команда | Зачёт |
| Белова | Гранит |  | Общий зачёт |
| Лаптева | Туман |  | Общий зачёт |
| Сомов | Гранит |  | Общий зачёт |
| Белова | Гранит | Заря | Юниоры |
)");
    // The id is made from program, rider and horse without the class, so the row for the second
    // class leads to the same performance.
    EXPECT_EQ(master_list.sections.front().rows.back().performance_id, sketched_performance_id("Шаг", "Белова", "Гранит"));
}

TEST_F(Reports, ListPairsThatMakeNoStart)
{
    // One pair in two individual classes.
    TestWorkspace twice { make_roster(R"({ "programs": [{ "name": "Шаг", "starts": [["Белова", "Гранит"], ["Белова", "Гранит", "Юниоры"]] }] })") };
    auto const document = build_desktop_report_document(twice.competition, of(MasterList)).value().model;
    auto const& rows = document.sections.at(0).rows;
    // Both entries must stay visible as rows of their own. The assertion also guards the access by
    // index that follows.
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(rows[0].performance_id, sketched_performance_id("Шаг", "Белова", "Гранит"));
}

TEST_F(Reports, ListTheStartsInTheTimeOfTheCompetition)
{
    auto const start_list = document(of(StartList, "Шаг"));
    EXPECT_EQ(start_list.sheet_heading, "12.09.2026 · Шаг · Стартовый порядок из пакета, редакция 1.");
    // A pair that rides for two classes starts once; the first start is on the evening before.
    EXPECT_EQ(print(start_list.sections.at(0)), R"(
12.09.2026 · Шаг
Стартовый порядок из пакета, редакция 1.
Время соревнования: Europe/Moscow.
Арена: Манеж.
| Поз. | № | Время старта | Спортсмен | Лошадь | Зачёты | Команда |
| 1 | 1 | 11.09.2026 23:57:00 | Лаптева | Туман | Общий зачёт |  |
| 2 | 2 | 00:03:00 | Белова | Гранит | Общий зачёт//Юниоры | Заря |
| 3 | 3 | 00:09:00 | Сомов | Гранит | Общий зачёт |  |
)");
}

TEST_F(Reports, ListTheStartsThatACoordinatorConfirmed)
{
    auto const program_id = sketched_id("Шаг");
    // Goes through a preview as a coordinator would: the proposal names the revision before the
    // new one, and the snapshot keeps the token, the proposal and the list of that preview.
    auto const confirm = [&](std::uint32_t revision, char seed) {
        DesktopDrawProposal const proposal { .expected_revision = revision - 1, .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, seed) };
        auto const preview = preview_lan_draw_candidate(workspace.open.roster, program_id, proposal).value();
        EXPECT_TRUE(store_confirmed_snapshot(workspace.competition, { program_id, { "0a000000-0000-4000-8000-000000000001", revision, preview.token }, preview.proposal, preview.list }));
    };
    confirm(4, 'a');
    auto const first = prepare(of(CoordinatorStartList, "Шаг")).value();
    EXPECT_EQ(first.model.headings.back(), "Подтверждено координатором, редакция 4.");
    EXPECT_EQ(first.model.sheet_heading, "12.09.2026 · Шаг · Подтверждено координатором, редакция 4.");
    // The time comes from the confirmed schedule that begins at 09:00, not from the 23:57 of the
    // package.
    EXPECT_EQ(first.model.sections[0].rows[0].cells[2], "09:00:00");
    EXPECT_TRUE(check_desktop_report_token(workspace.competition, of(CoordinatorStartList, "Шаг"), first.token));

    // Seed and schedule are the same as before, so the new revision is enough to make the earlier
    // token stale.
    confirm(5, 'a');
    EXPECT_EQ(check_desktop_report_token(workspace.competition, of(CoordinatorStartList, "Шаг"), first.token).error(), ErrorCode::report_stale);
    // The list from the package remains a report of its own and says that it is unconfirmed, even
    // though a confirmed one is stored by now.
    EXPECT_EQ(prepare(of(StartList, "Шаг")).value().model.mark, "Не подтверждён координатором");
}

TEST_F(Reports, ListEveryStartOnce)
{
    auto const& roster = workspace.open.roster;
    auto const* program = roster.find_program(sketched_id("Шаг"));
    auto const draw = load_roster_program(roster, program->id, {}).value();
    // Calls the model builder directly with an altered draw. The draw is copied for each call, so
    // one change does not reach the next.
    auto list = [&](DesktopReportKind kind, auto change) {
        ReportProgramInputs inputs { program, draw, {}, {} };
        change(inputs.draw.current->items);
        inputs.draw.revision = 7;
        return build_report_model(roster, of(kind, "Шаг"), { inputs });
    };
    // Only the places in the vector change, while each item keeps its position number, so this is
    // still a valid order.
    EXPECT_TRUE(list(StartList, [](auto& items) { std::swap(items[0], items[2]); }));
    // Three starts would now have the positions 1, 2 and 4. A gap is an error, just like the
    // repeated performance below, which would also push another pair out of the list.
    EXPECT_EQ(list(StartList, [](auto& items) { items[2].position = 4; }).error(), ErrorCode::storage_unavailable);
    EXPECT_EQ(list(StartList, [](auto& items) { items[2].performance_id = items[0].performance_id; }).error(), ErrorCode::storage_unavailable);

    // The remaining positions 1 and 2 are in order, but a pair of the roster has no start. This
    // gets an error of its own, whose message tells the operator what to do.
    auto const lacking = list(StartList, [](auto& items) { items.pop_back(); }).error();
    EXPECT_EQ(lacking.code, ErrorCode::report_unavailable);
    EXPECT_TRUE(lacking.message.ends_with("Сохраните новый порядок в разделе «Старты».")) << lacking.message;

    // With an unchanged draw the same inputs serve the coordinator's list; the 7 in its heading is
    // the revision set in the helper.
    auto const confirmed = list(CoordinatorStartList, [](auto&) {}).value();
    EXPECT_EQ(confirmed.headings.back(), "Подтверждено координатором, редакция 7.");
    EXPECT_EQ(confirmed.sections[0].notes[0], "Источник — сохранённая копия стартов из локальной сети.");
}

TEST_F(Reports, ShowDressageAsTheRulesComputedIt)
{
    // The sums are 29.5, 31 and 31.2 of 40, that is 73.75, 77.5 and 78 percent, and 72.75, 76.5
    // and 77 after the deduction. Their mean is 75.417 and their median 76.5. The average mark is
    // 91.7 / 12 = 7.642, with no deduction.
    walk("Белова", "Гранит", { { "7", "7", "7.5", "8" }, { "8", "7.5", "7", "8.5" }, { "8.2", "7.9", "7.1", "8" } }, { .scheme_errors = 1, .technical_errors = 1 });
    // One sheet of three and no confirmation on paper make this a draft, which is listed without
    // figures.
    walk("Лаптева", "Туман", { { "8", "8", "8", "8" } }, {}, false);
    // Each judge can give 40 points, and the two errors take one point off each percentage.
    EXPECT_EQ(print(document(of(TechnicalResults, "Шаг", "Общий зачёт")).sections.at(0)), R"(
12.09.2026 · Шаг · Общий зачёт
Профиль: Посадка на шагу.
Судейская коллегия: H — Ким Олег, C — Орлова Вера, B — Ершов Пётр.
Ошибки: схемы / технические. Штраф указан в процентных пунктах.
Места появятся после подтверждения результатов всех пар зачёта.
Арена: Манеж.
| Место | № | Спортсмен | Лошадь | Команда | Исход | Итог, % | Медиана, % | Ср. балл / макс. | Ошибки / штраф | H: Баллы / % | C: Баллы / % | B: Баллы / % |
|  | 1 | Лаптева | Туман |  | Черновик |  |  |  |  |  |  |  |
|  | 2 | Белова | Гранит |  | Завершён | 75,417 | 76,500 | 7,642 / 10,000 | 1 / 1//1,000 | 29,500//72,750 | 31,000//76,500 | 31,200//77,000 |
|  | 3 | Сомов | Гранит |  | Ожидается |  |  |  |  |  |  |  |
)");

    // The same ride counts for a team class, whose only pair it is.
    EXPECT_EQ(print(document(of(TechnicalResults, "Шаг", "Юниоры")).sections.at(0)), R"(
12.09.2026 · Шаг · Юниоры
Профиль: Посадка на шагу.
Судейская коллегия: H — Ким Олег, C — Орлова Вера, B — Ершов Пётр.
Ошибки: схемы / технические. Штраф указан в процентных пунктах.
Индивидуальные места пар в командном зачёте.
Арена: Манеж.
| Место | № | Спортсмен | Лошадь | Команда | Исход | Итог, % | Медиана, % | Ср. балл / макс. | Ошибки / штраф | H: Баллы / % | C: Баллы / % | B: Баллы / % |
| 1 | 2 | Белова | Гранит | Заря | Завершён | 75,417 | 76,500 | 7,642 / 10,000 | 1 / 1//1,000 | 29,500//72,750 | 31,000//76,500 | 31,200//77,000 |
)");
}

TEST_F(Reports, ShowBothPhasesOfShowJumping)
{
    // The 0 is the setup revision expected before this call, which creates revision 1. The times
    // are the norms of the two phases; the limits in the report are twice as long, 90 and 61
    // seconds.
    ASSERT_TRUE(configure_jumping_results_setup(workspace.competition, sketched_id("Две фазы"), 0, jumping::Timing::Electronic, { "45", "30.5" }));
    // Phase 1 gives 4 for the obstacle and 0.5 for 1.2 seconds over the norm, which fits a quarter
    // point for each second begun. Phase 2 is within its norm and gives 3, so the sum is 4.5 + 3 =
    // 7.5.
    jump("Белова", "Гранит", { { "46.20", 1, 0, 0, false }, { "29.85", 0, 0, 1, false } }, {});
    // The same figures once more make the two pairs share the first place.
    jump("Лаптева", "Туман", { { "46.20", 1, 0, 0, false }, { "29.85", 0, 0, 1, false } }, {});
    // The last value reports a fall, which excludes the pair. Phase 1 keeps its figures, with 1.25
    // for five seconds over the norm, but there is no sum and no place.
    jump("Сомов", "Гранит", { { "50", 0, 0, 0, true }, {} }, {});
    auto const protocol = document(of(FinalProtocol));
    // One section per class: two for «Шаг» and one for each of the other programs.
    EXPECT_EQ(protocol.sections.size(), 4);
    EXPECT_EQ(print(protocol.sections.back()), R"(
13.09.2026 · Две фазы · Общий зачёт
Профиль: 60–70 см — специальные две фазы.
Судейская коллегия: Гранд-Жюри — Ким Олег.
Хронометраж: электронный. Нормы / пределы: фаза 1: 45,000 с / 90,000 с, фаза 2: 30,500 с / 61,000 с. Редакция 1.
Штрафы фаз: препятствия / время / всего.
| Место | № | Спортсмен | Лошадь | Команда | Исход | Фаза 1: Время, с | Фаза 1: Штрафы | Фаза 2: Время, с | Фаза 2: Штрафы | Время зачёта, с | Сумма штрафов |
| 1 (разд.) |  | Белова | Гранит |  | Завершён | 46,200 | 4,000 / 0,500//4,500 | 29,850 | 3,000 / 0,000//3,000 | 29,850 | 7,500 |
| 1 (разд.) |  | Лаптева | Туман |  | Завершён | 46,200 | 4,000 / 0,500//4,500 | 29,850 | 3,000 / 0,000//3,000 | 29,850 | 7,500 |
|  |  | Сомов | Гранит |  | Исключён//Падение | 50,000 | 0,000 / 1,250//1,250 |  |  |  |  |
)");
    // A program without judges can have no results here, but its pair is still listed, as
    // unavailable.
    EXPECT_EQ(print(protocol.sections[2]), R"(
12.09.2026 · Без судей · Общий зачёт
Для программы нет доступных локальных результатов.
| Место | № | Спортсмен | Лошадь | Команда | Исход |
|  |  | Белова | Гранит |  | Недоступен |
)");
}

TEST_F(Reports, OfResultsWaitUntilTheOperatorHasSettledThem)
{
    walk("Белова", "Гранит", { { "7", "7", "7", "7" } }, {}, false);
    ASSERT_TRUE(configure_jumping_results_setup(workspace.competition, sketched_id("Две фазы"), 0, jumping::Timing::Electronic, { "45", "30.5" }));
    jump("Белова", "Гранит", { { "46.20", 0, 0, 0, false }, { "29.85", 0, 0, 0, false } }, {});
    // Drafts and missing results alone do not hold the protocol back.
    EXPECT_TRUE(prepare(of(FinalProtocol)));

    // Another computer has entered something else.
    Uuid const other { 1, 1 };
    auto protocols = read_jumping_log_state(workspace.competition).value().journal;
    // A copy of the stored operation serves as a template, so that the foreign entry concerns the
    // same performance.
    auto protocol = protocols.log().operations.begin()->second;
    protocol.replica_id = other;
    // The clock knows nothing of the first computer's entry, so neither entry replaces the other
    // and the conflict stays open.
    protocol.clock = { { other, 1 } };
    protocol.protocol.value.input = { DesktopResultInput::ShowJumping { { { "47.20", 0, 0, 0, false } }, {} } };
    ASSERT_TRUE(protocols.add(protocol));
    EXPECT_EQ(prepare(of(FinalProtocol)).error(), ErrorCode::jumping_sync_pending);
    // The jumping conflict lies in another program and does not touch this report.
    EXPECT_TRUE(prepare(of(TechnicalResults, "Шаг", "Юниоры")));

    auto marks = ScoreJournal::open(workspace.competition).value();
    auto mark = marks.log().operations.begin()->second;
    mark.replica_id = other;
    mark.clock = { { other, 1 } };
    // 9 points against the 7 entered above, for the same mark.
    mark.points_milli = 9000;
    ASSERT_TRUE(marks.add(mark));
    EXPECT_EQ(prepare(of(TechnicalResults, "Шаг", "Юниоры")).error(), ErrorCode::score_sync_pending);
    // The master list shows no results, so open conflicts do not stop it.
    EXPECT_TRUE(prepare(of(MasterList)));
}

TEST_F(Reports, HaveATokenOfAllThatIsBehindThem)
{
    auto const selection = of(FinalProtocol);
    auto const token = prepare(selection).value().token;
    EXPECT_EQ(token.size(), 64);
    auto check = [&](std::string const& token) { return check_desktop_report_token(workspace.competition, selection, token); };
    EXPECT_TRUE(check(token));
    // The whole token has to match, not just its beginning.
    EXPECT_EQ(check(token + "0").error(), ErrorCode::report_stale);
    // The workspace is the same, so the token must depend on the selection too.
    EXPECT_EQ(check(prepare(of(MasterList)).value().token).error(), ErrorCode::report_stale);

    // A new start order shows nowhere in the protocol of a program without results.
    DesktopSavedDraw draw { .revision = 1, .list = *load_roster_program(workspace.open.roster, sketched_id("Шаг"), {}).value().current, .token = "токен" };
    ASSERT_TRUE(save_desktop_draw_revision(workspace.competition, sketched_id("Шаг"), draw));
    EXPECT_EQ(check(token).error(), ErrorCode::report_stale);
}
