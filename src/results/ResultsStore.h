#pragma once

#include <map>

#include "jumping/JumpingProtocol.h"
#include "results/SavedResult.h"
#include "roster/OpenCompetition.h"

// The saved results of a workspace and, for show jumping, the set-ups under which they were entered: JSON texts, sealed
// under the roster's key. A set-up may change until its program has the first result; results are only ever appended.
// Each function belongs into a transaction with whatever depends on its answer.

Result<std::optional<DesktopJumpingSetup>> read_result_setup(ProgramScope const&);

// Replaces the set-up. Its revision must be the next one: results_stale. results_setup_locked once the program has results.
Result<> save_result_setup(ProgramScope const&, DesktopJumpingSetup const&);

struct StoredResults {
    std::optional<DesktopJumpingSetup> setup;
    std::map<std::string, ResultDocument, std::less<>> latest; // by performance, of those that have a result
};

// One damaged row, or a result from an earlier judging of the program, fails the whole read.
Result<StoredResults> read_latest_result_revisions(ProgramScope const&);

// All results of a performance, the first save first.
Result<std::vector<ResultDocument>> read_result_revision_history(ProgramScope const&, std::string_view performance_id);

// The revision must be the next one of its performance. More than 4 MiB of text are results_input_invalid.
Result<> append_result_revision(ProgramScope const&, std::string_view performance_id, ResultDocument const&);

// Copies a program's set-up and all its results, with their revisions and times, into the workspace of a newer roster.
Result<> copy_program_results_to_roster(OpenCompetition& from, OpenCompetition& to, std::string_view program_id);
