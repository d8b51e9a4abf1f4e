#pragma once

#include "jumping/JumpingProtocol.h"
#include "results/ResultsProfile.h"
#include "results/SavedResult.h"

// What the rules say to an entered protocol. Their violations come back as errors with the rules' own message, where that
// tells the operator what to do.

struct ComputedResult {
    DesktopResultSummary summary;
    json::Value calculation;
};

// Checks whatever was entered. Only a protocol that was transferred from paper as a whole gives a result; a draft may have
// gaps and gives nothing. The set-up is that of a show-jumping program; results_setup_required without one.
Result<std::optional<ComputedResult>> compute_result_from_input(ProgramResultsProfile const&, DesktopResultInput const&, DesktopJumpingSetup const*, bool paper_confirmed);

// What is saved, or null for a draft that could not be confirmed as it stands.
DesktopResultInput const* find_whole_protocol(ProgramResultsProfile const&, DesktopJumpingSetup const*, DesktopSavedResult const&);

// The norms and the precision of time for a show-jumping program, from the time allowed for each phase.
Result<DesktopJumpingSetup> build_jumping_results_setup(ProgramResultsProfile const&, std::uint32_t revision, jumping::Timing, std::vector<std::string> const& time_allowed);
