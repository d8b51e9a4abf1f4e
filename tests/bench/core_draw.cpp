/*
 * Times the draw and the ranking on 300 entries without any database or program around them. One
 * draw is loose enough for a shuffle, the other has no solution and makes the search run to its
 * end.
 */
#include <benchmark/benchmark.h>

#include "core/draw/Draw.h"
#include "core/ranking/Ranking.h"

// Riders are shared by division: with two starts each, entries 0 and 1 get rider 0, entries 2 and
// 3 rider 1, which makes 150 riders. Each horse is different.
static DrawRequest draw_of_300(std::uint64_t starts_of_a_rider, std::uint64_t min_rider_gap, std::uint64_t min_horse_gap)
{
    DrawRequest request { .seed = std::string(64, '7'), .min_rider_gap = min_rider_gap, .min_horse_gap = min_horse_gap };
    for (std::uint64_t i = 0; i < 300; ++i)
        request.entries.push_back({ Uuid { 1, i }, Uuid { 2, i }, Uuid { 3, i / starts_of_a_rider } });
    return request;
}

// A few riders with two starts, as in an ordinary program: a shuffle fits.
static void draw_300_starts(benchmark::State& state)
{
    auto request = draw_of_300(1, 2, 1);
    // Joins the first 40 entries into 20 pairs with one rider each.
    for (std::size_t i = 0; i < 40; i += 2)
        request.entries[i].athlete_id = request.entries[i + 1].athlete_id;
    for (auto _ : state) {
        auto result = run_start_order_draw_request(request);
        if (!result || !result->uniform)
            state.SkipWithError("no shuffle fits");
    }
}
BENCHMARK(draw_300_starts)->Unit(benchmark::kMillisecond);

static void search_300_starts_without_an_order(benchmark::State& state)
{
    auto request = draw_of_300(2, state.range(0), 0);
    for (auto _ : state) {
        if (run_start_order_draw_request(request))
            state.SkipWithError("an order was found");
    }
}
BENCHMARK(search_300_starts_without_an_order)->Arg(150)->Arg(200)->Arg(250)->Arg(298)->Unit(benchmark::kMillisecond);

static void rank_a_class_of_300(benchmark::State& state)
{
    RankingRequest request;
    // Both values repeat together every 200 entries, so entry 200 ties with entry 0 on both.
    for (std::int64_t i = 0; i < 300; ++i)
        request.entries.push_back({ Decimal { i * 7 % 40 }, Uuid { 1, static_cast<std::uint64_t>(i) }, Decimal { i * 11 % 50 } });
    for (auto _ : state)
        benchmark::DoNotOptimize(rank_entries(request));
}
BENCHMARK(rank_a_class_of_300)->Unit(benchmark::kMillisecond);
