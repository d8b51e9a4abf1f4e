#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Uuid.h"
#include "core/Decimal.h"
#include "core/RuleError.h"

// The places of one class.

enum class ResultStatus : std::uint8_t {
    Finished,
    Eliminated,
    Withdrawn,
};

constexpr std::array<std::string_view, 3> spellings(ResultStatus)
{
    return { "finished", "eliminated", "withdrawn" };
}

struct RankingEntry {
    std::optional<Decimal> tie_break;
    Uuid entry_id;
    Decimal score;
    ResultStatus status { ResultStatus::Finished }; // only finished entries get a place
};

struct RankingRequest {
    enum class Discipline {
        Dressage, // the higher score wins, and the higher tie-break value
        Jumping, // the lower ones win
    };

    std::vector<RankingEntry> entries;
    // The last place at which the tie-break value separates equal scores: by default 3 in dressage, and every place in
    // jumping.
    std::optional<std::uint16_t> tie_break_places;
    Discipline discipline { Discipline::Dressage };
};

struct RankedEntry {
    Uuid entry_id;
    std::optional<std::uint16_t> place;
    bool shared { false };

    bool operator==(RankedEntry const&) const = default;
};

struct RankingResponse {
    std::vector<RankedEntry> places; // the entries without a place come last
    std::string core_version { ::core_version };
};

// A shared place uses up as many places as it has entries: 1, 2, 2, 4.
RankingResponse rank_entries(RankingRequest const&);
