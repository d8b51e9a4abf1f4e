/*
 * Checks how confirmed orders travel from the coordinator to other computers, and how they survive
 * a change of coordinator. The tests call the database functions directly, without a network: a
 * coordinator grants a lease, confirms a candidate and serves it as a snapshot, which a follower
 * stores. Every snapshot names its line and revision, and the tests alter one part at a time to
 * see it refused. The last two tests hand the orders to a next coordinator and bring a copy of the
 * history up to date.
 */
#include <gtest/gtest.h>

#include "coordination/DrawHistory.h"
#include "coordination/Office.h"
#include "coordination/OrderInForce.h"
#include "coordination/Succession.h"
#include "database/Query.h"

namespace {

std::string const run = "00000000-0000-4000-8000-000000000001";
std::string const other_line = "00000000-0000-4000-8000-000000000002";

// The coordinator's computer, with one confirmed order after another.
struct Coordinator : OfficeComputer {
    Coordinator()
        : OfficeComputer(office_roster())
    {
        // The row names the current run, the same one that confirm passes on. The line already
        // exists by now, because members are initialised before this body runs.
        execute_statement_with_params(connection, "INSERT INTO local_draw_lan_coordinator VALUES (1, ?1, ?2)", { Bytes32 { 2 }, run }).value();
    }

    // Does what a client's two requests would do: takes a lease for the candidate, then confirms
    // with the id of that lease.
    void confirm(LanDrawCandidate const& candidate)
    {
        auto const lease = grant_draw_lan_lease(competition, run, { candidate }).value();
        EXPECT_TRUE(confirm_draw_lan_candidate(competition, run, { candidate, std::get<LanDrawResponse::Preview>(lease.kind).lease_id, "причина" }));
    }
    // Without a known cursor this asks for the latest confirmed order; with one, only for
    // something later.
    Result<std::optional<LanDrawSnapshot>> pull(std::optional<LanDrawCursor> const& known = {}) { return serve_confirmed_pull(competition, line, morning, known); }

    std::string line = ensure_draw_lan_line(competition).value();
};

// The three rosters are made alike, so a program id from one computer is valid on the others.
class ConfirmedOrders : public testing::Test {
protected:
    Coordinator office;
    OfficeComputer anna { office_roster() };
    OfficeComputer follower { office_roster() };
};

// Reduces an answer to one word for the tables below: the error code, the revision, or "nothing
// new" for a success without a snapshot.
std::string describe(Result<std::optional<LanDrawSnapshot>> const& answer)
{
    if (!answer)
        return std::string(error_code_name(answer.error().code));
    return *answer ? std::to_string((*answer)->cursor.revision) : "nothing new";
}

}

TEST_F(ConfirmedOrders, APullAnswersTheLatestOrderThatTheOtherHasNot)
{
    EXPECT_EQ(ensure_draw_lan_line(office.competition).value(), office.line);
    // This takes revision 1 without a confirmation, so the three orders confirmed below get 2, 3
    // and 4.
    office.draw(office.morning, 'f');
    EXPECT_EQ(describe(office.pull()), "nothing new") << "an order that was only saved here is not confirmed";
    office.confirm(anna.draw(anna.morning, 'a'));
    auto const second = office.pull().value()->cursor;
    office.confirm(anna.draw(anna.morning, 'b'));
    office.confirm(anna.draw(anna.morning, 'c'));
    auto const fourth = office.pull().value()->cursor;

    // Each case alters a copy of the latest cursor in one place, so the refusal can only come from
    // that place.
    auto const changed = [&](auto change) {
        auto other = fourth;
        change(other);
        return other;
    };
    struct {
        char const* what;
        std::optional<LanDrawCursor> known;
        char const* answer;
    } const cases[] {
        { "nothing", {}, "4" },
        { "an old one", second, "4" },
        { "the latest", fourth, "nothing new" },
        { "one that was only saved", changed([](auto& other) { other.revision = 1; }), "draw_lan_conflict" },
        { "a later one than there is", changed([](auto& other) { other.revision = 5; }), "draw_lan_conflict" },
        { "another order of that number", changed([](auto& other) { other.token[0] ^= 1; }), "draw_lan_conflict" },
        { "one of another line", changed([](auto& other) { other.coordinator_id = other_line; }), "draw_lan_conflict" },
    };
    for (auto const& [what, known, answer] : cases)
        EXPECT_EQ(describe(office.pull(known)), answer) << what;
    // A wrong line is refused even when the caller knows no order yet.
    EXPECT_EQ(describe(serve_confirmed_pull(office.competition, other_line, office.morning, {})), "draw_lan_conflict");
}

