#include "core/draw/DrawSearch.h"

#include <algorithm>

namespace {

constexpr std::uint32_t shuffle_attempts = 200;
constexpr std::uint32_t repair_attempts = 50;
constexpr std::size_t largest_exhaustive_search = 64;
constexpr std::size_t exhaustive_search_budget = 50'000;

// The starts of one rider or horse need (starts - 1) * (gap + 1) + 1 places. Names the smallest identifier that needs
// more than there are.
RuleResult<> check_places_suffice(RuleError::Subject subject, std::vector<Uuid> ids, std::uint64_t min_gap)
{
    std::ranges::sort(ids);
    std::uint64_t total = ids.size();
    for (auto first = ids.begin(); first != ids.end();) {
        auto last = std::upper_bound(first, ids.end(), *first);
        std::uint64_t starts = last - first;
        // Divided instead of multiplied, which no gap can overflow.
        if (starts >= 2 && min_gap >= (total - 1) / (starts - 1))
            return fail(RuleError::interval_impossible(subject, *first, starts, min_gap, total));
        first = last;
    }
    return {};
}

RuleResult<> check_places_suffice(std::vector<DrawEntry> const& entries, DrawGaps gaps)
{
    std::vector<Uuid> riders;
    std::vector<Uuid> horses;
    for (auto const& entry : entries) {
        riders.push_back(entry.athlete_id);
        if (gaps.horse > 0)
            horses.push_back(*entry.horse_id);
    }
    TRY(check_places_suffice(RuleError::Subject::Rider, std::move(riders), gaps.rider));
    return check_places_suffice(RuleError::Subject::Horse, std::move(horses), gaps.horse);
}

// Swaps the start at this index with the next one, in a circle, that leaves both clear of all others.
bool swap_clear(std::vector<DrawEntry>& order, std::size_t index, DrawGaps gaps)
{
    for (std::size_t step = 1; step < order.size(); ++step) {
        auto other = (index + step) % order.size();
        std::swap(order[index], order[other]);
        if (!conflicts_with_any(order, index, gaps) && !conflicts_with_any(order, other, gaps))
            return true;
        std::swap(order[index], order[other]);
    }
    return false;
}

// One pass is enough: a swap leaves both its starts clear and moves no other, so it never spoils a place before it.
bool repair(std::vector<DrawEntry>& order, DrawGaps gaps)
{
    for (std::size_t i = 0; i < order.size(); ++i) {
        if (conflicts_with_earlier(order, i, gaps) && !swap_clear(order, i, gaps))
            return false;
    }
    return true;
}

// Completes the order from the candidates, always trying them from the first. The budget counts every look at a
// candidate, also at one that has its place already.
bool search_start_order(std::vector<DrawEntry> const& candidates, DrawGaps gaps, std::vector<DrawEntry>& order, std::vector<bool>& is_used, std::size_t& budget)
{
    if (order.size() == candidates.size())
        return true;
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        if (budget == 0)
            return false;
        --budget;
        if (is_used[i])
            continue;
        order.push_back(candidates[i]);
        is_used[i] = true;
        if (!conflicts_with_earlier(order, order.size() - 1, gaps) && search_start_order(candidates, gaps, order, is_used, budget))
            return true;
        is_used[i] = false;
        order.pop_back();
    }
    return false;
}

}

RuleResult<DrawnOrder> draw_start_order(std::vector<DrawEntry> entries, DrawSeed const& seed, DrawGaps gaps)
{
    TRY(check_draw_horses(entries, gaps));
    TRY(check_places_suffice(entries, gaps));

    std::ranges::stable_sort(entries, {}, &DrawEntry::performance_id);
    DrawRng rng(seed);

    for (std::uint32_t attempt = 0; attempt < shuffle_attempts; ++attempt) {
        auto order = entries;
        rng.shuffle(order);
        if (order_keeps_gaps(order, gaps))
            return DrawnOrder { std::move(order), true };
    }

    for (std::uint32_t attempt = 0; attempt < repair_attempts; ++attempt) {
        auto order = entries;
        rng.shuffle(order);
        if (repair(order, gaps))
            return DrawnOrder { std::move(order), false };
    }

    auto attempts = shuffle_attempts + repair_attempts;
    if (gaps.horse > 0 && entries.size() <= largest_exhaustive_search) {
        rng.shuffle(entries);
        std::vector<DrawEntry> order;
        std::vector<bool> is_used(entries.size());
        auto budget = exhaustive_search_budget;
        if (search_start_order(entries, gaps, order, is_used, budget))
            return DrawnOrder { std::move(order), false };
        ++attempts;
    }
    return fail(RuleError::draw_search_exhausted(attempts));
}
