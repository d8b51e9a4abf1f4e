/*
 * Leads a request through parsing the seed, drawing the order and numbering the starts, or checks
 * an order that is given. The first step that fails ends the request with its error, so a bad seed
 * is reported before the entries are looked at.
 */
#include "core/draw/Draw.h"

#include <algorithm>
#include <limits>

#include "base/Hex.h"
#include "core/draw/DrawGaps.h"
#include "core/draw/DrawRng.h"
#include "core/draw/DrawSearch.h"

RuleResult<DrawResult> run_start_order_draw_request(DrawRequest const& request)
{
    auto seed = TRY(parse_draw_seed(request.seed));
    auto drawn = TRY(draw_start_order(request.entries, seed, { request.min_rider_gap, request.min_horse_gap }));

    DrawResult result { .seed = to_hex(seed), .uniform = drawn.is_uniform };
    for (auto const& entry : drawn.entries) {
        // Numbers stop at 65535 instead of wrapping to 0.
        auto place = std::min<std::size_t>(result.order.size() + 1, std::numeric_limits<std::uint16_t>::max());
        result.order.push_back({ entry.performance_id, static_cast<std::uint16_t>(place) });
    }
    return result;
}

RuleResult<bool> check_draw_request(DrawCheckRequest const& request)
{
    DrawGaps gaps { request.min_rider_gap, request.min_horse_gap };
    // Has to come first, because the order check passes over entries without a horse.
    TRY(check_draw_horses(request.entries, gaps));
    return order_keeps_gaps(request.entries, gaps);
}
