/*
 * Chooses the check by discipline: dressage inputs against the log of marks, everything else
 * against the jumping protocols.
 */
#include "results/SettledResults.h"

#include "results/SavedMarks.h"

Result<> ensure_results_settled(ScoreJournal const& marks, JumpingSyncState const& protocols, DesktopRosterProgram const& program, DesktopResultsView const& results)
{
    if (rules_of(program.discipline) == JudgingRules::Dressage)
        return ensure_score_journal_settled(marks.log(), program, saved_inputs(results));
    auto const& setup = results.jumping_setup;
    // Without a set-up the check still runs and is given null.
    if (TRY(has_pending_protocols(protocols, program.id, setup ? &*setup : nullptr)))
        return fail(ErrorCode::jumping_sync_pending);
    return {};
}
