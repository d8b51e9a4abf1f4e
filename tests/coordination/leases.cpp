/*
 * Checks the rules for changing a program's order through leases, by calling the coordinator's
 * functions on its database without a network. A preview grants a lease on one program, a
 * confirmation with that lease saves the order and a receipt together, and a release gives the
 * lease back. The receipt lets a repeated command be answered again without saving twice. Both
 * calls also need the run they name to be the one recorded in the database.
 */
#include <gtest/gtest.h>

#include "coordination/ConfirmedOrders.h"
#include "coordination/Office.h"
#include "database/Query.h"

namespace {

// "preview", "saved 3", "released" or the code of the refusal.
std::string describe(Result<LanDrawResponse> const& response)
{
    if (!response)
        return std::string(error_code_name(response.error().code));
    if (auto const* saved = std::get_if<LanDrawResponse::Saved>(&response->kind))
        return "saved " + std::to_string(saved->revision);
    return std::holds_alternative<LanDrawResponse::Preview>(response->kind) ? "preview" : "released";
}

class DrawLeases : public testing::Test {
protected:
    DrawLeases() { begin_run(run); }

    // Replaces the recorded run but leaves the member run as it is, so a test can go on speaking
    // for the old one.
    void begin_run(std::string const& epoch_id)
    {
        EXPECT_TRUE(execute_batch(office.connection, "DELETE FROM local_draw_lan_coordinator"));
        execute_statement_with_params(office.connection, "INSERT INTO local_draw_lan_coordinator VALUES (1, ?1, ?2)", { Bytes32 { 2 }, epoch_id }).value();
    }
    // Moves the end of every lease into the past, which spares the tests the real waiting time.
    void let_leases_run_out() { EXPECT_TRUE(execute_batch(office.connection, "UPDATE local_draw_lan_lease SET expires_tick_ms = 1")); }

    Result<LanDrawResponse> preview(LanDrawCandidate const& candidate) { return grant_draw_lan_lease(office.competition, run, { candidate }); }
    // Only for candidates that should get a lease: a refusal or a saved answer throws here and
    // fails the test.
    LanDrawResponse::Preview lease(LanDrawCandidate const& candidate) { return std::get<LanDrawResponse::Preview>(preview(candidate).value().kind); }
    Result<LanDrawResponse> confirm(LanDrawCandidate const& candidate, std::string const& lease_id, std::string const& reason = "так решил судья")
    {
        return confirm_draw_lan_candidate(office.competition, run, { candidate, lease_id, reason });
    }
    std::int64_t count(std::string const& table) { return query_one_row(office.connection, "SELECT count(*) FROM " + table, {}, &Row::column_i64).value(); }

    std::string run { "00000000-0000-4000-8000-000000000001" };
    // Well formed, but granted to nobody.
    std::string const no_lease { "00000000-0000-4000-8000-00000000000f" };
    OfficeComputer office { office_roster() };
    OfficeComputer anna { office_roster() };
    OfficeComputer boris { office_roster() };
};

}

TEST_F(DrawLeases, OneComputerAtATimeChangesAProgram)
{
    auto const of_anna = anna.draw(anna.morning, 'a');
    auto const of_boris = boris.draw(boris.morning, 'b');

    auto const first = lease(of_anna);
    EXPECT_EQ(first.valid_for_seconds, 300);
    EXPECT_EQ(first.current, std::nullopt);
    EXPECT_EQ(first.proposed.items, of_anna.items);
    // The same candidate gets its lease back, so a client that lost the answer may simply ask
    // again.
    EXPECT_EQ(lease(of_anna).lease_id, first.lease_id);
    EXPECT_EQ(describe(preview(of_boris)), "draw_lan_busy");
    EXPECT_EQ(describe(preview(boris.draw(boris.evening, 'b'))), "preview") << "another program is free";

    // Confirming ends the lease, so Boris gets one on the next line without waiting.
    EXPECT_EQ(describe(confirm(of_anna, first.lease_id)), "saved 1");
    auto const second = lease(of_boris);
    EXPECT_EQ(second.current->items, of_anna.items);
    EXPECT_EQ(describe(release_draw_lan_lease(office.competition, run, { boris.morning, second.lease_id })), "released");
    // Releasing twice gives the same answer, but the lease no longer confirms anything.
    EXPECT_EQ(describe(release_draw_lan_lease(office.competition, run, { boris.morning, second.lease_id })), "released");
    EXPECT_EQ(describe(confirm(of_boris, second.lease_id)), "draw_lan_lease_expired");

    let_leases_run_out();
    EXPECT_NE(lease(of_boris).lease_id, second.lease_id);
    let_leases_run_out();
    // Boris never released his last lease; that it has run out is enough for Anna to get hers.
    EXPECT_EQ(describe(preview(anna.draw(anna.morning, 'c'))), "preview");
}

