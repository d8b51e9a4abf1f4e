/*
 * Recognises a permitted panel by its set of positions, whatever order the judges come in, and
 * answers with it beside the profile's identity.
 */
#include "core/dressage/JudgePanel.h"

#include <set>

#include "core/dressage/Violation.h"

namespace dressage {

RuleResult<Panel> check_judge_panel(std::span<JudgeAssignment const> assignments)
{
    std::set<Uuid> judges;
    std::set<JudgePosition> positions;
    for (auto const& [judge, position] : assignments) {
        judges.insert(judge);
        positions.insert(position);
    }
    // A repeated position needs no test of its own: it leaves a set of two, which equals neither
    // panel.
    if (assignments.size() == 3 && judges.size() == 3) {
        using enum JudgePosition;
        if (positions == std::set { H, C, B })
            return Panel::HCB;
        if (positions == std::set { E, C, M })
            return Panel::ECM;
    }
    return fail(invalid_score_panel.at("panel"));
}

RuleResult<PanelResponse> check_panel_request(ScoreProfile const& profile, std::span<JudgeAssignment const> assignments)
{
    // When profile and panel are both wrong, the profile's error is the one reported.
    TRY(check_score_schema(profile));
    auto panel = TRY(check_judge_panel(assignments));
    return PanelResponse { std::string(profile.profile_id), profile.profile_version, panel };
}

}
