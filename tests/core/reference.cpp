/*
 * Runs the draw, the dressage totals, and jumping scoring with ranking on whole examples, and
 * compares the results with recorded answers. Inputs are kept as compact text, which split and
 * ridden_phase turn into requests. Ids are made from positions or letters, so that a result can be
 * traced back to the row it came from. In the jumping test the output of the scorer becomes the
 * input of the ranking, so its answers depend on both.
 */
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "core/draw/Draw.h"
#include "core/dressage/Totals.h"
#include "core/jumping/Scoring.h"
#include "core/ranking/Ranking.h"

// Start orders and results as a second program works them out, which was written from the same rules without sight of
// this one. Where an answer here changes, two computers of one competition would disagree.

namespace {

// Two separators in a row give an empty part, while one at the end adds nothing, and empty text
// gives no parts at all.
std::vector<std::string> split(std::string const& text, char separator)
{
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);)
        parts.push_back(part);
    return parts;
}

// "62.440 1 0 2 fall": time, knock-downs, water faults, disobediences.
jumping::RiddenPhase ridden_phase(std::string const& text)
{
    std::istringstream stream(text);
    jumping::RiddenPhase phase;
    std::string elapsed, fall;
    // When the last word is absent its extraction fails and leaves the string empty, so the round
    // counts as one without a fall.
    stream >> elapsed >> phase.knockdowns >> phase.water_faults >> phase.disobediences >> fall;
    phase.elapsed = Decimal::parse(elapsed);
    phase.fallen = fall == "fall";
    return phase;
}

}

TEST(Reference, StartOrders)
{
    struct Case {
        std::string seed;
        std::string starts; // the rider and the horse of performances 1, 2, 3, …
        // The number of other starts that must lie between two of the same rider. In the second
        // case it is 2, and performances 6 and 12, both d6, come second and fifth.
        std::uint64_t min_rider_gap;
        std::uint64_t min_horse_gap;
        // True where a plain shuffle met the gaps, false where the order had to be mended or
        // searched for.
        bool uniform;
        std::string order;
    };
    // The three cases reach the three ways of finding an order. A change to the random stream, to
    // the mending or to the search would therefore show in at least one of them.
    for (auto const& [seed, starts, min_rider_gap, min_horse_gap, uniform, order] : {
             // The 78th shuffle.
             Case { "7888cb200a4f54d5821be288b6fe3f3325490c725312a6cde66f018227af415f",
                 "e2 f6 f3 b3 e9 g2 d4 d4 c4 e8 c6 f7 d2 c1 a5 c3 f4 c1 c3 g8 a4 f2 h7", 1, 1, true,
                 "13 19 23 6 16 5 15 7 2 21 1 18 22 8 11 3 9 12 20 14 17 4 10" },
             // The 15th shuffle that was mended by swaps.
             Case { "73d2fd5bec2cfc18871340d011fbec290ab834749717e79b149e6f6a0987ec0f",
                 "b7 b1 b5 c6 d4 d6 d1 b4 c7 a9 c2 d6 a5", 2, 2, false,
                 "8 6 13 11 12 3 9 5 2 4 10 1 7" },
             // The search through all orders.
             Case { "51c9ffcfef48d244265189d23eb5632f8c40bbc92283189b895c512084bf88f2",
                 "a1 c5 a4 c3 a2 a2 d4 a1 c2 d5 a6 b7 b5 b5 a9 d1 c8 d2 b8 c3 b1 b3 c1", 2, 2, false,
                 "3 22 9 8 13 20 6 21 17 11 12 23 10 5 19 16 15 14 7 4 1 18 2" },
         }) {
        DrawRequest request { seed, {}, min_rider_gap, min_horse_gap };
        for (auto const& start : split(starts, ' ')) {
            // Performances are numbered from 1 by their place in the text, so the number has to be
            // taken before the entry is added. In the first case 13 stands for d2, which starts
            // first.
            std::uint64_t number = request.entries.size() + 1;
            // The order here is horse, performance, rider, whereas the text puts the rider first:
            // for e2 the horse is start[1] and the rider start[0].
            request.entries.push_back({ Uuid { 0, static_cast<std::uint64_t>(start[1]) }, Uuid { 0, number }, Uuid { 0, static_cast<std::uint64_t>(start[0]) } });
        }
        auto result = run_start_order_draw_request(request).value();
        std::vector<std::uint64_t> drawn;
        for (auto const& item : result.order)
            drawn.push_back(item.performance_id.low);
        EXPECT_EQ(fmt::format("{}", fmt::join(drawn, " ")), order);
        EXPECT_EQ(result.uniform, uniform);
    }
}

