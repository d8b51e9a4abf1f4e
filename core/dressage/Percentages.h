#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/Uuid.h"
#include "core/Decimal.h"
#include "core/RuleError.h"
#include "core/dressage/ScoreProfile.h"

// The arithmetic of a dressage result. Every value is exact until one rounding at its end, to the nearest thousandth
// with halves away from zero. Percentages count thousandths of a percentage point: 65.432 % is 65432.
namespace dressage {

// The total of one judge's complete sheet.
struct PanelTotal {
    Uuid judge;
    Decimal raw_points;
    JudgePosition position { JudgePosition::C };
};

// The highest mean score that a performance can reach, cut to whole thousandths.
Decimal max_mean_score(ScoreProfile const&);
Decimal mean_score(ScoreProfile const&, std::span<PanelTotal const>);

struct PercentageInput {
    std::vector<PanelTotal> totals;
    Decimal max_score;
    std::uint32_t scheme_errors { 0 };
    std::uint32_t technical_errors { 0 };
};

struct JudgePercentages {
    Uuid judge;
    JudgePosition position { JudgePosition::C };
    Decimal percentage_before_penalties;
    Decimal percentage;
};

struct PanelPercentages {
    std::vector<JudgePercentages> judges; // By position.
    Decimal final_percentage;
    Decimal median_percentage;
    Decimal total_penalty;
};

// The penalty for errors is taken off every judge's percentage, which never falls below 0. The final and the median
// percentage come from the exact percentages of the judges, not from the rounded ones.
RuleResult<PanelPercentages> compute_judge_percentages(PercentageInput);

}
