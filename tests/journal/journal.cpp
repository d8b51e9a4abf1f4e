/*
 * Checks that the log an open competition keeps in memory stays equal to what the database holds.
 * Two holders share one connection but have a memory each, so what one writes, takes back or
 * replaces must show in the other. The comparison opens a third, new competition, which has to
 * read everything from the database. Further tests make an insert fail and hand over operations of
 * another replica, in and out of order.
 */
#include <gtest/gtest.h>

#include <random>

#include "SampleOperations.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

template<typename Operation>
class Journals : public testing::Test {
protected:
    using Log = OperationLog<Operation>;

    // Someone who keeps the journal in a memory of its own.
    struct Holder {
        TestWorkspace& workspace;
        OpenCompetition competition { workspace.connection, workspace.open };
    };

    // The assertions leave only this function when they fail. A caller that must stop too wraps
    // the call in ASSERT_NO_FATAL_FAILURE.
    void expect_the_stored_log(OpenCompetition& holder)
    {
        OpenCompetition anew { workspace.connection, workspace.open };
        auto const stored = Journal<Operation>::open(anew).value();
        auto const held = Journal<Operation>::open(holder).value();
        ASSERT_EQ(held.log().operations, stored.log().operations);
        ASSERT_EQ(held.log().heads, stored.log().heads);
        ASSERT_EQ(held.position(), stored.position());
    }

    TestWorkspace workspace { make_roster(R"({ "programs": [] })") };
};
using Operations = testing::Types<ScoreOperation, JumpingOperation>;
TYPED_TEST_SUITE(Journals, Operations);

TYPED_TEST(Journals, AreWhatIsStoredAfterEveryStepOfTwoHolders)
{
    typename TestFixture::Holder holders[] { { this->workspace }, { this->workspace } };
    auto& database = this->workspace.connection;
    auto older_copy = Connection::open_in_memory().value();
    // Taken before the first step, so there is something to put back even if no later copy has
    // been made.
    ASSERT_TRUE(copy_database(database, older_copy));

    // A fixed seed gives the same steps on every run, so a failing step number can be reached
    // again.
    std::mt19937 random(1);
    auto one_in = [&](unsigned count) { return random() % count == 0; };
    Uuid const elsewhere { 7, 7 };
    for (int step = 0; step < 150; ++step) {
        auto& competition = holders[random() % 2].competition;
        {
            // The transaction begins before the journal is opened and ends with this block, ahead
            // of the copying below. About one step in three leaves without a commit, and then the
            // holder must not go on with operations that the database did not keep.
            auto transaction = Transaction::begin(database).value();
            auto journal = Journal<TypeParam>::open(competition).value();
            for (auto count = random() % 4; count > 0; --count) {
                auto operation = journal.number(sample_operation<TypeParam>(random())).value();
                if (one_in(3)) { // of a computer that has not seen this one's
                    operation.replica_id = elsewhere;
                    // Continues the other replica's own numbering. If the clock has it at 4, the
                    // operation becomes its number 5 with the clock { elsewhere: 5 } and names
                    // nothing written here.
                    operation.counter = clock_counter(operation.clock, elsewhere) + 1;
                    operation.clock = { { elsewhere, operation.counter } };
                }
                ASSERT_TRUE(journal.add(operation).value());
                // Adding the same operation again is no error. It succeeds and answers that
                // nothing was new.
                ASSERT_FALSE(journal.add(operation).value());
            }
            // The new competition reads over the same connection, so it sees the uncommitted rows
            // as well.
            if (one_in(5))
                this->expect_the_stored_log(competition); // while the journal is in use
            if (!one_in(3)) {
                ASSERT_TRUE(transaction.commit());
            }
        }
        if (one_in(20)) {
            ASSERT_TRUE(copy_database(database, older_copy));
        } else if (one_in(20)) {
            // Moves the database back underneath both holders without either journal taking part.
            ASSERT_TRUE(copy_database(older_copy, database)); // put back by its user
        }
        // Both are compared, also the one that took no part in this step.
        for (auto& holder : holders)
            ASSERT_NO_FATAL_FAILURE(this->expect_the_stored_log(holder.competition)) << step;
    }
}

