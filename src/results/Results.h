#pragma once

#include "jumping/ProtocolReview.h"
#include "results/ResultsView.h"

// What the commands of the results do. A program that is not in the open roster, or whose judging these rules do not
// support, is results_unavailable.

Result<DesktopResultsView> load_desktop_results(OpenCompetition&, std::string_view program_id);

// Saves a further revision of a performance's result, with its marks or its protocol in the journal, and answers the new
// view; a save that fails leaves nothing behind. The last save sent once more changes nothing; whatever else does not
// follow the latest revision is results_stale. A save of a variant that the operator confirmed names that variant.
Result<DesktopResultsView> save_desktop_result_entry(OpenCompetition&, std::string_view program_id, std::string_view performance_id, DesktopResultSaveCommand const&, std::optional<ConfirmedVariant> = {});

// All saved results of a performance, the first one first.
Result<std::vector<DesktopSavedResult>> load_result_history(OpenCompetition&, std::string_view program_id, std::string_view performance_id);

// Sets the time allowed for each phase, in seconds. The revision is the one that the secretary saw, or 0.
Result<DesktopResultsView> configure_jumping_results_setup(OpenCompetition&, std::string_view program_id, std::uint32_t expected_revision, jumping::Timing, std::vector<std::string> const& time_allowed);

struct ResultsOverview {
    DesktopResultsView view;
    // The rules' whole answer for each confirmed result (results/Calculation.h), by performance.
    std::map<std::string, json::Value, std::less<>> calculations;
};

// The program's results for who has its draw already; nothing when it cannot have any. Belongs into the caller's
// transaction.
Result<std::optional<ResultsOverview>> compute_results_overview(OpenCompetition&, DesktopRosterProgram const&, DesktopProgramDraw const&);
