#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/Uuid.h"
#include "core/Decimal.h"
#include "core/RuleError.h"
#include "core/dressage/ScoreProfile.h"

namespace dressage {

// A line that is on the sheet but not marked yet has no mark.
struct SheetMark {
    std::string element_id;
    std::optional<Decimal> mark;

    bool operator==(SheetMark const&) const = default;
};

// What one judge gave one performance.
struct ScoreSheet {
    Uuid judge;
    JudgePosition position { JudgePosition::C };
    std::vector<SheetMark> marks;

    bool operator==(ScoreSheet const&) const = default;
};

enum class FillState : std::uint8_t {
    NothingMarked,
    PartlyMarked,
    AllMarked,
};

struct SheetCheck {
    bool complete { false };
    Decimal raw_points;
    std::vector<std::string> unmarked_elements; // In the order of the profile.
    FillState fill_state { FillState::NothingMarked };

    bool operator==(SheetCheck const&) const = default;
};

// A mark must lie between 0 and the line's maximum and be a whole multiple of its step. No mark is fine.
RuleResult<> validate_mark_step(ScoreElement const&, std::optional<Decimal> mark);

// A sheet must list every line of its profile exactly once and nothing else, and every mark must be allowed.
RuleResult<SheetCheck> check_score_sheet_marks(std::span<ScoreElement const>, std::span<SheetMark const>);

struct SheetCheckResponse : SheetCheck {
    Decimal max_score;
    std::string core_version { ::core_version };
};

// Checks the profile of a class, then one judge's sheet.
RuleResult<SheetCheckResponse> check_sheet_request(ScoreProfile const&, std::span<SheetMark const>);

}
