/*
 * Names the mark that an operation sets and gathers its current variants from the log. Two
 * variants written apart with equal points, or both clearing the mark, are no conflict.
 */
#include "core/scores/ScoreOperation.h"

#include <algorithm>

MarkKey key_of(ScoreOperation const& operation)
{
    return { operation.performance_id, operation.judging_revision_id, operation.judge_id, operation.element_id };
}

std::optional<MarkEntry> find_score_replica_entry(ScoreReplica const& replica, MarkKey const& key)
{
    auto variants = current_operations(replica, key);
    if (variants.empty())
        return {};
    auto const* latest = variants.back();
    bool conflicted = std::ranges::any_of(variants, [&](auto const* variant) { return variant->points_milli != latest->points_milli; });
    return MarkEntry { std::move(variants), latest, conflicted };
}
