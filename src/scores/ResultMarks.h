#pragma once

#include <span>

#include "scores/ResultInput.h"
#include "scores/ScoreJournal.h"

// Between the saved results and the journal of marks. Saving a dressage result writes each mark that it changes into the
// journal; where other computers have meanwhile entered something else, the operator must settle it first, and until
// then the program's results are not to be used.

// The latest saved result of a performance, or null when it has none.
struct SavedInput {
    std::string_view performance_id;
    DesktopResultInput const* input;
};

// A mark that is no number is results_input_invalid.
Result<MarksByKey> saved_marks_by_slot(DesktopRosterProgram const&, std::span<SavedInput const>);

// Whether the journal holds conflicting marks, or another one than was saved.
bool slot_needs_review(ScoreReplica const&, MarkKey const&, MarksByKey const& saved_marks);

struct MarksToRecord {
    std::string_view performance_id;
    DesktopResultInput const& input;
    DesktopResultInput const* previous; // what the operator started from, or null
    // The whole paper protocol was transferred: every mark of the performance in the journal must agree with it.
    bool paper_confirmed;
};

// Belongs to the save of a result and runs in its transaction, after the rules have accepted the sheets. Answers
// score_sync_pending, which refuses the save, where the journal has something else than the operator started from. A draft may
// differ from it where this computer has entered no mark yet: nothing is written there, and the review shows both. Other
// disciplines have no marks.
Result<> record_result_marks(OpenCompetition&, DesktopRosterProgram const&, MarksToRecord const&);

// Answers score_sync_pending while any mark of the program needs review. Reports and a new roster need settled marks.
Result<> ensure_score_journal_settled(ScoreReplica const&, DesktopRosterProgram const&, std::span<SavedInput const>);
