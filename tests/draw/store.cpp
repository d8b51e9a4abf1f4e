/*
 * Checks how draw revisions are kept in the workspace database: appended one by one for each
 * program, sealed with the roster's key, copied to a newer roster, and held back while a
 * coordinator has a live lease. Each revision is sealed for its export, program and number, so a
 * record opens only in the place it was written for. The tests go through the store's own
 * functions and turn to plain SQL for states that those would not produce.
 */
#include <gtest/gtest.h>

#include "database/Query.h"
#include "draw/CoordinatorClaim.h"
#include "platform/Clock.h"
#include "platform/Sealing.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"
#include "support/TestWorkspace.h"

namespace {

DesktopRoster roster_of(std::string exported_at)
{
    return make_roster(RosterSketch { .exported_at = std::move(exported_at), .programs = { { .name = "Утро" }, { .name = "Вечер" } } });
}

// Number and expected revision have to agree, so revision 1 expects 0. The token is free text,
// since the store does not compute it again; tests vary it to get different contents under one
// number.
DesktopSavedDraw revision(std::uint32_t number, std::string token = "токен")
{
    return { .revision = number, .proposal = { .expected_revision = number - 1 }, .token = std::move(token) };
}

class DrawStore : public testing::Test {
protected:
    Result<> save(DesktopSavedDraw const& draw) { return save_desktop_draw_revision(workspace.competition, morning, draw); }
    // An error means that the draw could not be read; an empty optional means that none has been
    // saved.
    Result<std::optional<DesktopSavedDraw>> latest() { return load_desktop_draw(workspace.competition, morning); }

    TestWorkspace workspace { roster_of("2026-09-10T15:00:00Z") };
    // These identifiers are read from the workspace, so it must be declared before them.
    std::string const morning = workspace.open.roster.programs[0].id;
    std::string const evening = workspace.open.roster.programs[1].id;
};

}

TEST_F(DrawStore, AppendsTheNextRevisionOnly)
{
    EXPECT_FALSE(*latest());
    EXPECT_TRUE(save(revision(1)));
    EXPECT_TRUE(save(revision(1))); // sent twice
    // A number that is taken accepts only the same draw again; other contents under it are stale,
    // and so is skipping revision 2.
    EXPECT_EQ(save(revision(1, "другой")).error(), ErrorCode::draw_stale);
    EXPECT_EQ(save(revision(3)).error(), ErrorCode::draw_stale);
    EXPECT_TRUE(save(revision(2)));
    EXPECT_EQ(*latest(), revision(2));
    EXPECT_FALSE(load_desktop_draw(workspace.competition, evening).value());

    auto const scope = workspace.competition.find_program(morning, ErrorCode::draw_program_invalid).value();
    // The second argument asks for one revision, so this finds the first although the second is
    // the latest.
    EXPECT_EQ(read_latest_draw_revision(scope, 1).value(), revision(1));
    EXPECT_FALSE(read_latest_draw_revision(scope, 3).value());

    // The size of the record with an empty token. Each 'x' adds one byte, so the two tokens below
    // bring the record to one byte over 4 MiB and to exactly 4 MiB. The refused one leaves number
    // 3 free for the other.
    auto envelope = json::write(revision(3, "")).size();
    EXPECT_EQ(save(revision(3, std::string((4 << 20) - envelope + 1, 'x'))).error(), ErrorCode::draw_input_invalid);
    EXPECT_TRUE(save(revision(3, std::string((4 << 20) - envelope, 'x'))));

    // Database and key are the same and only the roster differs; the answer is draw_locked, not an
    // empty history.
    OpenRoster const other { make_roster(RosterSketch { .name = "Другой", .programs = { { .name = "Утро" } } }), workspace.open.key };
    OpenCompetition other_competition { workspace.connection, other };
    EXPECT_EQ(load_desktop_draw(other_competition, morning).error(), ErrorCode::draw_locked);
}

TEST_F(DrawStore, OpensARecordOnlyWhereItBelongs)
{
    auto const& roster = workspace.open.roster;
    struct Case {
        char const* what;
        std::string export_id;
        std::string program_id;
        std::uint32_t revision_in_record;
        char const* outcome;
    };
    Case const cases[] {
        { "its own place", roster.export_id, morning, 1, "opened" },
        { "another export", evening, morning, 1, "storage_unavailable" },
        { "another program", roster.export_id, evening, 1, "storage_unavailable" },
        { "another number inside", roster.export_id, morning, 2, "storage_unavailable" },
    };
    for (auto const& expected : cases) {
        // A fresh workspace for each case, because every case writes revision 1 of the same
        // program.
        TestWorkspace other { roster };
        // The row below is always stored for the morning program as revision 1; only the place
        // that the seal is bound to changes. Opening works out the place from the row, so a seal
        // made for another export or program fails. In the last case the seal opens, but the
        // record inside says 2 where the row says 1.
        auto place = join_bytes("trevalon.desktop-draw:1", Bytes32 { 2 }, expected.export_id, expected.program_id, Bytes { 0, 0, 0, 1 });
        auto sealed = seal_record(other.open.key, place, bytes_of(json::write(revision(expected.revision_in_record)))).value();
        ASSERT_TRUE(execute_statement_with_params(other.connection,
            "INSERT INTO local_draw_revision VALUES (1, ?1, ?2, 1, ?3, 0)", { Bytes32 { 2 }, morning, sealed }));
        auto draw = load_desktop_draw(other.competition, morning);
        EXPECT_EQ(draw ? "opened" : error_code_name(draw.error().code), expected.outcome) << expected.what;
    }
}

