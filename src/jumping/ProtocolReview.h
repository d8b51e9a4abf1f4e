#pragma once

#include "jumping/ProtocolJournal.h"

// Between the saved results and the journal of show-jumping protocols. While the journal holds a protocol of a performance
// that this computer has not adopted, the performance needs reconciliation: the operator compares the variants with the paper
// and confirms one. Who enters the only protocol that the others have has compared it by that. A protocol that was entered
// under other norms of time than the program has here can't be confirmed. It is shown until the operator has decided, and holds
// up nothing, or two computers whose norms differ would block each other for good.
//
// What is saved here and in no journal, such as a draft, stands beside the protocols of the others as one more variant, so that a
// right one gets in without a wrong one before it. It holds up nothing either.

struct DesktopJumpingSyncVariant {
    std::optional<std::string> operation_id; // absent: it is saved here and in no journal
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

// What is saved here, by performance, as far as it could be confirmed as it stands.
using SavedProtocols = std::map<std::string, DesktopResultInput const*, std::less<>>;

// The set-up is the program's present one, or null.
Result<std::vector<DesktopJumpingSyncRow>> list_jumping_review_items(JumpingSyncState const&, std::string_view program_id, DesktopJumpingSetup const*, SavedProtocols const&);

// Whether a performance of the program needs reconciliation with a protocol that could be confirmed, so that no document and no
// newer roster may rest on its results.
Result<bool> has_pending_protocols(JumpingSyncState const&, std::string_view program_id, DesktopJumpingSetup const*);

// A variant that the operator has confirmed.
struct ConfirmedVariant {
    std::string_view token;
    std::optional<std::string_view> operation_id;
};

// jumping_sync_stale unless the row, which may be null, is the one that the operator saw and has the variant;
// jumping_sync_setup_mismatch when the variant was entered under other norms of time.
Result<DesktopJumpingSyncVariant const*> find_jumping_variant(DesktopJumpingSyncRow const*, ConfirmedVariant const&);

struct ProtocolToRecord {
    std::string_view performance_id;
    DesktopResultInput const& input;
    DesktopJumpingSetup const* setup;
    DesktopResultInput const* saved; // what the save replaces, if it could be confirmed as it stands, or null
    // Only what was transferred from paper goes to other computers; drafts stay here.
    bool paper_confirmed;
    std::optional<ConfirmedVariant> confirmed_variant;
};

// Belongs to the save of a result and runs in its transaction. Answers jumping_sync_pending where other computers have another
// protocol that was never compared with the paper here, and jumping_sync_stale to a variant that was confirmed in another
// situation.
Result<> record_jumping_protocol(OpenCompetition&, DesktopRosterProgram const&, ProtocolToRecord const&);
