/*
 * Checks which order counts on a computer: the one saved there or one confirmed by a coordinator.
 * Coordinator plays an office computer that can start and stop coordinating and take a candidate
 * through lease, confirmation and pull, which yields a snapshot for another computer to store.
 * After each step describe reads the state through three separate functions, requires them to
 * agree and condenses it into a short text. A computer has to be started before it confirms
 * anything.
 */
#include "coordination/OrderInForce.h"

#include "coordination/Office.h"
#include "draw/CoordinatorClaim.h"

namespace {

// The same run is stored by start and passed along with the lease and the confirmation.
std::string const run = "00000000-0000-4000-8000-000000000001";

struct Coordinator : OfficeComputer {
    using OfficeComputer::OfficeComputer;

    void start() { execute_statement_with_params(connection, "INSERT INTO local_draw_lan_coordinator VALUES (1, ?1, ?2)", { Bytes32 { 2 }, run }).value(); }
    void stop() { EXPECT_TRUE(clear_draw_lan_coordinators(connection)); }

    // Returns what another computer would receive. The pull asks for the morning programme
    // whichever one the candidate is for, so the result is of use only after confirming the
    // morning.
    LanDrawSnapshot confirm(LanDrawCandidate const& candidate)
    {
        auto const line = ensure_draw_lan_line(competition).value();
        auto const lease = grant_draw_lan_lease(competition, run, { candidate }).value();
        // The lease must have been answered with a preview, because the confirmation needs its
        // lease_id; std::get throws on any other kind.
        EXPECT_TRUE(confirm_draw_lan_candidate(competition, run, { candidate, std::get<LanDrawResponse::Preview>(lease.kind).lease_id, "причина" }));
        // Nothing is passed as already known. The outer value is the success of the pull, the
        // inner one the snapshot, which must exist.
        return serve_confirmed_pull(competition, line, morning, {}).value().value();
    }
};

// "saved 2", "confirmed 1" or "confirmed 1 over another": the same for the page as for everybody else.
std::string describe(OfficeComputer& computer)
{
    auto const order = read_order_in_force(computer.competition, computer.morning).value();
    auto const page = load_program_draw(computer.competition, computer.morning).value();
    bool const is_confirmed = order.confirmed_as.has_value();
    EXPECT_EQ(is_confirmed, page.office && page.office->in_force);
    EXPECT_EQ(order.draw.current, is_confirmed ? page.office->in_force->list : page.current);
    EXPECT_EQ(order.overrules_saved, page.office && page.office->overrules_saved);
    // The size is compared with a bool, so the list must hold exactly one entry or none. Use
    // describe only while no programme but the morning can be confirmed.
    EXPECT_EQ(list_draw_lan_confirmed(computer.competition).value().size(), is_confirmed);
    return (is_confirmed ? "confirmed " : "saved ") + std::to_string(order.draw.revision) + (order.overrules_saved ? " over another" : "");
}

}

TEST(OrderInForce, IsAConfirmedOneOnlyWhereThatBindsThisComputer)
{
    Coordinator here { office_roster() };
    Coordinator elsewhere { office_roster() };
    elsewhere.start();
    EXPECT_EQ(describe(here), "saved 0");
    auto const first = here.draw(here.morning, 'a');
    EXPECT_EQ(describe(here), "saved 1");
    EXPECT_FALSE(load_program_draw(here.competition, here.morning).value().office);

    here.start();
    EXPECT_EQ(describe(here), "saved 1") << "it coordinates, and has confirmed nothing";
    // Confirming raises the revision from 1 to 2.
    auto const own = here.confirm(first);
    EXPECT_EQ(describe(here), "confirmed 2");
    // This draw is saved as revision 3 but does not replace the confirmed 2. It shows only once
    // coordinating has stopped.
    here.draw(here.morning, 'b');
    EXPECT_EQ(describe(here), "confirmed 2 over another");
    // Loads the page anew on each call, since the answer changes further down.
    auto const is_own = [&] { return load_program_draw(here.competition, here.morning).value().office->in_force->is_own; };
    EXPECT_TRUE(is_own());

    EXPECT_TRUE(store_confirmed_snapshot(here.competition, own)) << "as it has heard from itself";
    here.stop();
    EXPECT_EQ(describe(here), "saved 3") << "a trial binds nobody";
    EXPECT_TRUE(load_program_draw(here.competition, here.morning).value().office->has_coordinated);

    // Under the same number as the one of its own.
    auto const received = elsewhere.confirm(elsewhere.draw(elsewhere.morning, 'c'));
    // The other computer also went from 1 to 2, so the number alone cannot tell its order from the
    // one confirmed here. Replace lets the snapshot of another line take over.
    EXPECT_TRUE(store_confirmed_snapshot(here.competition, received, OtherLines::Replace));
    EXPECT_EQ(describe(here), "confirmed 2 over another");
    EXPECT_FALSE(is_own());
}

TEST(OrderInForce, OverrulesAnOrderThatCameWithTheRoster)
{
    std::vector<StartSketch> const starts { { "Белова Анна", "Гранит" }, { "Орлов Пётр", "Буран" } };
    auto const roster = make_roster(RosterSketch { .programs = { { .name = "Утро", .starts_at = "2026-09-12T06:00:00Z", .starts = starts, .minutes_between_drawn_starts = 7 }, { .name = "Вечер" } } });
    Coordinator here { roster };
    here.start();
    // The order that came with the roster has no revision of its own and counts as saved 0.
    EXPECT_EQ(describe(here), "saved 0");
    Coordinator station { roster };
    EXPECT_TRUE(store_confirmed_snapshot(station.competition, here.confirm(here.draw(here.morning, 'a'))));
    // The station has drawn nothing itself, so the overruled order can only be the one from the
    // roster.
    EXPECT_EQ(describe(station), "confirmed 2 over another");
}

TEST(OrderInForce, IsListedByTheIdentifiersOfThePrograms)
{
    std::vector<StartSketch> const starts { { "Белова Анна", "Гранит" } };
    Coordinator here { make_roster(RosterSketch { .programs = { { .name = "Утро", .starts = starts }, { .name = "День", .starts = starts } } }) };
    // The morning is confirmed first but has the greater identifier. Were it the other way round,
    // a list in order of confirmation would pass as well.
    ASSERT_LT(here.evening, here.morning);
    here.start();
    here.confirm(here.draw(here.morning, 'a'));
    here.confirm(here.draw(here.evening, 'b'));
    auto const list = list_draw_lan_confirmed(here.competition).value();
    ASSERT_EQ(list.size(), 2);
    EXPECT_EQ(list[0].program_id, here.evening);
}