TEST(Reference, DressageResults)
{
    struct Case {
        std::string_view profile_id;
        std::uint32_t scheme_errors;
        std::uint32_t technical_errors;
        std::vector<std::string> sheets;
        std::string_view result; // final percentage (median), mean score, penalty; total and percentages of each judge
    };
    // In the first case H gives 27.3 points of 40, or 68.250 percent, and 67.750 after the penalty
    // of 0.500. The final percentage is the mean after penalties, (70.000 + 67.750 + 64.500) / 3 =
    // 67.417, and the median is the middle one. The mean score is taken before penalties and, for
    // this profile, per mark: 81.5 / 3 / 4 = 6.792. The other two profiles give it in points, as
    // 116.833 of 170.000.
    for (auto const& [profile_id, scheme_errors, technical_errors, sheets, result] : {
             Case { "rider_kids_walk", 1, 0,
                 { "H 6.2 7.3 6.6 7.2", "B 7.3 7.6 6.1 5", "C 7.9 6.3 6.2 7.8" },
                 "67.417 (67.750), 6.792 of 10.000, less 0.500; C 28.200 70.500 70.000; H 27.300 68.250 67.750; B 26.000 65.000 64.500" },
             Case { "rider_kids_obstacle", 0, 0,
                 { "H 6.8 5.7 6.9 7.6 7.3 5.9 7.1 8.2 6.2 6.1 6.6 13 15.5 12.8",
                     "C 5.4 8.5 6.9 8 7.4 8.4 6.6 6 6.7 5.4 7.1 16.6 16.6 11",
                     "B 8.5 5.4 5 7.5 6.4 8.1 8.1 5.7 5.5 7.9 5.8 13.8 11.8 14.7" },
                 "68.725 (68.059), 116.833 of 170.000, less 0.000; C 120.600 70.941 70.941; H 115.700 68.059 68.059; B 114.200 67.176 67.176" },
             Case { "pony_2_2_2016", 2, 3,
                 { "M 6.5 7.5 5 7 5 8 5.5 8.5 6 7.5 6 7 5 8 8 6.5 5 6.5 8.5 7",
                     "E 7 7.5 6.5 5.5 5 7.5 5.5 6.5 7 5.5 8.5 5 6.5 5.5 6.5 8 6 7 6.5 6",
                     "C 8.5 8 5 6.5 5 7.5 8.5 8 6.5 6.5 8.5 7.5 7.5 8.5 8.5 5 6 7.5 6 7" },
                 "64.681 (64.826), 155.667 of 230.000, less 3.000; C 162.500 70.652 67.652; E 148.500 64.565 61.565; M 156.000 67.826 64.826" },
         }) {
        // The profile is dereferenced at once, so each id in the table must exist in version 1.
        dressage::ComputeRequest request { .profile = *dressage::find_score_profile(profile_id, 1), .official_record = { .paper_confirmed = true } };
        request.official_record.scheme_errors = scheme_errors;
        request.official_record.technical_errors = technical_errors;
        for (auto const& text : sheets) {
            auto marks = split(text, ' ');
            auto position = find_by_name<JudgePosition>(marks.front()).value();
            // Taken before the sheet is added, so that the assignment and the sheet of one judge
            // carry the same id.
            Uuid judge { 0, request.sheets.size() };
            request.assignments.push_back({ judge, position });
            request.sheets.push_back({ judge, position, {} });
            // The first word is the position, so there is one word more than marks. A wrong count
            // has to stop the test here, before the loop indexes the profile's elements.
            ASSERT_EQ(marks.size() - 1, request.profile.elements.size());
            // Starts after the position, which is why mark i belongs to element i - 1.
            for (std::size_t i = 1; i < marks.size(); ++i)
                request.sheets.back().marks.push_back({ std::string(request.profile.elements[i - 1].id), Decimal::parse(marks[i]) });
        }
        auto computed = dressage::compute_totals(request).value();
        auto text = fmt::format("{} ({}), {} of {}, less {}", computed.final_percentage->to_string(), computed.median_percentage->to_string(),
            computed.mean_score_before_penalties->to_string(), computed.max_mean_score.to_string(), computed.total_penalty->to_string());
        // Judges come back in an order of their own, not that of the sheets: H, B, C entered gives
        // C, H, B.
        for (auto const& judge : computed.judges)
            text += fmt::format("; {} {} {} {}", name_of(judge.position), judge.raw_points.to_string(), judge.percentage_before_penalties->to_string(), judge.percentage->to_string());
        EXPECT_EQ(text, result);
    }
}