TEST_F(ConfirmedOrders, AFollowerKeepsOnlyLaterOrdersOfOneLineThatTheRosterMakes)
{
    office.confirm(anna.draw(anna.morning, 'a'));
    auto const first = office.pull().value().value();
    office.confirm(anna.draw(anna.morning, 'b'));
    auto const second = office.pull().value().value();
    office.confirm(anna.draw(anna.morning, 'c'));
    auto const third = office.pull().value().value();

    EXPECT_FALSE(load_confirmed_snapshot(follower.competition, follower.morning).value());
    EXPECT_TRUE(store_confirmed_snapshot(follower.competition, second));
    // Storing the same snapshot twice succeeds, so a follower may repeat a pull.
    EXPECT_TRUE(store_confirmed_snapshot(follower.competition, second));

    // The third snapshot is acceptable as it stands, as its storing further down shows. Whatever
    // is refused here is refused for the one change made to it.
    auto const changed = [&](auto change) {
        auto other = third;
        change(other);
        return other;
    };
    std::pair<char const*, LanDrawSnapshot> const refused[] {
        { "an earlier one", first },
        { "another one of the same number", changed([&](auto& other) { other.cursor.revision = 2; }) },
        { "a number that does not follow its proposal", changed([](auto& other) { other.cursor.revision = 4; }) },
        { "one of another line", changed([](auto& other) { other.cursor.coordinator_id = other_line; }) },
        { "two starts exchanged", changed([](auto& other) { std::swap(other.list.items[0], other.list.items[1]); }) },
        { "another time", changed([](auto& other) { other.list.finishes_at.reset(); }) },
        { "another token", changed([](auto& other) { other.cursor.token[0] ^= 1; }) },
    };
    for (auto const& [what, snapshot] : refused)
        EXPECT_EQ(store_confirmed_snapshot(follower.competition, snapshot).error(), ErrorCode::draw_lan_conflict) << what;
    // None of the refused snapshots has replaced what was kept.
    EXPECT_EQ(load_confirmed_snapshot(follower.competition, follower.morning).value(), second);

    EXPECT_TRUE(store_confirmed_snapshot(follower.competition, third));
    auto const list = list_draw_lan_confirmed(follower.competition).value();
    // The list holds one entry for the program, not one for each order stored: the third has
    // replaced the second.
    ASSERT_EQ(list.size(), 1);
    EXPECT_EQ(list[0].revision, 3);
    EXPECT_EQ(list[0].list, third.list);

    // Changes the number behind the back of the store. Reading then fails as a storage error
    // instead of listing an order whose parts disagree.
    EXPECT_TRUE(execute_batch(follower.connection, "UPDATE local_draw_lan_confirmed SET revision = 9"));
    EXPECT_EQ(list_draw_lan_confirmed(follower.competition).error(), ErrorCode::storage_unavailable);
}

