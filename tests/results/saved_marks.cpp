/*
 * Saves marks of one judge for two riders, then compares the saved marks of the program with the
 * heads of the score journal. A program without judges must give an error instead of an empty set.
 */
#include <gtest/gtest.h>

#include "results/Results.h"
#include "results/SavedMarks.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

TEST(SavedMarks, OfAProgramAreThoseOfTheJournal)
{
    TestWorkspace office(make_roster(R"({ "programs": [
        { "name": "Шаг", "profile": "rider_kids_walk", "judges": [["H", "Ким"], ["C", "Орлова"], ["B", "Ершов"]], "starts": [["Белова", "Гранит"], ["Сомов", "Гранит"], ["Ким", "Туман"]] },
        { "name": "Без судей", "starts": [["Белова", "Гранит"]] }
    ] })"));
    // Fills only the first of four exercises. The expected revision is the one already stored: 0
    // for a first save, 1 for the correction that follows.
    auto save = [&](std::string const& rider, std::uint32_t expected_revision, std::string const& mark) {
        DesktopResultInput const input { DesktopResultInput::Dressage { { { sketched_id("Шаг: Орлова"), { { "exercise_01", mark }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } } }, {} } };
        auto saved = save_desktop_result_entry(office.competition, sketched_id("Шаг"), sketched_performance_id("Шаг", rider, "Гранит"), { .expected_revision = expected_revision, .input = input });
        ASSERT_TRUE(saved) << saved.error().message;
    };
    save("Белова", 0, "7");
    save("Белова", 1, "7.5");
    save("Сомов", 0, "6");

    auto const& programs = office.open.roster.programs;
    auto const marks = program_saved_marks(office.competition, programs[0]).value();
    auto const journal = ScoreJournal::open(office.competition).value();
    // Two saved riders with four exercises each, empty ones included. Only the two filled slots
    // have a head, and the correction adds none.
    EXPECT_EQ(marks.size(), 8);
    EXPECT_EQ(journal.log().heads.size(), 2);
    for (auto const& [key, _] : journal.log().heads) {
        EXPECT_TRUE(marks.at(key));
        EXPECT_FALSE(slot_needs_review(journal.log(), key, marks));
        // Without the saved marks the same slot no longer agrees with the journal.
        EXPECT_TRUE(slot_needs_review(journal.log(), key, {}));
    }
    EXPECT_EQ(program_saved_marks(office.competition, programs[1]).error(), ErrorCode::score_sync_invalid);
}
