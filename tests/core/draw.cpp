/*
 * Checks the start-order draw, its random numbers and the computing of start times. entries_of
 * builds entries whose identifiers are plain numbers and order_of turns a result back into such
 * numbers, so that expected orders can be written as short lists. run_start_order_draw_request
 * gives either an order or the first rule that is broken, while check_draw_request judges an order
 * that is already fixed. A gap counts the starts in between: riders 1, 2, 1 keep a gap of 1 but
 * not of 2.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "core/draw/Draw.h"
#include "core/draw/DrawRng.h"
#include "core/draw/StartTimes.h"

using testing::AnyOf;
using testing::ElementsAre;

namespace {

std::string const seed = "0109111921293139414951596169717981899199a1a9b1b9c1c9d1d9e1e9f1f9";

// Performances 1, 2, 3, … with these riders; the horses change after every third.
std::vector<DrawEntry> entries_of(std::vector<std::uint64_t> const& riders)
{
    std::vector<DrawEntry> entries;
    for (auto rider : riders) {
        // Taken before the entry is added, so it counts from 0: the fourth entry has number 3 and
        // becomes performance 4 on horse 1.
        std::uint64_t number = entries.size();
        entries.push_back({ Uuid { 0, number / 3 }, Uuid { 0, number + 1 }, Uuid { 0, rider } });
    }
    return entries;
}

std::vector<std::uint64_t> order_of(DrawResult const& result)
{
    std::vector<std::uint64_t> order;
    for (auto const& item : result.order) {
        // Start numbers must run from 1 without holes, in the order of the list.
        EXPECT_EQ(item.start_number, order.size() + 1);
        order.push_back(item.performance_id.low);
    }
    return order;
}

}

TEST(DrawRng, GivesThePublishedSequence)
{
    DrawRng rng(*parse_draw_seed(std::string(64, '0')));
    EXPECT_EQ(rng.next_u64(), 0x99ec5f36cb75f2b4);
    // A second value in a row also pins how the state moves on after the first.
    EXPECT_EQ(rng.next_u64(), 0xbf6e1f784956452a);
}

// The expected orders are fixed literals. A change in how the draw uses its random numbers alters
// them, and with them the result of a seed that was already used.
TEST(Draw, GivesTheSameOrderForASeedOnEveryComputer)
{
    struct Case {
        std::uint64_t min_rider_gap;
        std::uint64_t min_horse_gap;
        bool uniform;
        std::vector<std::uint64_t> order;
    };
    // Six riders start twice each and four horses three times each. In the last case performances
    // 6 and 5 share a rider and stand at places 1 and 6, which leaves exactly the four starts
    // asked for.
    auto entries = entries_of({ 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5 });
    for (auto const& [min_rider_gap, min_horse_gap, uniform, order] : {
             Case { 0, 0, true, { 6, 8, 4, 10, 12, 11, 3, 2, 1, 5, 9, 7 } },
             Case { 1, 1, true, { 3, 8, 6, 1, 7, 12, 2, 11, 5, 9, 4, 10 } },
             Case { 1, 3, false, { 9, 4, 11, 1, 8, 5, 10, 2, 7, 6, 12, 3 } }, // by swaps
             Case { 4, 2, false, { 6, 11, 8, 3, 10, 5, 2, 7, 12, 4, 9, 1 } }, // by the search through all orders
         }) {
        DrawRequest request { seed, entries, min_rider_gap, min_horse_gap };
        auto result = run_start_order_draw_request(request);
        ASSERT_TRUE(result);
        EXPECT_EQ(order_of(*result), order);
        EXPECT_EQ(result->uniform, uniform);

        // Neither the order in which entries arrive nor the case of the seed's letters may
        // influence the draw.
        std::ranges::reverse(request.entries);
        std::ranges::transform(request.seed, request.seed.begin(), [](char digit) { return digit >= 'a' ? digit - 'a' + 'A' : digit; });
        auto again = run_start_order_draw_request(request);
        ASSERT_TRUE(again);
        EXPECT_EQ(again->order, result->order);
        // The seed is given back in small letters although it went in with capitals.
        EXPECT_EQ(again->seed, seed);
    }
}

TEST(Draw, ReportsTheFirstViolation)
{
    constexpr auto endless = std::numeric_limits<std::uint64_t>::max();
    auto impossible = RuleError::interval_impossible;
    auto without_horse = entries_of({ 1, 1, 2, 2 });
    // An empty horse_id means no horse, whereas Uuid { 0, 0 }, the horse of the first three
    // entries, is a real one.
    without_horse[1].horse_id = without_horse[3].horse_id = {};

    struct Case {
        DrawRequest request;
        RuleError error;
    };
    // Most requests break several rules, which fixes their order: seed, missing horse, riders,
    // horses, search. With n starts and a gap g, (n - 1) * (g + 1) + 1 places are needed: three
    // starts at gap 2 need 7, and there are 5. For the endless gap, g + 1 would wrap to 0 and seem
    // to fit. Riders 1, 1, 2, 2 at gap 2 pass this count with 4 places each, but both would need
    // places 1 and 4, so only the search finds out.
    for (auto const& [request, error] : {
             Case { { seed + "0", without_horse, 9, 9 }, RuleError::invalid_seed(seed + "0") },
             Case { { "g" + seed.substr(1), {} }, RuleError::invalid_seed("g" + seed.substr(1)) },
             Case { { seed, without_horse, 9, 1 }, RuleError::field("entries.1.horse", "draw_horse_required", "Для интервала лошади нужен её идентификатор у каждой заявки") },
             Case { { seed, entries_of({ 7, 7, 7, 5, 5 }), 2, 9 }, impossible(RuleError::Subject::Rider, Uuid { 0, 7 }, 3, 2, 5) },
             Case { { seed, entries_of({ 7, 7, 5, 5 }), endless, 0 }, impossible(RuleError::Subject::Rider, Uuid { 0, 5 }, 2, endless, 4) },
             Case { { seed, entries_of({ 1, 2, 3, 4, 5, 6 }), 0, 3 }, impossible(RuleError::Subject::Horse, Uuid { 0, 0 }, 3, 3, 6) },
             Case { { seed, entries_of({ 1, 1, 2, 2 }), 2, 0 }, RuleError::draw_search_exhausted(250) },
             Case { { seed, entries_of({ 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5 }), 4, 3 }, RuleError::draw_search_exhausted(251) },
         }) {
        auto result = run_start_order_draw_request(request);
        ASSERT_FALSE(result);
        EXPECT_EQ(result.error(), error);
    }
}

TEST(Draw, FindsTheLastRoomThereIs)
{
    // Three starts of rider 1 at gap 1 need all five places, so performances 1, 3 and 5 must take
    // the odd ones.
    auto result = run_start_order_draw_request({ seed, entries_of({ 1, 2, 1, 3, 1 }), 1, 0 });
    ASSERT_TRUE(result);
    EXPECT_THAT(order_of(*result), ElementsAre(AnyOf(1, 3, 5), AnyOf(2, 4), AnyOf(1, 3, 5), AnyOf(2, 4), AnyOf(1, 3, 5)));

    auto empty = run_start_order_draw_request({ seed, {}, 1, 1 });
    ASSERT_TRUE(empty);
    EXPECT_TRUE(empty->order.empty());
    EXPECT_TRUE(empty->uniform);
}

TEST(Draw, ChecksAGivenOrder)
{
    struct Case {
        std::vector<std::uint64_t> riders;
        std::uint64_t min_rider_gap;
        std::uint64_t min_horse_gap;
        bool keeps_gaps;
    };
    for (auto const& [riders, min_rider_gap, min_horse_gap, keeps_gaps] : {
             Case { { 1, 1 }, 0, 0, true },
             Case { { 1, 1 }, 1, 0, false },
             Case { { 1, 2, 1 }, 1, 0, true },
             Case { { 1, 2, 1 }, 2, 0, false },
             Case { { 1, 2 }, 5, 1, false }, // one horse
             Case { {}, 1, 1, true },
         }) {
        EXPECT_EQ(check_draw_request({ entries_of(riders), min_rider_gap, min_horse_gap }), keeps_gaps);
    }

    auto entries = entries_of({ 1, 2 });
    entries[0].horse_id = entries[1].horse_id = {};
    // Horses are required only when a horse gap is asked for. Without them the check gives an
    // error, not false.
    EXPECT_EQ(check_draw_request({ entries, 1, 0 }), true);
    EXPECT_EQ(check_draw_request({ entries, 1, 1 }).error().code, "draw_horse_required");
}

TEST(StartTimes, FollowTheBreaks)
{
    // Both breaks after start 1 add up, although they are listed apart: 36000 + 90 + 400 + 200 =
    // 36690. Breaks after number 0, after the last start and after a number that does not exist
    // change nothing, so the end is 36780 + 90.
    auto times = compute_start_times({ 36000, 90, 3, { { 3, 50 }, { 1, 400 }, { 0, 7 }, { 1, 200 }, { 9, 7 } } });
    EXPECT_THAT(times.times, ElementsAre(StartTime { 1, 36000 }, StartTime { 2, 36690 }, StartTime { 3, 36780 }));
    EXPECT_EQ(times.finishes_at, 36870);

    // Without starts there is no end, rather than an end at the starting time.
    EXPECT_EQ(compute_start_times({ 36000, 90, 0, { { 0, 7 } } }).finishes_at, std::nullopt);

    constexpr auto last_second = std::numeric_limits<std::int64_t>::max();
    auto late = compute_start_times({ last_second - 100, 90, 3, {} });
    // The third start would lie 80 seconds past the largest number. It stops there instead of
    // overflowing, and so does the end.
    EXPECT_THAT(late.times, ElementsAre(StartTime { 1, last_second - 100 }, StartTime { 2, last_second - 10 }, StartTime { 3, last_second }));
    EXPECT_EQ(late.finishes_at, last_second);
}
