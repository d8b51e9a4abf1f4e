#pragma once

#include "jumping/ProtocolJournal.h"

// Between the saved results and the journal of show-jumping protocols. While the journal holds a protocol of a performance
// that this computer has not adopted, the performance needs reconciliation: it takes no plain save until the operator has
// confirmed one of the variants. A protocol that was entered under other norms of time than the program has here can't be
// confirmed. It is shown until the operator has decided, and holds up nothing, or two computers whose norms differ would block each
// other for good.

struct DesktopJumpingSyncVariant {
    std::string operation_id;
    bool local { false }; // this computer has adopted it
    DesktopJumpingSetup setup;
    bool setup_matches { false }; // entered under the program's present norms of time
    DesktopResultInput input;

    static json::Table const fields;
};

// A performance that needs reconciliation.
struct DesktopJumpingSyncRow {
    std::string performance_id;
    std::string token; // of this very situation
    bool conflicted { false };
    std::vector<DesktopJumpingSyncVariant> variants;

    static json::Table const fields;
};

// The set-up is the program's present one, or null.
Result<std::vector<DesktopJumpingSyncRow>> list_jumping_review_items(JumpingSyncState const&, std::string_view program_id, DesktopJumpingSetup const*);

// Whether a performance of the program takes no plain save, so that no document and no newer roster may rest on its results.
Result<bool> has_pending_protocols(JumpingSyncState const&, std::string_view program_id, DesktopJumpingSetup const*);

// A variant that the operator has confirmed.
struct ConfirmedVariant {
    std::string_view token;
    std::string_view operation_id;
};

// jumping_sync_stale unless the row, which may be null, is the one that the operator saw and has the variant;
// jumping_sync_setup_mismatch when the variant was entered under other norms of time.
Result<DesktopJumpingSyncVariant const*> find_jumping_variant(DesktopJumpingSyncRow const*, ConfirmedVariant const&);

struct ProtocolToRecord {
    std::string_view performance_id;
    DesktopResultInput const& input;
    DesktopJumpingSetup const* setup;
    // Only what was transferred from paper goes to other computers; drafts stay here.
    bool paper_confirmed;
    std::optional<ConfirmedVariant> confirmed_variant;
};

// Belongs to the save of a result and runs in its transaction. Answers jumping_sync_pending to a plain save of a
// performance that needs reconciliation, and jumping_sync_stale to a confirmation that was made on another situation.
Result<> record_jumping_protocol(OpenCompetition&, DesktopRosterProgram const&, ProtocolToRecord const&);
