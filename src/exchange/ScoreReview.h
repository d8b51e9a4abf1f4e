#pragma once

#include "exchange/ExchangeRecords.h"
#include "scores/ScoreJournal.h"

// The marks that a person has to compare with the judges' sheets: where the computers have entered different ones, or the
// journal has another mark than this computer's saved result. Nothing that arrives becomes a result by itself.

Result<DesktopScoreSyncState> read_score_sync_status(OpenCompetition&);

// The same within the caller's transaction.
Result<DesktopScoreSyncState> build_score_sync_status(ScoreJournal const&);

// Writes the operator's decision into the journal, from where it ends the difference on every computer. score_sync_stale when
// the cell has changed since, or the mark is neither the saved one nor one of those that differ.
Result<DesktopScoreSyncState> resolve_score_sync_conflicts(OpenCompetition&, DesktopScoreSyncResolution const&);