// The computers count their revisions each for itself.
TEST_F(DrawLeases, TheCoordinatorCountsTheRevisions)
{
    anna.draw(anna.morning, 'a');
    anna.draw(anna.morning, 'b');
    // Anna's third order expects revision 2 of her own history, while the coordinator has none and
    // saves it as 1. Boris's first expects 0 and becomes 2.
    auto const third = anna.draw(anna.morning, 'c');
    EXPECT_EQ(describe(confirm(third, lease(third).lease_id)), "saved 1");
    auto const of_boris = boris.draw(boris.morning, 'd');
    EXPECT_EQ(describe(confirm(of_boris, lease(of_boris).lease_id)), "saved 2");

    // The followers make each order again from what the coordinator has kept.
    auto const line = ensure_draw_lan_line(office.competition).value();
    auto const snapshot = serve_confirmed_pull(office.competition, line, anna.morning, {}).value().value();
    EXPECT_EQ(snapshot.cursor.revision, 2);
    // Storing succeeds only if the kept proposal, list and number agree, so the coordinator must
    // have adapted them to its own count.
    EXPECT_TRUE(store_confirmed_snapshot(anna.competition, snapshot));
}

// The coordinator's order was drawn with none.
TEST_F(DrawLeases, AnOrderByHandHasGapsOfItsOwn)
{
    auto const drawn = anna.draw(anna.morning, 'a');
    EXPECT_EQ(describe(confirm(drawn, lease(drawn).lease_id)), "saved 1");
    // The items stay as the seed drew them, and the order below names the same starts in the same
    // sequence. The proposal thus makes the same list without its seed.
    auto by_hand = boris.draw(boris.morning, 'b');
    by_hand.proposal.seed.reset();
    by_hand.proposal.min_rider_gap = 1;
    by_hand.proposal.order.emplace();
    for (auto const& item : by_hand.items)
        by_hand.proposal.order->push_back(item.performance_id);
    EXPECT_EQ(describe(confirm(by_hand, lease(by_hand).lease_id)), "saved 2");
}

TEST_F(DrawLeases, ACommandThatIsSentAgainIsAnsweredAgainAndNotDoneAgain)
{
    auto const candidate = anna.draw(anna.morning, 'a');
    auto const lease_id = lease(candidate).lease_id;
    // The first round saves; the other two are answered from the receipt, although the lease is
    // used up.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(describe(confirm(candidate, lease_id)), "saved 1");
    EXPECT_EQ(describe(preview(candidate)), "saved 1");
    // A command id stands for one exact request: another reason, or two items exchanged, makes it
    // a conflict instead of a repetition.
    EXPECT_EQ(describe(confirm(candidate, lease_id, "иначе")), "draw_lan_conflict");
    auto changed = candidate;
    std::swap(changed.items[0], changed.items[1]);
    EXPECT_EQ(describe(preview(changed)), "draw_lan_conflict");

    // The coordinator was started anew.
    begin_run("00000000-0000-4000-8000-000000000002");
    // The database names the new run while the member still holds the old one, so even a command
    // with a receipt is refused.
    EXPECT_EQ(describe(confirm(candidate, lease_id)), "draw_lan_lease_expired");
    run = "00000000-0000-4000-8000-000000000002";
    EXPECT_EQ(describe(preview(candidate)), "saved 1");
    // Under the new run the receipt counts again, though the lease id comes from the run before.
    EXPECT_EQ(describe(confirm(candidate, lease_id)), "saved 1");

    office.draw(office.morning, 'f');
    EXPECT_EQ(describe(preview(candidate)), "draw_lan_conflict") << "the order was replaced since";
    // A confirmation reports what was done then, so it still answers 1. A preview asks about the
    // order in force, which is now revision 2.
    EXPECT_EQ(describe(confirm(candidate, lease_id)), "saved 1");
    EXPECT_EQ(count("local_draw_revision"), 2);
}