TEST(Reference, JumpingClasses)
{
    struct Round {
        std::string phases;
        std::string_view result; // place (= when shared), faults and time
    };
    struct Class {
        jumping::Route route;
        jumping::Timing timing;
        std::vector<Decimal> time_allowed;
        std::vector<Round> rounds;
    };
    // In the first round 63.720 against 62.000 starts two seconds and 34.980 against 34.000 one,
    // so the faults are 0.500 + 0.250 = 0.750. Two rounds with 13.250 are parted by the second
    // phase, 33.340 before 33.840, even at places 9 and 10. The class without time has no ranking
    // time, so 67.400 and 66.900 share seventh with 4.000 each. Its round of 140.100 is out, being
    // over twice 70.000.
    for (auto const& [route, timing, time_allowed, rounds] : {
             Class { jumping::Route::SpecialTwoPhase, jumping::Timing::Electronic, { { 62'000 }, { 34'000 } },
                 {
                     { "63.720 0 0 0/34.980 0 0 0", "1: 0.750 in 34.980" },
                     { "64.300 0 0 0/35.220 2 0 0", "6: 9.250 in 35.220" },
                     { "59.560 1 0 0/31.750 0 0 0", "3=: 4.000 in 31.750" },
                     { "62.870 0 0 1/31.900 0 0 0", "2: 3.250 in 31.900" },
                     { "62.780 0 0 2/34.870 0 0 0", "7: 9.500 in 34.870" },
                     { "59.560 1 0 0/31.750 0 0 0", "3=: 4.000 in 31.750" },
                     { "62.440 1 0 0/33.840 0 0 2", "10: 13.250 in 33.840" },
                     { "64.180 0 1 0/32.820 1 0 0", "5: 8.750 in 32.820" },
                     { "61.220 0 0 2/33.110 1 0 2", "out" },
                     { "62.440 1 0 0/33.340 0 0 2", "9: 13.250 in 33.340" },
                     { "63.350 0 0 0/34.990 0 0 2", "8: 9.750 in 34.990" },
                     { "64.890 2 0 1/34.830 0 0 2", "out" },
                 } },
             Class { jumping::Route::WithoutTime, jumping::Timing::Hand, { { 70'000 } },
                 {
                     { "70.600 0 0 1", "6: 3.250" },
                     { "71.800 1 0 1", "9: 7.500" },
                     { "68.300 0 0 0", "1=: 0.000" },
                     { "140.100 0 0 0", "out" },
                     { "65.800 1 0 0 fall", "out" },
                     { "68.300 0 0 0", "1=: 0.000" },
                     { "67.400 1 0 0", "7=: 4.000" },
                     { "71.500 0 0 0", "4: 0.500" },
                     { "70.900 0 0 0", "3: 0.250" },
                     { "66.900 1 0 0", "7=: 4.000" },
                     { "72.500 0 0 0", "5: 0.750" },
                     { "68.300 2 0 0", "10: 8.000" },
                 } },
         }) {
        RankingRequest ranking { .discipline = RankingRequest::Discipline::Jumping };
        for (auto const& round : rounds) {
            jumping::PreparedProtocol protocol { .route = route, .timing = timing, .time_allowed = time_allowed };
            for (auto const& phase : split(round.phases, '/'))
                protocol.phases.push_back(ridden_phase(phase));
            auto scored = jumping::score_jumping_protocol(protocol).value();
            // The ranking needs only to know whether a round is placed, so whatever did not finish
            // is passed on as eliminated.
            auto status = scored.status == jumping::Status::Finished ? ResultStatus::Finished : ResultStatus::Eliminated;
            // The id is the index of the round, read before the entry is added. The ranking time
            // serves as the tie-break, and missing faults become zero, which cannot earn a place
            // because of the status.
            ranking.entries.push_back({ scored.ranking_time, Uuid { 0, ranking.entries.size() }, scored.total_faults.value_or(Decimal {}), status });
        }
        for (auto const& [entry_id, place, shared] : rank_entries(ranking).places) {
            // Places come in ranked order, so the id is what leads back to the entry and, below,
            // to the round with its expected text.
            auto const& [time, id, faults, status] = ranking.entries[entry_id.low];
            auto text = place ? fmt::format("{}{}: {}{}", *place, shared ? "=" : "", faults.to_string(), time ? " in " + time->to_string() : "") : "out";
            EXPECT_EQ(text, rounds[entry_id.low].result) << rounds[entry_id.low].phases;
        }
    }
}
