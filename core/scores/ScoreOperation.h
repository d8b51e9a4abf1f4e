#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/Uuid.h"
#include "core/operations/OperationLog.h"

// One judge's mark for one row of one performance.
struct MarkKey {
    Uuid performance_id;
    Uuid judging_revision_id;
    Uuid judge_id;
    std::string element_id;

    auto operator<=>(MarkKey const&) const = default;
};

// One change of one mark.
struct ScoreOperation {
    Uuid competition_id;
    Uuid replica_id;
    std::uint64_t counter { 0 };
    VersionVector clock;
    Uuid performance_id;
    Uuid judging_revision_id;
    Uuid judge_id;
    std::string element_id;
    std::optional<std::int64_t> points_milli; // none clears the mark
    Uuid actor_id;
    std::int64_t wall_time_ms { 0 };

    bool operator==(ScoreOperation const&) const = default;
};

MarkKey key_of(ScoreOperation const&);

using ScoreReplica = OperationLog<ScoreOperation>;

// The operations belong to the replica.
struct MarkEntry {
    std::vector<ScoreOperation const*> variants; // by replica and counter, at least one
    ScoreOperation const* latest { nullptr }; // the last variant
    bool conflicted { false }; // the variants carry different marks
};

// None for a mark that was never set.
std::optional<MarkEntry> find_score_replica_entry(ScoreReplica const&, MarkKey const&);
