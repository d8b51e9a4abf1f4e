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
#include "core/dressage/JudgePanel.h"
#include "core/dressage/OfficialRecord.h"
#include "core/dressage/ScoreProfile.h"
#include "core/dressage/ScoreSheet.h"

namespace dressage {

// The whole judging of one performance.
struct ComputeRequest {
    ScoreProfile profile;
    std::vector<JudgeAssignment> assignments;
    std::vector<ScoreSheet> sheets;
    OfficialRecord official_record;
};

enum class Status : std::uint8_t {
    Finished,
    Eliminated,
    Withdrawn,
};

constexpr std::array<std::string_view, 3> spellings(Status)
{
    return { "finished", "eliminated", "withdrawn" };
}

struct JudgeResponse {
    Uuid judge;
    JudgePosition position { JudgePosition::C };
    Decimal raw_points;
    std::optional<Decimal> percentage_before_penalties;
    std::optional<Decimal> percentage;

    bool operator==(JudgeResponse const&) const = default;
};

// Only a finished performance has a mean score, percentages and a penalty.
struct ComputeResponse {
    std::string profile_id;
    std::uint32_t profile_version { 0 };
    Status status { Status::Finished };
    std::optional<Elimination> reason;
    std::optional<Decimal> mean_score_before_penalties;
    Decimal max_mean_score;
    std::optional<Decimal> final_percentage;
    std::optional<Decimal> median_percentage;
    std::optional<Decimal> total_penalty;
    std::vector<JudgeResponse> judges; // By position; only judges whose sheet is complete.
    std::string core_version { ::core_version };

    bool operator==(ComputeResponse const&) const = default;
};

// The result of one performance whose paper protocol is confirmed. A finished performance needs the complete sheets of
// the whole panel; of any other the sheets are still checked, but may have gaps or be missing.
RuleResult<ComputeResponse> compute_totals(ComputeRequest const&);

}
