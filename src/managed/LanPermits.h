#pragma once

#include "managed/ManagedSlots.h"

// With a permit a copy takes part in the start orders of the office, whose computers all have copies of the same competition.
// The organiser issues it for the copy's grant as it stands, and it ends with that grant: after a renewal or a hand-off a new one
// is needed. The store of authorizations keeps the latest of each copy in a table beside its state.

// A computer's right to take part in the start orders of the office, for as long as its copy stays open. It holds nobody up: the
// copy can be closed at any time.
struct ManagedLanEnrollment {
    ManagedStorage const* storage;
    std::string slot_id;
    OfflineGrant grant;
    std::weak_ptr<OpenManagedSlot const> copy;
    SignedOfflineDocument permit;
    std::uint64_t expires_at;
    LanRole role;
};

// Nothing when the copy has no permit for its present grant.
Result<std::optional<ManagedLanEnrollment>> load_lan_enrollment(ManagedStorage const&, std::shared_ptr<OpenManagedSlot const> const&);

// Whether the right still stands, and the trusted time. managed_grant_expired once the time is over, and managed_access_denied once
// the copy is closed or its grant is another.
Result<std::uint64_t> check_lan_enrollment(ManagedLanEnrollment const&);

// Whether the right is over or withdrawn, or the copy closed. A right that can't be read at the moment may still stand, and so may one
// whose time nobody knows until the organiser has confirmed the clock.
bool has_lan_enrollment_ended(ManagedLanEnrollment const&);

// managed_access_denied unless the organiser has issued the permit for this very grant and role.
Result<> verify_lan_permit(OrganiserGates const&, OfflineGrant const&, SignedOfflineDocument const&, LanRole);

// Keeps a permit in place of the copy's earlier one.
Result<> store_lan_permit(ManagedStorage const&, OpenManagedSlot const&, SignedOfflineDocument const&, LanRole);

// The same within a step that has just made the copy, for a permit that was verified.
Result<> keep_lan_permit(Authorization&, OfflineGrant const&, SignedOfflineDocument const&);

// The copy's permit for an earlier revision of its grant, or for the account that it had before. The organiser gives a new one with
// the same role for it.
struct OutdatedLanPermit {
    SignedOfflineDocument document;
    LanRole role;
};
Result<std::optional<OutdatedLanPermit>> find_outdated_lan_permit(ManagedStorage const&, OpenManagedSlot const&);

// Of the key with which this installation signs in the local network.
Result<Bytes32> read_lan_public_key(ManagedStorage const&, Channel);
