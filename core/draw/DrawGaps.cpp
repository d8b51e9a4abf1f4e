/*
 * Decides whether starts of one rider or one horse stand too close together. Every check ends in
 * comparing two entries at a distance, and looks only as far around a start as the larger gap
 * reaches.
 */
#include "core/draw/DrawGaps.h"

#include <fmt/format.h>

#include <algorithm>

RuleResult<> check_draw_horses(std::vector<DrawEntry> const& entries, DrawGaps gaps)
{
    // Without a gap for horses, entries may lack one.
    if (gaps.horse == 0)
        return {};
    for (std::size_t i = 0; i < entries.size(); ++i) {
        if (!entries[i].horse_id)
            return fail(RuleError::field(fmt::format("entries.{}.horse", i), "draw_horse_required", "Для интервала лошади нужен её идентификатор у каждой заявки"));
    }
    return {};
}

// At a gap of 2, places 4 and 6 conflict, 4 and 7 do not. Two missing horses would compare equal,
// so a horse must be present to count.
static bool conflict(DrawEntry const& a, DrawEntry const& b, std::size_t distance, DrawGaps gaps)
{
    return (distance <= gaps.rider && a.athlete_id == b.athlete_id)
        || (distance <= gaps.horse && a.horse_id && a.horse_id == b.horse_id);
}

static bool conflicts_within(std::vector<DrawEntry> const& order, std::size_t index, std::size_t first, std::size_t end, DrawGaps gaps)
{
    for (auto other = first; other < end; ++other) {
        auto distance = other < index ? index - other : other - index;
        // Distance 0 is the start itself, which would match even at a gap of 0.
        if (distance != 0 && conflict(order[other], order[index], distance, gaps))
            return true;
    }
    return false;
}

// How far from a start others can stand too close to it.
static std::size_t reach_of(DrawGaps gaps, std::vector<DrawEntry> const& order)
{
    // No distance reaches the size of the order, so the cap loses nothing and keeps index + reach
    // + 1 from overflowing at a huge gap.
    return std::min<std::uint64_t>(std::max(gaps.rider, gaps.horse), order.size());
}

bool conflicts_with_earlier(std::vector<DrawEntry> const& order, std::size_t index, DrawGaps gaps)
{
    return conflicts_within(order, index, index - std::min(index, reach_of(gaps, order)), index, gaps);
}

bool conflicts_with_any(std::vector<DrawEntry> const& order, std::size_t index, DrawGaps gaps)
{
    auto reach = reach_of(gaps, order);
    return conflicts_within(order, index, index - std::min(index, reach), std::min(order.size(), index + reach + 1), gaps);
}

bool order_keeps_gaps(std::vector<DrawEntry> const& order, DrawGaps gaps)
{
    // Looking back is enough, as each pair is met at its later start.
    for (std::size_t i = 0; i < order.size(); ++i) {
        if (conflicts_with_earlier(order, i, gaps))
            return false;
    }
    return true;
}
