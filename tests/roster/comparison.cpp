/*
 * Changes a copy of one roster in many ways and compares it with the original. Every difference is
 * turned into a line of text with its kind, fields and both descriptions, and these lines must
 * match the expected ones. A second test covers rosters that cannot be compared at all.
 */
#include <gmock/gmock.h>

#include <functional>

#include "roster/RosterComparison.h"
#include "support/RosterMaker.h"

namespace {

// The first program starts at 06:00 UTC, which is 09:00 in Moscow, and its starts are 6 minutes
// apart: hence 09:00 and 09:06 in the lines below.
constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Шаг", "arena": "Манеж", "startsAt": "2026-09-12T06:00:00Z", "minutesBetweenDrawnStarts": 6,
      "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"]],
      "starts": [["Белова", "Гранит"], ["Лаптева", "Туман", "Юниоры", "Заря"]] },
    { "name": "Две фазы", "discipline": "show_jumping", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"]] }
] })";

// Every change in the order of the lists, as "kind [fields] previous -> incoming".
std::vector<std::string> lines(DesktopRosterComparison const& comparison)
{
    std::vector<std::string> lines;
    auto add = [&](DesktopRosterChange const& change) {
        auto line = std::string(name_of(change.kind));
        for (auto const& field : change.changed_fields)
            line += " [" + field + "]";
        // An addition has no previous description and a removal no incoming one; the missing side
        // is written as null.
        lines.push_back(line + ": " + change.previous.value_or("null") + " -> " + change.incoming.value_or("null"));
    };
    // Present only if the competition itself has changed.
    if (comparison.competition)
        add(*comparison.competition);
    for (auto const* list : { &comparison.programs, &comparison.entries, &comparison.starts })
        std::ranges::for_each(*list, add);
    return lines;
}

}