TEST_F(DrawStore, CopiesTheHistoryToANewerRoster)
{
    ASSERT_TRUE(save(revision(1)));
    ASSERT_TRUE(save(revision(2)));
    // Gives the revisions the known times 10 and 20, for which the trigger that forbids updates
    // has to go first.
    ASSERT_TRUE(execute_batch(workspace.connection, "DROP TRIGGER local_draw_revision_no_update; UPDATE local_draw_revision SET recorded_at = revision * 10"));

    TestWorkspace newer { roster_of("2026-09-11T15:00:00Z") };
    // With a key of its own, the newer workspace can read the copies only if they were sealed
    // anew. The old key fails on them further down, so the bytes were not just carried over.
    newer.open.key.fill(7);
    ASSERT_TRUE(copy_draw_revisions(workspace.competition, newer.competition, morning));
    EXPECT_EQ(load_desktop_draw(newer.competition, morning).value(), revision(2));
    newer.open.key = workspace.open.key;
    EXPECT_FALSE(load_desktop_draw(newer.competition, morning));
    // 10 and 20 make 30: the copies keep the time of the original save.
    EXPECT_EQ(query_one_row(newer.connection, "SELECT sum(recorded_at) FROM local_draw_revision", {}, &Row::column_i64).value(), 30);
}

// A coordinator serves the start orders of this workspace to other computers, and one of them has previewed a change.
TEST_F(DrawStore, ChangesALeasedProgramOnlyWithoutItsCoordinator)
{
    TemporaryFolder folder;
    // The lock file is named after the database file, so the workspace has to move from its first
    // connection to one on disk.
    auto on_disk = Connection::open(folder.path / "workspace.sqlite3").value();
    ASSERT_TRUE(copy_database(workspace.connection, on_disk));
    workspace.connection = std::move(on_disk);
    // Replaces any coordinator with one whose lease ends that many milliseconds from now, counted
    // on the tick clock and not by the time of day. SQLite enforces foreign keys per connection,
    // so they are switched on first.
    auto lease_for = [&](std::int64_t milliseconds) {
        auto id = std::string(36, '0');
        EXPECT_TRUE(execute_batch(workspace.connection, "PRAGMA foreign_keys = ON; DELETE FROM local_draw_lan_coordinator"));
        EXPECT_TRUE(execute_statement_with_params(workspace.connection, "INSERT INTO local_draw_lan_coordinator VALUES (1, ?1, ?2)", { Bytes32 { 2 }, id }));
        EXPECT_TRUE(execute_statement_with_params(workspace.connection,
            "INSERT INTO local_draw_lan_lease (workspace_id, package_digest, program_id, lease_id, command_id, candidate_digest, expected_revision, preview_token, expires_tick_ms)"
            " VALUES (1, ?1, ?2, ?3, ?3, ?1, 0, ?4, ?5)",
            { Bytes32 { 2 }, morning, id, std::string(64, '0'), static_cast<std::int64_t>(milliseconds_since_start()) + milliseconds }));
    };
    auto const scope = workspace.competition.find_program(morning, ErrorCode::draw_program_invalid).value();
    auto remaining = [&] { return read_active_draw_lan_lease(scope).value().value().remaining_seconds; };

    // An optional, so that the lock can be given up halfway through the test.
    std::optional coordinator = lock_draw_lan_coordinator_file(workspace.connection).value();
    EXPECT_TRUE(exists(folder.path / "workspace.sqlite3.draw-lan.lock"));
    EXPECT_EQ(lock_draw_lan_coordinator_file(workspace.connection).error().code, ErrorCode::draw_lan_busy);
    // A lease that has run out does not hold up a save, even while the coordinator still has its
    // lock.
    lease_for(0);
    EXPECT_TRUE(save(revision(1)));
    lease_for(600'000);
    // The lease was written for 600 seconds, but no more than 300 are reported.
    EXPECT_EQ(remaining(), 300);
    EXPECT_EQ(save(revision(2)).error(), ErrorCode::draw_lan_busy);
    // The refused save has left the lease as it was.
    EXPECT_EQ(remaining(), 300);

    // The lease has not run out, but without the lock no coordinator stands behind it. The save
    // goes through and clears both tables.
    coordinator.reset();
    EXPECT_TRUE(save(revision(2)));
    EXPECT_FALSE(query_one_row(workspace.connection, "SELECT EXISTS(SELECT 1 FROM local_draw_lan_coordinator) OR EXISTS(SELECT 1 FROM local_draw_lan_lease)", {}, &Row::column_flag).value());
    // The save does not hold on to the lock, so a new coordinator can start.
    EXPECT_TRUE(lock_draw_lan_coordinator_file(workspace.connection));
}