TYPED_TEST(Journals, ForgetWhatCouldNotBeStored)
{
    auto const table = "local_" + std::string(JournalOf<TypeParam>::kind.name) + "_operation";
    auto& competition = this->workspace.competition;
    auto add = [&](std::uint64_t number) {
        auto journal = Journal<TypeParam>::open(competition).value();
        // Tells only whether storing went without an error, not whether the operation was new.
        return journal.add(journal.number(sample_operation<TypeParam>(number)).value()).has_value();
    };
    EXPECT_TRUE(add(1));
    // From here on each insert into the journal's table is aborted, so add fails after the
    // operation has got its number.
    ASSERT_TRUE(execute_batch(competition.database, "CREATE TRIGGER disk_is_full BEFORE INSERT ON " + table + " BEGIN SELECT RAISE(ABORT, 'full'); END"));
    EXPECT_FALSE(add(2));
    ASSERT_TRUE(execute_batch(competition.database, "DROP TRIGGER disk_is_full"));
    // The log in memory must again hold the first operation alone, or the next one would be
    // numbered after an operation that is not stored.
    this->expect_the_stored_log(competition);
    EXPECT_TRUE(add(3));
    this->expect_the_stored_log(competition);
}

TYPED_TEST(Journals, ReceiveOnlyWhatHasItsWholeHistory)
{
    auto const& kind = JournalOf<TypeParam>::kind;
    Uuid const elsewhere { 7, 7 };
    std::vector<TypeParam> theirs;
    // A chain of one replica: number 3 counts 3 of its own, so it needs 1 and 2 before it.
    for (std::uint64_t counter = 1; counter <= 3; ++counter) {
        auto& operation = theirs.emplace_back(sample_operation<TypeParam>(counter));
        operation.competition_id = Uuid::parse(this->workspace.open.roster.competition.id).value();
        operation.replica_id = elsewhere;
        operation.counter = counter;
        operation.clock = { { elsewhere, counter } };
    }
    // Without commit a successful receipt is only tried out, which is why the same list can give
    // "1 new, 2 known" twice below.
    auto receive = [&](std::vector<TypeParam> const& operations, bool commit = false) -> std::string {
        auto transaction = Transaction::begin(this->workspace.connection).value();
        auto received = Journal<TypeParam>::open(this->workspace.competition).value().receive(operations);
        if (!received)
            return std::string(error_code_name(received.error().code));
        if (commit) {
            EXPECT_TRUE(transaction.commit());
        }
        return std::to_string(received->added) + " new, " + std::to_string(received->duplicates) + " known";
    };
    std::string const invalid(error_code_name(kind.when_invalid));
    // Numbers 3 and 1 without 2 are refused together. Numbers 2 and 1 are taken next, so the order
    // within a list does not matter.
    EXPECT_EQ(receive({ theirs[2], theirs[0] }), invalid);
    EXPECT_EQ(receive({ theirs[1], theirs[0] }, true), "2 new, 0 known");
    EXPECT_EQ(receive(theirs), "1 new, 2 known");
    auto changed = theirs;
    // The same replica and number as a stored operation, but with other content.
    changed[0].clock[{ 8, 8 }] = 1;
    EXPECT_EQ(receive(changed), invalid);
    auto ahead = theirs[2];
    // Number 3 would fit after the stored 2, but it also claims to know an operation of { 8, 8 }
    // that nobody has handed over.
    ahead.clock[{ 8, 8 }] = 1;
    EXPECT_EQ(receive({ ahead }), invalid);

    // What this computer has written and lost: its next marks would take the same numbers.
    ASSERT_TRUE(execute_statement_with_params(this->workspace.connection,
        "INSERT INTO local_" + std::string(kind.name) + "_replica VALUES (1, ?1)", { elsewhere.to_string() }));
    // Number 3 now belongs to this computer's own replica and is not stored here. Whether it may
    // come back is decided by the kind of journal.
    EXPECT_EQ(receive(theirs), kind.takes_back_own ? "1 new, 2 known" : invalid);
}
