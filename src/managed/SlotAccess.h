#pragma once

#include "managed/AuthorizationStore.h"
#include "managed/OrganiserGates.h"

// Who may do what with a copy on loan, as its documents say at this moment.

enum class SlotStatus : std::uint8_t {
    Active,
    Handoff, // the account has lost its right; another one is to get the copy
    Expired,
    ClockChanged, // the computer's clock was set back, so nobody knows
};

// What a copy is unlocked for.
enum class SlotUse : std::uint8_t {
    Open,
    Renew,
    Resume, // a hand-off that was broken off
    Restore,
};

// A copy whose documents have proven right.
struct SlotAccess {
    std::string slot_id;
    std::string status_key;
    OfflineGrant grant;
    std::optional<StatusReceipt> receipt; // the latest about this grant
    SlotStatus status {};

    // When the organiser last confirmed the right.
    std::uint64_t checked_at() const { return receipt ? receipt->issued_at : grant.issued_at; }
    std::uint32_t revision() const { return receipt ? receipt->revision : grant.revision; }
    bool has_lapsed() const { return status == SlotStatus::Expired || status == SlotStatus::ClockChanged; }

    // managed_grant_expired or managed_access_denied unless the status allows the use.
    Result<> admit(SlotUse) const;
};

// An operator has shown his code.
struct UnlockedSlot {
    SlotAccess access;
    Bytes32 roster_key;
};

// The grant in a document, if the organiser has signed it for a time that a grant may have. managed_access_denied for all else.
Result<OfflineGrant> verify_grant(OrganiserGates const&, Channel, SignedOfflineDocument const&);
// The same, and whether it was given to this installation.
Result<OfflineGrant> verify_slot_grant(Authorization const&, OrganiserGates const&, ManagedSlot const&);

// Whether the organiser can have issued the receipt after the other documents.
bool is_receipt_in_order(StatusReceipt const&, OfflineGrant const&, std::optional<StatusReceipt> const& earlier);

// Reads a slot's documents anew. managed_access_denied when they do not prove anything.
Result<SlotAccess> verify_slot(Authorization const&, OrganiserGates const&, ManagedSlot const&);

// The same for a copy that was unlocked before, whose slot must still have the grant of that time.
struct CurrentSlot {
    ManagedSlot& slot;
    SlotAccess access;
};
Result<CurrentSlot> find_unlocked_slot(Authorization&, OrganiserGates const&, OfflineGrant const& grant, std::string_view slot_id);

// Unlocks a copy with an operator's code, whatever its status. Any fault of code, slot or grant is
// managed_operator_code_invalid; a wrong code counts.
Result<UnlockedSlot> unlock_slot(Authorization&, OrganiserGates const&, std::string_view slot_id, std::string_view operator_code);
