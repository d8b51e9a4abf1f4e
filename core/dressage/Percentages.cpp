/*
 * Computes mean scores, penalties and percentages in 128-bit integers, keeping a value as a
 * fraction until nearest divides it. The percentages start from sheets that are sorted and
 * checked, then each judge gets a numerator over one shared maximum, from which the final and the
 * median are built. The checks must stay ahead of this, because the maximum is a divisor.
 */
#include "core/dressage/Percentages.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <tuple>

namespace dressage {

using Wide = __int128;

// Adds half a divisor with the sign of the dividend, then truncates: 5 / 2 becomes (10 + 2) / 4 =
// 3, and -5 / 2 becomes -3. The divisor must be positive. A result beyond 64 bits stays at the
// limit.
static Decimal nearest(Wide dividend, Wide divisor)
{
    auto half = dividend < 0 ? -divisor : divisor;
    auto quotient = (2 * dividend + half) / (2 * divisor);
    using Limits = std::numeric_limits<std::int64_t>;
    return { static_cast<std::int64_t>(std::clamp<Wide>(quotient, Limits::min(), Limits::max())) };
}

// At a score scale of 1 the mean runs over the elements too, so there must be at least one.
static std::int64_t mean_score_divisor(ScoreProfile const& profile)
{
    return profile.score_scale == 1 ? std::ssize(profile.elements) : 1;
}

Decimal max_mean_score(ScoreProfile const& profile)
{
    return { profile.max_score.thousandths / mean_score_divisor(profile) };
}

// Needs at least one total, or the divisor is 0.
Decimal mean_score(ScoreProfile const& profile, std::span<PanelTotal const> totals)
{
    Wide sum = 0;
    for (auto const& total : totals)
        sum += total.raw_points.thousandths;
    return nearest(sum, Wide { std::ssize(totals) } * mean_score_divisor(profile));
}

// In percentage points: 0.5 for the first error of course, 1 for each further one, 0.5 for each technical error.
static Decimal total_penalty(std::uint32_t scheme_errors, std::uint32_t technical_errors)
{
    // Three errors give 3000 - 500 = 2500, which is 0.5 + 1 + 1.
    std::int64_t for_scheme = scheme_errors == 0 ? 0 : 1000 * std::int64_t { scheme_errors } - 500;
    return { for_scheme + 500 * std::int64_t { technical_errors } };
}

RuleResult<PanelPercentages> compute_judge_percentages(PercentageInput input)
{
    auto& totals = input.totals;
    if (totals.empty())
        return fail(RuleError::no_judge_sheets());

    // Puts equal positions side by side, as adjacent_find needs, and settles which sheet is
    // reported first.
    std::ranges::stable_sort(totals, {}, [](PanelTotal const& total) { return std::tuple(total.position, total.judge); });
    auto duplicate = std::ranges::adjacent_find(totals, {}, &PanelTotal::position);
    if (duplicate != totals.end())
        return fail(RuleError::duplicate_judge_position(duplicate->position));
    for (auto const& total : totals) {
        if (total.raw_points > input.max_score)
            return fail(RuleError::score_exceeds_maximum(total.raw_points, input.max_score, total.position));
    }
    if (input.max_score <= Decimal { 0 })
        return fail(RuleError::invalid_max_score(input.max_score));

    PanelPercentages result { .total_penalty = total_penalty(input.scheme_errors, input.technical_errors) };
    Wide const maximum = input.max_score.thousandths;
    std::vector<Wide> numerators; // Each judge's exact percentage after penalties is numerator / maximum.
    for (auto const& total : totals) {
        // For 170 of 250 points this is 170000 * 100000, and divided by 250000 it gives 68000, or
        // 68 %. A penalty of 500 then takes off 250000 * 500, leaving 67500.
        auto before_penalties = Wide { total.raw_points.thousandths } * 100'000;
        auto numerator = std::max<Wide>(before_penalties - maximum * result.total_penalty.thousandths, 0);
        numerators.push_back(numerator);
        result.judges.push_back({ total.judge, total.position, nearest(before_penalties, maximum), nearest(numerator, maximum) });
    }

    auto count = numerators.size();
    result.final_percentage = nearest(std::accumulate(numerators.begin(), numerators.end(), Wide { 0 }), maximum * count);
    std::ranges::sort(numerators);
    // With three judges both indexes are 1 and the middle counts twice; with four they are 1 and
    // 2. Either way the sum is halved by the doubled maximum.
    result.median_percentage = nearest(numerators[(count - 1) / 2] + numerators[count / 2], 2 * maximum);
    return result;
}

}
