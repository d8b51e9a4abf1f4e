#pragma once

#include "results/ResultsView.h"
#include "scores/ResultMarks.h"

// What the results of a program say to the journal of marks.

// The inputs belong to the view.
std::vector<SavedInput> saved_inputs(DesktopResultsView const&);

// The marks of all saved results. A program that cannot have results is score_sync_invalid. Belongs into the caller's
// transaction.
Result<MarksByKey> program_saved_marks(OpenCompetition&, DesktopRosterProgram const&);