TEST(RosterComparison, TellsEveryChangeWithItsFields)
{
    using Roster = DesktopRoster;
    // The change is applied to a copy of the roster, and the lines are all that it may cause: an
    // additional line fails the case too.
    struct Case {
        std::function<void(Roster&)> change;
        std::vector<std::string> lines;
    };
    auto const current = make_roster(sketch);
    // The common end of each judging description, up to the revision number that the cases add.
    // The core version is taken from the roster, so a new one does not break the text.
    std::string const sheet = "rider_kids_walk (версия 1, ядро " + current.core_version + "), редакция ";
    // Fields are compared by value and not by description: a class that stops being a team class
    // is reported though both texts read alike. Conversely, a start whose text differs only
    // through the time zone is not reported for its time. A period with equal first and last days
    // shrinks to one date, fractions of a second are dropped, so 07:30:05.5 UTC reads 10:30:05,
    // and an unknown class or an empty field becomes a dash.
    for (auto const& [change, expected] : std::vector<Case> {
             { [](Roster&) {}, {} },
             { [](Roster& roster) {
                  // The order of lists carries no meaning, so nothing is reported. After this line
                  // the program with two judges is at index 1, which the lines below rely on.
                  std::ranges::reverse(roster.programs);
                  std::ranges::reverse(roster.entries);
                  std::ranges::reverse(roster.programs[1].classes);
                  std::ranges::reverse(roster.programs[1].judging->assignments);
              },
                 {} },
             { [](Roster& roster) { roster.competition.ends_on = "2026-09-12", roster.competition.timezone = "Asia/Omsk"; },
                 { "changed [Часовой пояс] [Дата окончания]: Кубок весны · 12.09.2026 – 13.09.2026 · Europe/Moscow -> Кубок весны · 12.09.2026 · Asia/Omsk" } },
             { [](Roster& roster) { roster.programs[0].name = "Рысь", roster.programs[0].arena = {}, roster.programs[0].starts_at = "2026-09-12T07:30:05.5Z"; },
                 { "changed [Название] [Арена] [Время начала]: Шаг · Арена — Манеж · Время начала — 12.09.2026 09:00:00 (Europe/Moscow)"
                   " -> Рысь · Арена — — · Время начала — 12.09.2026 10:30:05 (Europe/Moscow)" } },
             { [](Roster& roster) { roster.programs[0].discipline = Discipline::Eventing, roster.programs[0].day = "2026-09-13", roster.programs[0].order_in_day = {}, roster.programs[0].profile = {}; },
                 { "changed [Дисциплина] [День] [Порядок в дне] [Профиль расчёта]: Шаг · Дисциплина — Выездка · День — 12.09.2026 · Порядок в дне — 1 · Профиль расчёта — rider_kids_walk (версия 1)"
                   " -> Шаг · Дисциплина — Троеборье · День — 13.09.2026 · Порядок в дне — — · Профиль расчёта — —" } },
             { [](Roster& roster) { roster.programs[0].classes[1].is_team = false; },
                 { "changed [Зачёты]: Шаг · Зачёты — Общий зачёт, Юниоры -> Шаг · Зачёты — Общий зачёт, Юниоры" } },
             { [](Roster& roster) { roster.programs[1].judging->assignments[0].judge_name = "Ершов Пётр"; },
                 { "changed [Судейство]: Две фазы · Судейство — Жюри — Ким Олег, " + sheet + "1 -> Две фазы · Судейство — Жюри — Ершов Пётр, " + sheet + "1" } },
             { [](Roster& roster) { roster.programs[1].judging->revision = 2, roster.programs[1].judging->id = sketched_id("another revision"); },
                 { "changed [Судейство]: Две фазы · Судейство — Жюри — Ким Олег, " + sheet + "1 -> Две фазы · Судейство — Жюри — Ким Олег, " + sheet + "2" } },
             { [](Roster& roster) { roster.programs.push_back({ .id = "~", .name = "Рысь", .arena = "Поле" }); }, { "added: null -> Рысь · Поле" } },
             { [](Roster& roster) { roster.entries[1].team_name = {}, roster.entries[1].class_id = "?"; },
                 { "changed [Зачёт] [Команда]: Лаптева — Туман · Шаг · Юниоры · команда Заря -> Лаптева — Туман · Шаг · — · команда —" } },
             { [](Roster& roster) { roster.entries.pop_back(); }, { "removed: Белова — Гранит · Две фазы · Общий зачёт -> null" } },
             { [](Roster& roster) { roster.programs[0].draw->items[0].start_number = {}, roster.programs[0].draw->items[0].starts_at = {}; },
                 { "changed [Стартовый номер] [Время старта]: Шаг · позиция 1 · Белова — Гранит · № 1 · 12.09.2026 09:00:00 (Europe/Moscow)"
                   " -> Шаг · позиция 1 · Белова — Гранит · № — · —" } },
             // Without a known time zone a time stays as it came.
             { [](Roster& roster) { roster.competition.timezone = "Луна", roster.programs[0].draw->items.pop_back(), roster.programs[0].draw->items[0].position = 3; },
                 { "changed [Часовой пояс]: Кубок весны · 12.09.2026 – 13.09.2026 · Europe/Moscow -> Кубок весны · 12.09.2026 – 13.09.2026 · Луна",
                     "removed: Шаг · позиция 2 · Лаптева — Туман · № 2 · 12.09.2026 09:06:00 (Europe/Moscow) -> null",
                     "changed [Позиция]: Шаг · позиция 1 · Белова — Гранит · № 1 · 12.09.2026 09:00:00 (Europe/Moscow)"
                     " -> Шаг · позиция 3 · Белова — Гранит · № 1 · 2026-09-12T06:00:00Z (UTC)" } },
         }) {
        // A fresh copy for each case, so that changes do not add up.
        auto incoming = current;
        change(incoming);
        // Compares without regard to order but with the number of lines, so that the cases do not
        // depend on how the changes are sorted.
        EXPECT_THAT(lines(build_roster_comparison(current, incoming).value()), testing::UnorderedElementsAreArray(expected));
    }
}

TEST(RosterComparison, IsOnlyMadeOfOneCompetition)
{
    auto const current = make_roster(sketch);
    // Another name makes another competition here, and the comparison gives an error instead of
    // listing everything as changed.
    EXPECT_EQ(build_roster_comparison(current, make_roster(R"({ "name": "Кубок осени", "programs": [] })")).error(), ErrorCode::roster_different_competition);
    // An empty object is no package, and that is reported before any comparison.
    EXPECT_EQ(compare_roster_package(current, "{}", std::string(43, 'A')).error(), ErrorCode::invalid_roster_package);
}