TEST_F(DrawLeases, RefusesWhatIsNoOrderOfTheRoster)
{
    auto const candidate = anna.draw(anna.morning, 'a');
    auto const changed = [&](auto change) {
        auto other = candidate;
        change(other);
        return other;
    };
    struct {
        char const* what;
        LanDrawCandidate candidate;
        char const* refusal;
    } const cases[] {
        { "command in upper case", changed([](auto& other) { other.command_id = "0000000A-0000-4000-8000-000000000001"; }), "draw_input_invalid" },
        { "unknown program", changed([](auto& other) { other.program_id = other.command_id; }), "draw_program_invalid" },
        { "neither order nor seed", changed([](auto& other) { other.proposal.seed.reset(); }), "draw_input_invalid" },
        { "other starts than the proposal makes", changed([](auto& other) { other.items.pop_back(); }), "draw_lan_conflict" },
        { "a start named twice", changed([](auto& other) {
             other.proposal.seed.reset();
             // Five entries match the number of starts, so only the repetition can be the reason
             // for the refusal.
             other.proposal.order.emplace(5, other.items[0].performance_id);
         }),
            "draw_input_invalid" },
    };
    // Here candidate is the one from the case and hides the valid one outside the loop.
    for (auto const& [what, candidate, refusal] : cases)
        EXPECT_EQ(describe(preview(candidate)), refusal) << what;

    auto const lease_id = lease(candidate).lease_id;
    // An unknown id reads like a lease that has ended, while an id in braces is malformed input.
    EXPECT_EQ(describe(confirm(candidate, no_lease)), "draw_lan_lease_expired");
    EXPECT_EQ(describe(confirm(candidate, "{" + lease_id + "}")), "draw_input_invalid");
    // A reason of nothing but white space counts as missing; one of 2001 characters is too long.
    EXPECT_EQ(describe(confirm(candidate, lease_id, " \n")), "draw_confirmation_required");
    EXPECT_EQ(describe(confirm(candidate, lease_id, std::string(2001, 'x'))), "draw_input_invalid");
    // The lease belongs to the candidate it was granted for and does not cover another order by
    // the same computer.
    EXPECT_EQ(describe(confirm(anna.draw(anna.morning, 'b'), lease_id)), "draw_lan_conflict");
    // An order saved in the evening program does not touch the lease on the morning one.
    office.draw(office.evening, 'f');
    EXPECT_EQ(describe(confirm(candidate, lease_id)), "saved 1") << "nothing of this has ended the lease";
}

TEST_F(DrawLeases, AnOrderIsNeverSavedWithoutItsReceipt)
{
    auto const candidate = anna.draw(anna.morning, 'a');
    auto const lease_id = lease(candidate).lease_id;
    // Makes only the receipt fail, as if the disk were full at that moment.
    EXPECT_TRUE(execute_batch(office.connection, "CREATE TEMP TRIGGER full_disk BEFORE INSERT ON main.local_draw_lan_receipt BEGIN SELECT RAISE(ABORT, 'full'); END"));
    EXPECT_EQ(describe(confirm(candidate, lease_id)), "storage_unavailable");
    // The order goes with the receipt, because both belong to one transaction.
    EXPECT_EQ(count("local_draw_revision"), 0);
    EXPECT_TRUE(execute_batch(office.connection, "DROP TRIGGER full_disk"));
    // The failure has not used up the lease either, so the same command works once the trigger is
    // gone.
    EXPECT_EQ(describe(confirm(candidate, lease_id)), "saved 1");
}
