/*
 * Saves results of a show-jumping program in an encrypted workspace and checks two things: that
 * copying them to a newer roster keeps contents, history and times, and that a record moved to
 * another row is refused on loading. Each workspace is built from the same roster, differing only
 * in its export time.
 */
#include <gtest/gtest.h>

#include "database/Query.h"
#include "results/Results.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

namespace {

// Derived from the names in the roster below, so a name changed in one place must be changed in
// the other.
std::string const program_id = sketched_id("Маршрут");
std::string const anna = sketched_performance_id("Маршрут", "Белова", "Гранит");
std::string const pavel = sketched_performance_id("Маршрут", "Сомов", "Гранит");

// A show-jumping program of two, in the workspace of one export of the roster.
struct Office : TestWorkspace {
    explicit Office(std::string const& exported_at)
        : TestWorkspace(make_roster(R"({ "exportedAt": ")" + exported_at + R"(", "programs": [{ "name": "Маршрут", "discipline": "show_jumping",
            "profile": "rider_kids_90cm_b2", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"], ["Сомов", "Гранит"]] }] })"))
    {
    }

    void configure(std::uint32_t expected_revision, std::string const& seconds)
    {
        EXPECT_TRUE(configure_jumping_results_setup(competition, program_id, expected_revision, jumping::Timing::Hand, { seconds }));
    }
    // Needs a configured setup, because its current revision is sent along with the result. The
    // reason and operator go with first saves and corrections alike.
    void save(std::string const& performance_id, std::uint32_t expected_revision, std::string const& seconds)
    {
        DesktopResultInput const input { DesktopResultInput::ShowJumping { { { seconds, 0, 0, 0, false } }, DesktopJumpDecision {} } };
        auto const setup = load_desktop_results(competition, program_id)->jumping_setup;
        EXPECT_TRUE(save_desktop_result_entry(competition, program_id, performance_id,
            { .expected_revision = expected_revision, .expected_setup_revision = setup->revision, .input = input, .paper_confirmed = true, .operator_name = "Анна", .reason = "Ошибка" }));
    }

    // What a user sees, and when each row was recorded.
    std::string contents()
    {
        // UNION ALL keeps equal times, so a missing or additional row shows as well. The sorting
        // makes the list independent of how the rows are stored.
        auto times = query_all_rows(connection, "SELECT recorded_at FROM local_result_setup UNION ALL SELECT recorded_at FROM local_result_revision ORDER BY 1", {}, &Row::column_i64).value();
        return json::write(std::tuple { load_desktop_results(competition, program_id).value(), load_result_history(competition, program_id, anna).value(), times });
    }
};

}

TEST(ResultsStore, TakesAProgramToANewerRoster)
{
    Office office("2026-09-10T15:00:00Z");
    office.configure(0, "50");
    office.configure(1, "55");
    office.configure(2, "60");
    office.save(anna, 0, "58");
    office.save(pavel, 0, "62");
    office.save(anna, 1, "59.5");
    // The trigger forbids updates and has to go first. Set times such as 1001 and 1002 differ from
    // the present, so a copy that recorded the rows anew would be noticed.
    EXPECT_TRUE(execute_batch(office.connection, "DROP TRIGGER local_result_revision_no_update; UPDATE local_result_revision SET recorded_at = 1000 + revision"));
    EXPECT_TRUE(execute_batch(office.connection, "DROP TRIGGER local_result_setup_update_before_results; UPDATE local_result_setup SET recorded_at = 999"));

    Office newer("2026-09-11T15:00:00Z");
    // Set before copying, so that the copied records and the save after them use the same key.
    newer.open.key = { 7 };
    ASSERT_TRUE(copy_program_results_to_roster(office.competition, newer.competition, program_id));
    EXPECT_EQ(newer.contents(), office.contents());
    // Two revisions of this rider were copied, so the next save must expect 2.
    newer.save(anna, 2, "57"); // and goes on there
}

TEST(ResultsStore, OpensARecordOnlyInItsOwnPlace)
{
    // The only record, revision 1 of the first rider, is put once under the other rider and once
    // under the next revision.
    for (std::string const& place : { "'" + pavel + "', 1", "'" + anna + "', 2" }) {
        Office office("2026-09-10T15:00:00Z");
        office.configure(0, "60");
        office.save(anna, 0, "58");
        // The insert itself must succeed with the sealed record unchanged; the wrong place is
        // found only on reading, and then the whole program fails to load.
        EXPECT_TRUE(execute_batch(office.connection, "INSERT INTO local_result_revision (workspace_id, package_digest, program_id, performance_id, revision, sealed_record)"
                                                     " SELECT workspace_id, package_digest, program_id, "
                + place + ", sealed_record FROM local_result_revision"));
        EXPECT_EQ(load_desktop_results(office.competition, program_id).error(), ErrorCode::storage_unavailable) << place;
    }
}
