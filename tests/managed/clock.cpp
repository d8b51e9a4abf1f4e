/*
 * Checks the rules for time and operator codes that access to managed slots rests on. The clock
 * tests pass a state and an anchor through successive observations: elapsed running time carries
 * the time forward, and signed documents can correct it. The other two cover how a typed code is
 * read and how long failed attempts make people wait.
 */
#include <gtest/gtest.h>

#include "managed/OperatorCode.h"
#include "managed/TrustedClock.h"

// Each row is what the computer's clock shows after it has run for so many seconds.
TEST(TrustedClock, NeverGoesBackAndNeverStands)
{
    // Both clocks are in seconds here, and the running one is turned into milliseconds for the
    // call.
    struct Row {
        std::int64_t wall;
        std::uint64_t running;
        std::uint64_t now;
        bool changed;
    };
    Row const rows[] {
        { 1000, 0, 1000, false },
        { 1010, 90, 1090, false }, // the clock is slow
        { 2000, 91, 2000, false }, // set forward
        { 1995, 92, 2001, false }, // five seconds back are no change
        { 1994, 93, 2002, true },
        { 1994, 193, 2102, true }, // it stands
        { 3000, 194, 3000, true }, // right again, but nobody has confirmed it
    };
    // State and anchor pass from row to row, so the order of the rows matters. In the second, 1000
    // plus 90 seconds of running gives 1090, although the wall clock says 1010. In the fifth, 1994
    // is 7 seconds below the 2001 reached before, which sets the flag, and the time still moves on
    // to 2002.
    ClockState state;
    std::optional<ClockAnchor> anchor;
    for (auto const& row : rows) {
        EXPECT_EQ(observe_clock(state, anchor, { row.wall, row.running * 1000 }), row.now) << row.running;
        EXPECT_EQ(state.changed, row.changed) << row.running;
        EXPECT_EQ(state.reached, row.now);
    }

    // The program was started anew, and the clock set back ten minutes meanwhile.
    anchor.reset();
    state.changed = false;
    // Without an anchor the elapsed time is unknown, so the result stays at the 3000 reached
    // before.
    EXPECT_EQ(observe_clock(state, anchor, { 2400, 200'000 }), 3000);
    EXPECT_TRUE(state.changed);

    auto const before = state;
    EXPECT_EQ(observe_clock(state, anchor, { -1, 300'000 }).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(observe_signed_time(state, anchor, { -1, 300'000 }, 9000, Resynchronize::Yes).error(), ErrorCode::managed_access_denied);
    // A time before 1970 is refused before anything is recorded.
    EXPECT_EQ(state, before);
}

TEST(TrustedClock, IsCorrectedByDocumentsThatWereAskedFor)
{
    struct Case {
        char const* name;
        ClockState state;
        std::uint64_t signed_at;
        Resynchronize resynchronize;
        std::uint64_t now;
        bool changed;
    };
    // In the first case the signature at 5000 is 100 seconds from this wall clock, and the time
    // falls back from 10000 to 5100. With 4799 the gap is 301 seconds: the flag is cleared but the
    // time stays.
    constexpr std::int64_t wall = 5100;
    Case const cases[] {
        { "ran ahead", { 10'000, 10'000, true, 4000 }, 5000, Resynchronize::Yes, 5100, false },
        { "is a little ahead", { 5400, 10'000, true, 4000 }, 5000, Resynchronize::Yes, 5400, false },
        { "ran ahead, and was late when it was last confirmed", { 10'000, 4500, false, 4500 }, 5000, Resynchronize::Yes, 5100, false },
        { "still differs from the organiser's", { 10'000, 10'000, true, 4000 }, 4799, Resynchronize::Yes, 10'000, false },
        { "older document", { 10'000, 10'000, true, 5001 }, 5000, Resynchronize::Yes, 10'000, true },
        { "not asked for", { 10'000, 10'000, true, 4000 }, 5000, Resynchronize::No, 10'000, true },
        { "is slow", { 4000, 5100, false, 4000 }, 9000, Resynchronize::No, 9000, false },
    };
    for (auto const& test : cases) {
        auto state = test.state;
        // Anchor and observation have the same running time, so no elapsed seconds blur the
        // results.
        std::optional<ClockAnchor> anchor { { 1000, state.reached } };
        EXPECT_EQ(observe_signed_time(state, anchor, { wall, 1000 }, test.signed_at, test.resynchronize), test.now) << test.name;
        EXPECT_EQ(state.changed, test.changed) << test.name;
        EXPECT_EQ(state.trusted, std::max(test.state.trusted, test.signed_at)) << test.name;
        EXPECT_EQ(anchor->time, test.now) << test.name;
    }
}

TEST(OperatorCode, IsReadAsPeopleTypeIt)
{
    auto const code = OperatorCode::parse("ABCDEFGH23456789");
    ASSERT_TRUE(code);
    for (auto const* typed : { "abcdefgh23456789", " ABCD-EFGH-2345-6789\n", "\u00a0abcd-EFGH-2345-6789" })
        EXPECT_EQ(OperatorCode::parse(typed), code) << typed;
    // Refused are wrong lengths, hyphens outside groups of four, other separators, and the
    // characters O, I, 0 and 1.
    for (auto const* typed : { "", "ABCDEFGH2345678", "ABCDEFGH234567899", "ABC-DEFGH-2345-6789", "ABCD-EFGH-2345.6789", "ABCDEFGH2345678O",
             "IBCDEFGH23456789", "0BCDEFGH23456789", "1BCDEFGH23456789", "ABCD-EFGH-234567", "ЯBCDEFGH234567" })
        EXPECT_FALSE(OperatorCode::parse(typed)) << typed;
}

TEST(CodeAttempts, MakeEverybodyWaitFromTheFifthOn)
{
    CodeAttempts attempts;
    // Four failures are free, the fifth costs a second, and each further one doubles the wait up
    // to 64 at the eleventh.
    for (std::uint64_t wait : { 0, 0, 0, 0, 1, 2, 4, 8, 16, 32, 64, 64, 64 }) {
        attempts.count_failure(1000);
        EXPECT_EQ(attempts.next_at, wait ? 1000 + wait : 0) << attempts.failures;
    }
    EXPECT_TRUE(attempts.are_locked(1063));
    EXPECT_FALSE(attempts.are_locked(1064));
    // From 900 to 1064 is 164 seconds, longer than any wait can be.
    EXPECT_FALSE(attempts.are_locked(900)); // the clock ran ahead
    attempts.failures = UINT32_MAX;
    attempts.count_failure(UINT64_MAX - 1);
    // Both numbers stop at their maximum; wrapping round would lift the lock.
    EXPECT_EQ(attempts, (CodeAttempts { UINT32_MAX, UINT64_MAX }));
}
