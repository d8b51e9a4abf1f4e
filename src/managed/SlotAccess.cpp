/*
 * Decides from a slot's signed grant and optional receipt what may be done with a copy.
 * verify_slot checks the grant, then the receipt against it, and derives a status, which
 * SlotAccess::admit maps to the permitted uses. unlock_slot adds the operator's code and the
 * shared failure count, while find_unlocked_slot repeats the document checks for a copy unlocked
 * earlier. An expired or handed-off slot still verifies, so success alone does not permit a use;
 * admit decides that.
 */
#include "managed/SlotAccess.h"

namespace {

constexpr std::uint64_t longest_grant = 72 * 60 * 60;

SlotStatus status_of(Authorization const& authorization, OfflineGrant const& grant, std::optional<StatusReceipt> const& receipt)
{
    // The order matters: a changed clock hides a hand-off, so that resume is refused until the
    // clock is confirmed, while renew stays possible.
    if (authorization.state.clock.changed)
        return SlotStatus::ClockChanged;
    if (receipt && receipt->handoff != Handoff::None)
        return SlotStatus::Handoff;
    return authorization.now < grant.expires_at ? SlotStatus::Active : SlotStatus::Expired;
}

Result<std::optional<StatusReceipt>> verify_slot_receipt(OrganiserGates const& gates, ManagedSlot const& slot, OfflineGrant const& grant)
{
    if (!slot.receipt)
        return std::nullopt;
    auto receipt = gates.verify_receipt(grant.channel, *slot.receipt);
    if (!receipt || !is_receipt_in_order(*receipt, grant, {}))
        return fail(ErrorCode::managed_access_denied);
    return receipt;
}

}

Result<> SlotAccess::admit(SlotUse use) const
{
    // Rows and columns are the numeric values of SlotUse and SlotStatus, so reordering either enum
    // silently changes the rights. Renew (1) with Expired (2) reads the third entry of the second
    // row, true.
    constexpr bool admitted[4][4] {
        // active, handed off, expired, clock changed
        { true, true, false, false }, // open
        { true, false, true, true }, // renew
        { false, true, false, false }, // resume
        { true, false, false, false }, // restore
    };
    if (admitted[static_cast<int>(use)][static_cast<int>(status)])
        return {};
    return fail(status == SlotStatus::Expired ? ErrorCode::managed_grant_expired : ErrorCode::managed_access_denied);
}

Result<OfflineGrant> verify_grant(OrganiserGates const& gates, Channel channel, SignedOfflineDocument const& document)
{
    auto grant = gates.verify_grant(channel, document);
    // The expiry must be known to lie after the issue before subtracting, or the unsigned
    // difference would wrap. Exactly 72 hours still passes.
    if (!grant || grant->expires_at <= grant->issued_at || grant->expires_at - grant->issued_at > longest_grant)
        return fail(ErrorCode::managed_access_denied);
    return std::move(*grant);
}

Result<OfflineGrant> verify_slot_grant(Authorization const& authorization, OrganiserGates const& gates, ManagedSlot const& slot)
{
    auto grant = TRY(verify_grant(gates, slot.channel, slot.grant));
    if (grant.installation_id != authorization.secret.installation_id())
        return fail(ErrorCode::managed_access_denied);
    return grant;
}

bool is_receipt_in_order(StatusReceipt const& receipt, OfflineGrant const& grant, std::optional<StatusReceipt> const& earlier)
{
    // A hand-off needs a revision above the grant's: for a grant at revision 3 a plain receipt may
    // have 3, a hand-off at least 4.
    if (receipt.grant_id != grant.grant_id || receipt.channel != grant.channel || receipt.issued_at < grant.issued_at || receipt.revision < grant.revision
        || (receipt.handoff != Handoff::None && receipt.revision == grant.revision))
        return false;
    // Nothing may go back, and the hand-off is compared by the order of its enumerators. A step
    // from Pending at revision 4 to Completed needs revision 5 or more, while an identical receipt
    // passes.
    return !earlier
        || (receipt.issued_at >= earlier->issued_at && receipt.revision >= earlier->revision && receipt.handoff >= earlier->handoff
            && (receipt.handoff == earlier->handoff || receipt.revision != earlier->revision));
}

Result<SlotAccess> verify_slot(Authorization const& authorization, OrganiserGates const& gates, ManagedSlot const& slot)
{
    auto grant = TRY(verify_slot_grant(authorization, gates, slot));
    auto receipt = TRY(verify_slot_receipt(gates, slot, grant));
    auto const status = status_of(authorization, grant, receipt);
    return SlotAccess { slot.id, slot.status_key, std::move(grant), std::move(receipt), status };
}

Result<CurrentSlot> find_unlocked_slot(Authorization& authorization, OrganiserGates const& gates, OfflineGrant const& grant, std::string_view slot_id)
{
    auto& slot = *TRY(authorization.find_slot(slot_id));
    auto access = TRY(verify_slot(authorization, gates, slot));
    // A renewal keeps the grant's id but raises its revision, so a copy unlocked under the former
    // revision is refused here.
    if (access.grant.grant_id != grant.grant_id || access.grant.revision != grant.revision)
        return fail(ErrorCode::managed_access_denied);
    return CurrentSlot { slot, std::move(access) };
}

Result<UnlockedSlot> unlock_slot(Authorization& authorization, OrganiserGates const& gates, std::string_view slot_id, std::string_view operator_code)
{
    constexpr auto refusal = ErrorCode::managed_operator_code_invalid;

    auto& attempts = authorization.state.attempts;
    if (attempts.are_locked(authorization.now))
        return fail(refusal);
    auto const& slot = *TRY(authorization.find_slot(slot_id));
    // A grant that fails leaves the count alone; below, a malformed code and a key that cannot be
    // unwrapped count alike.
    auto const grant = TRY_OR(verify_slot_grant(authorization, gates, slot), refusal);
    auto const code = OperatorCode::parse(operator_code);
    auto const roster_key = code ? slot.unwrap_roster_key(authorization.secret, *code, grant) : fail(refusal);
    if (!roster_key) {
        attempts.count_failure(authorization.now);
        return fail(refusal);
    }
    // The receipt is checked only after the code was right. If it fails, the earlier failures stay
    // counted, because the reset comes afterwards.
    auto access = TRY(verify_slot(authorization, gates, slot));
    attempts = {};
    return UnlockedSlot { std::move(access), *roster_key };
}
