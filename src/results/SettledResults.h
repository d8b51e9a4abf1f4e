#pragma once

#include "jumping/ProtocolReview.h"
#include "results/ResultsView.h"
#include "scores/ScoreJournal.h"

// Answers score_sync_pending or jumping_sync_pending while a person has yet to decide between the results of a program and what
// other computers have entered for it. No document and no newer roster may rest on such results.
Result<> ensure_results_settled(ScoreJournal const&, JumpingSyncState const&, DesktopRosterProgram const&, DesktopResultsView const&);
