#pragma once

#include "managed/ManagedSlots.h"

// What the organiser says about a copy after it was made: whether its right still stands, that it has been renewed, or that it
// goes to another account. Asking takes as long as it takes, and nothing is held meanwhile. So whatever comes back is checked
// against the copy as it is then: the grant must still be the one that was asked about, with the same revision.

// A question with a nonce of its own.
struct StatusQuestion {
    GrantQuestion question;
    SlotAccess access; // when it was asked
    std::uint64_t asked_at { 0 }; // in milliseconds since the computer started

    // managed_access_unavailable where the grant has no proper name.
    static Result<StatusQuestion> about(SlotAccess const&);
};

// The organiser's answer to the question. managed_access_denied for an answer to another one, and when it took longer than two
// minutes.
Result<StatusReceipt> read_answer(ManagedStorage const&, StatusQuestion const&, SignedOfflineDocument const& receipt);

// 32 fresh random bytes as a text: a nonce, or the status key of a copy to be. storage_unavailable without randomness.
Result<std::string> random_key_text();

// Whether the copy is held by its caller already, who has it open.
enum class SlotLock : bool {
    Held,
    Take,
};

// Keeps the answer to a question, and answers the rights as they are now. It also confirms the computer's clock.
Result<SlotAccess> store_status_receipt(ManagedStorage const&, StatusQuestion const&, SignedOfflineDocument const& receipt, SlotLock);

// Confirms the clock alone, by the answer about a grant that has no copy yet.
Result<> confirm_clock(ManagedStorage const&, StatusQuestion const&, SignedOfflineDocument const& receipt);

// Replaces the grant by a newer revision of itself. Not while the copy is being handed over.
Result<SlotAccess> store_renewed_grant(ManagedStorage const&, SlotAccess const& earlier, SignedOfflineDocument const& grant);

// The right of a copy goes to another account, whose operator proves himself. Answers the status key with which this installation
// asks for the new grant; whoever has to ask again gets the same.
Result<std::string> prepare_handoff(ManagedStorage const&, SlotAccess const&, std::string_view account_id, std::optional<std::string> const& operator_code);

// Takes what the organiser has answered to that question. From then on the copy opens with the successor's code alone.
Result<SlotAccess> store_handoff(ManagedStorage&, UnlockedSlot const&, GrantQuestion const&, IssuedHandoff const&, std::optional<std::string> const& operator_code, SlotLock);
