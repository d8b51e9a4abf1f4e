#pragma once

#include "core/dressage/JudgePanel.h"
#include "core/jumping/Setup.h"
#include "roster/Roster.h"

// By which rules a program is judged, and by whom. Points into the open roster.
struct ProgramResultsProfile {
    struct Dressage {
        dressage::ScoreProfile const& sheet;
        std::vector<dressage::JudgeAssignment> panel; // the judging's assignments, one for one
    };

    DesktopRosterProgram const& program;
    DesktopRosterJudging const& judging;
    std::string const& decision_assignment_id; // of the judge at C, or of the ground jury
    std::variant<Dressage, jumping::Profile> rules;
};

// results_unavailable when the roster has no such program, or the program has no judging that these rules support.
Result<ProgramResultsProfile> resolve_program_results_profile(DesktopRoster const&, std::string_view program_id);
