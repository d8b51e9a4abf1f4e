/*
 * Checks how the entries of a program are gathered into starts, one for each pair of rider and
 * horse, and how each start gets its identifier. An identifier prepared in the roster is used
 * where there is one, and otherwise it is derived so that every computer finds the same. The order
 * that came with the roster becomes the current one only if it covers the starts without gaps.
 */
#include <gmock/gmock.h>

#include "draw/ProgramStarts.h"
#include "support/RosterMaker.h"

using testing::ElementsAre;

namespace {

// Four entries but three starts: the last entry repeats the pair of the second, this time for a
// team. The second program has no starts at all.
DesktopRoster spring_cup()
{
    return make_roster(R"({
        "name": "Кубок весны",
        "programs": [
            {
                "name": "Утренняя езда",
                "startsAt": "2026-09-12T07:00:00Z",
                "minutesBetweenDrawnStarts": 8,
                "starts": [["Белова Анна", "Гранит"], ["Белова Анна", "Туман"], ["Ким Ольга", "Туман"], ["Белова Анна", "Туман", "Команды", "Заря"]]
            },
            { "name": "Вечерняя езда" }
        ]
    })");
}

std::vector<std::string> performances(DesktopRoster const& roster)
{
    std::vector<std::string> ids;
    auto draw = load_roster_program(roster, roster.programs[0].id, {}).value();
    std::ranges::transform(draw.rows, std::back_inserter(ids), &DesktopDrawRow::performance_id);
    return ids;
}

}

TEST(ProgramStarts, AreOneForEachPair)
{
    auto roster = spring_cup();
    auto const id = [](char const* rider, char const* horse) { return sketched_performance_id("Утренняя езда", rider, horse); };
    auto draw = load_roster_program(roster, roster.programs[0].id, {}).value();
    ASSERT_EQ(draw.rows.size(), 3);
    auto joint = std::ranges::find(draw.rows, id("Белова Анна", "Туман"), &DesktopDrawRow::performance_id);
    // Both entries of the pair hang on one row, so moving that start moves them together.
    EXPECT_THAT(joint->entry_ids, ElementsAre(roster.entries[1].id, roster.entries[3].id));
    EXPECT_EQ(joint->start_number, "2");
    EXPECT_EQ(draw.revision, 0);
    EXPECT_FALSE(draw.settings);

    // The order that came with the roster, as long as it is whole.
    ASSERT_TRUE(draw.current);
    EXPECT_EQ(draw.current->source, DesktopDrawSource::Imported);
    EXPECT_EQ(draw.current->imported_revision, 1);
    // Two steps of 8 minutes after 07:00 make 07:16 for the third start.
    EXPECT_EQ(draw.current->items[2], (DesktopDrawItem { id("Ким Ольга", "Туман"), 3, "3", "2026-09-12T07:16:00Z" }));
    // The position in each item decides, not its place in the list, so the reversed list loads as
    // the same draw.
    std::ranges::reverse(roster.programs[0].draw->items);
    EXPECT_EQ(load_roster_program(roster, roster.programs[0].id, {}).value(), draw);
    // After the reversal this is the item at position 3; positions 1, 2 and 4 leave a hole, so the
    // order is dropped while the program still loads.
    roster.programs[0].draw->items[0].position = 4;
    EXPECT_FALSE(load_roster_program(roster, roster.programs[0].id, {}).value().current);
    roster.programs[0].draw->items.pop_back();
    EXPECT_FALSE(load_roster_program(roster, roster.programs[0].id, {}).value().current);

    // An imported draw without items does not count as an order, even for a program without
    // starts.
    roster.programs[1].draw = DesktopRosterDraw {};
    EXPECT_FALSE(load_roster_program(roster, roster.programs[1].id, {}).value().current);
    EXPECT_EQ(load_roster_program(roster, roster.export_id, {}).error(), ErrorCode::draw_program_invalid);
}

TEST(ProgramStarts, HaveTheSameIdentifiersOnEveryComputer)
{
    auto roster = spring_cup();
    // Without prepared identifiers, all of them have to be derived.
    for (auto& entry : roster.entries)
        entry.performance_id.reset();
    auto const expected = performances(roster);
    // Computed apart from this program.
    EXPECT_THAT(expected, ElementsAre("b05e8f02-3cf0-8683-acaf-686438705d03", "91ff190a-fca3-8e6a-ad5a-d852dc4fa508", "67062c9d-e2bc-8e0e-bd1f-2166adf8b141"));
    // Neither the identifiers nor the order of the rows may depend on how the entries are listed.
    std::ranges::reverse(roster.entries);
    EXPECT_EQ(performances(roster), expected);

    // One prepared entry speaks for its pair, but no other pair may carry what was derived for this one.
    roster.entries[0].performance_id = roster.export_id;
    EXPECT_THAT(performances(roster), testing::Contains(roster.export_id));
    roster.entries[0].performance_id.reset();
    // The last entry is now Белова with Гранит, and it is given an identifier derived for another
    // pair. Two starts would share it, so the whole program is refused.
    roster.entries.back().performance_id = expected[0];
    EXPECT_EQ(collect_program_starts(roster, roster.programs[0]).error(), ErrorCode::draw_input_invalid);
}

TEST(ProgramStarts, AreRefusedWhenThereAreTooManyOrTheirEntriesDoNotFit)
{
    ProgramSketch program { .name = "Утренняя езда" };
    // A different horse each time makes every entry a start of its own, so this reaches the limit
    // of 1000 exactly.
    for (int i = 0; i < 1000; ++i)
        program.starts.push_back({ "Всадник", std::to_string(i) });
    EXPECT_EQ(performances(make_roster(RosterSketch { .programs = { program } })).size(), 1000);
    program.starts.push_back({ "Всадник", "1000" });
    auto roster = make_roster(RosterSketch { .programs = { program } });
    EXPECT_EQ(collect_program_starts(roster, roster.programs[0]).error(), ErrorCode::draw_input_invalid);

    program.starts = { { "Всадник", "Гранит" }, { "Всадник", "Гранит", "Юниоры" } }; // neither is a team
    roster = make_roster(RosterSketch { .programs = { program } });
    EXPECT_EQ(collect_program_starts(roster, roster.programs[0]).error(), ErrorCode::draw_input_invalid);
}