TEST_F(ConfirmedOrders, AnOrderKeepsItsNumberUnderTheNextCoordinator)
{
    // The next coordinator adopts the order under its old number if its own history leaves room.
    // With "de" here, 3 is still free; with "abc", its own third order is the same one and keeps
    // 3. With "abd" the third is another order, so the adopted one becomes 4, and after "abcd" it
    // becomes 5. On an empty history 200 is still kept, while 201 starts again at 1.
    struct {
        std::string drawn_there; // one order after another; the last is confirmed
        std::string drawn_here;
        std::uint32_t number;
    } const cases[] {
        { "abc", "", 3 },
        { "abc", "de", 3 },
        { "abc", "abc", 3 },
        { "abc", "abd", 4 },
        { "abc", "abcd", 5 },
        { std::string(200, 'a'), "", 200 },
        { std::string(201, 'a'), "", 1 },
    };
    for (auto const& [drawn_there, drawn_here, number] : cases) {
        Coordinator former;
        // Saves one order fewer than the string has letters, so that the confirmed one gets the
        // length as its number: "abc" gives two saved orders and confirms the third.
        for (char const seed : drawn_there.substr(1))
            former.draw(former.morning, seed);
        former.confirm(anna.draw(anna.morning, drawn_there.back()));
        auto const order = former.pull().value().value();
        OfficeComputer next { office_roster() };
        for (char const seed : drawn_here)
            next.draw(next.morning, seed);
        // The next coordinator can adopt only what it holds, so it stores the snapshot as a
        // follower before it takes over.
        EXPECT_TRUE(store_confirmed_snapshot(next.competition, order));

        auto const line = take_over_start_orders(next.competition, run, OrdersFromElsewhere::Adopt).value();
        auto const adopted = serve_confirmed_pull(next.competition, line, next.morning, {}).value().value();
        EXPECT_EQ(adopted.cursor.revision, number) << drawn_there.size() << " there, here " << drawn_here;
        EXPECT_EQ(adopted.list, order.list);
        // The follower is shared by all cases and may still hold an order of another line, which a
        // plain store would refuse.
        EXPECT_TRUE(store_confirmed_snapshot(follower.competition, adopted, OtherLines::Replace));
        // The adopted order is also the latest in the computer's ordinary history, so it does not
        // depend on the coordinator's tables.
        EXPECT_EQ(load_desktop_draw(next.competition, next.morning).value()->list, order.list) << "also once it has stopped";
    }
}

TEST_F(ConfirmedOrders, AHistoryGrowsOnlyByWhatFollowsIt)
{
    // Brings the copy up to date from the office's database, which is the source in every call.
    auto const collect = [&](Connection& copy) { return collect_draw_revisions_for_line(copy, office.connection, Bytes32 { 2 }); };
    // The digest is taken for the office's line in either database, so equal digests show that the
    // copies agree on its history.
    auto const digest = [&](Connection& database) {
        OpenCompetition competition { database, office.open };
        return derive_reserve_seed_digest(competition, office.line).value();
    };
    auto const copy_office = [&] {
        auto copy = Connection::open_in_memory().value();
        EXPECT_TRUE(copy_database(office.connection, copy));
        return copy;
    };
    WorkspaceError const diverged { ErrorCode::draw_lan_conflict, "История жеребьёвки в копии расходится с сохранённой историей координатора." };

    office.confirm(anna.draw(anna.morning, 'a'));
    auto copy = copy_office();
    auto with_another_past = copy_office();
    // A trigger forbids changing saved orders, so it has to go before the past can be altered.
    // Moving the time by one is enough to make it another history.
    EXPECT_TRUE(execute_batch(with_another_past, "DROP TRIGGER local_draw_revision_no_update; UPDATE local_draw_revision SET recorded_at = recorded_at + 1"));
    // With nothing new to collect, the call still succeeds.
    EXPECT_TRUE(collect(copy));

    office.confirm(anna.draw(anna.morning, 'b'));
    office.confirm(anna.draw(anna.evening, 'c'));
    // The copy is now behind by two confirmed orders, one of them in the other program, and by one
    // that was only saved. Collecting must bring over all three for the digests to agree.
    office.draw(office.morning, 'd');
    EXPECT_NE(digest(copy), digest(office.connection));
    EXPECT_TRUE(collect(copy));
    EXPECT_EQ(digest(copy), digest(office.connection));
    EXPECT_EQ(collect(with_another_past).error(), diverged);

    OpenCompetition ahead { copy, office.open };
    auto const latest = load_desktop_draw(ahead, office.morning).value().value();
    auto const scope = ahead.find_program(office.morning, ErrorCode::draw_program_invalid).value();
    // Puts the copy one revision ahead of its source. A copy that knows more than the coordinator
    // counts as diverged, just like one with another past.
    EXPECT_TRUE(insert_draw_revision(scope, { .revision = latest.revision + 1 }));
    EXPECT_EQ(collect(copy).error(), diverged);

    EXPECT_EQ(collect(follower.connection).error(), WorkspaceError(ErrorCode::draw_lan_conflict, "Копия относится к другой линии координатора."));
}
