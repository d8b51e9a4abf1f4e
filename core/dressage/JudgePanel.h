#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "base/Uuid.h"
#include "core/RuleError.h"
#include "core/dressage/ScoreProfile.h"

namespace dressage {

struct JudgeAssignment {
    Uuid judge;
    JudgePosition position { JudgePosition::C };

    bool operator==(JudgeAssignment const&) const = default;
};

// The panels that may judge a class.
enum class Panel : std::uint8_t {
    HCB,
    ECM,
};

constexpr std::array<std::string_view, 2> spellings(Panel)
{
    return { "HCB", "ECM" };
}

// Three different judges, in any order, at the positions of one of the panels.
RuleResult<Panel> check_judge_panel(std::span<JudgeAssignment const>);

struct PanelResponse {
    std::string profile_id;
    std::uint32_t profile_version { 0 };
    Panel panel { Panel::HCB };
    std::string core_version { ::core_version };
};

// Checks the profile of a class, then its panel.
RuleResult<PanelResponse> check_panel_request(ScoreProfile const&, std::span<JudgeAssignment const>);

}
