/*
 * Carries the organiser's signed answers into the slots of the store: status receipts, renewed
 * grants and hand-offs to another account. Documents are verified and the slot is locked before
 * the store's step begins, because other programs wait while it runs. Inside the step the slot is
 * looked up afresh, the document is compared with what the slot holds by then, the signed time is
 * observed, and the changed slot is verified before its rights are answered. A hand-off takes two
 * calls: prepare_handoff gives out a status key, and store_handoff accepts only a question that
 * carries the same one.
 */
#include "managed/GrantChanges.h"

#include <algorithm>

#include "base/Base64Url.h"
#include "platform/Clock.h"
#include "platform/Random.h"

namespace {

constexpr auto refusal = ErrorCode::managed_access_denied;
constexpr auto unavailable = ErrorCode::managed_access_unavailable;
constexpr std::uint64_t longest_answer = 120'000; // in milliseconds

// Being derived, the token needs no place in the store between the two calls: store_handoff
// computes it again and compares.
std::string handoff_token(InstallationSecret const& secret, OfflineGrant const& grant, std::string_view account_id)
{
    return encode_base64url(secret.derive("trevalon.offline-workspace.handoff-status:1", { name_of(grant.channel), grant.grant_id, account_id }));
}

// The copy is on its way to another account.
Result<CurrentSlot> find_slot_in_handoff(Authorization& authorization, ManagedStorage const& storage, SlotAccess const& earlier)
{
    auto current = TRY(find_unlocked_slot(authorization, storage.gates, earlier.grant, earlier.slot_id));
    // Callers may use the receipt without a further test, since a slot that has none is refused
    // here.
    if (!current.access.receipt || current.access.receipt->handoff == Handoff::None)
        return fail(refusal);
    return current;
}

// The lock lasts as long as the returned value, so callers keep it in a variable until the store
// has been updated.
Result<std::optional<FileLock>> take_lock(ManagedStorage const& storage, std::string_view slot_id, SlotLock lock)
{
    if (lock == SlotLock::Held)
        return std::nullopt;
    return TRY(lock_managed_slot(TRY(find_managed_slot(storage.root(), slot_id))));
}

bool is_renewal(OfflineGrant const& next, SlotAccess const& current)
{
    // The revision must rise, while the time of issue may stay the same. A receipt can be ahead of
    // its grant: with the grant at revision 3 and the receipt at 5, a renewal of revision 4 is
    // refused and one of revision 5 can pass.
    auto const& grant = current.grant;
    auto const& receipt = current.receipt;
    return next.binding_text() == grant.binding_text() && next.grant_id == grant.grant_id && next.revision > grant.revision && next.issued_at >= grant.issued_at
        && (!receipt || (receipt->handoff == Handoff::None && next.revision >= receipt->revision && next.issued_at >= receipt->issued_at));
}

// The same copy for another account.
bool is_successor(OfflineGrant const& next, OfflineGrant const& grant)
{
    // Account and grant id must both change and the rest must not, so a new grant for the same
    // account never passes as a hand-off.
    return next.account_id != grant.account_id && next.grant_id != grant.grant_id && next.installation_id == grant.installation_id
        && next.workspace_id == grant.workspace_id && next.competition_id == grant.competition_id && next.package_sha256 == grant.package_sha256;
}

}

Result<std::string> random_key_text()
{
    Bytes32 bytes;
    TRY(fill_with_random_bytes(bytes));
    return encode_base64url(bytes);
}

Result<StatusQuestion> StatusQuestion::about(SlotAccess const& access)
{
    auto const grant_id = Uuid::parse_canonical(access.grant.grant_id);
    if (!grant_id)
        return fail(unavailable);
    auto nonce = TRY_OR(random_key_text(), unavailable);
    return StatusQuestion { { access.grant.channel, *grant_id, access.status_key, std::move(nonce) }, access, milliseconds_since_start() };
}

Result<StatusReceipt> read_answer(ManagedStorage const& storage, StatusQuestion const& asked, SignedOfflineDocument const& document)
{
    auto const& grant = asked.access.grant;
    // Counted from the start of the computer and not by its clock, which may be the very thing
    // that the answer is to confirm. An answer after exactly 120000 ms is still taken.
    if (milliseconds_since_start() - asked.asked_at > longest_answer)
        return fail(refusal);
    auto receipt = storage.gates.verify_receipt(grant.channel, document);
    // The nonce ties the receipt to this one question, so an earlier receipt for the same grant is
    // refused although its signature is good.
    if (!receipt || receipt->nonce != asked.question.nonce || receipt->grant_id != grant.grant_id)
        return fail(refusal);
    return std::move(*receipt);
}

Result<> confirm_clock(ManagedStorage const& storage, StatusQuestion const& asked, SignedOfflineDocument const& document)
{
    auto const receipt = TRY(read_answer(storage, asked, document));
    return storage.store.update([&](Authorization& authorization) { return authorization.observe_signed_time(receipt.issued_at, Resynchronize::Yes); });
}

Result<SlotAccess> store_status_receipt(ManagedStorage const& storage, StatusQuestion const& asked, SignedOfflineDocument const& document, SlotLock slot_lock)
{
    auto const& grant = asked.access.grant;
    auto const receipt = TRY(read_answer(storage, asked, document));
    // The slot's lock comes first and the store's step second, here as in the functions below.
    // With the opposite order in one place, two programs could wait for each other.
    auto const lock = TRY(take_lock(storage, asked.access.slot_id, slot_lock));
    return storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        auto const current = TRY(find_unlocked_slot(authorization, storage.gates, grant, asked.access.slot_id));
        if (!is_receipt_in_order(receipt, current.access.grant, current.access.receipt))
            return fail(refusal);
        TRY(authorization.observe_signed_time(receipt.issued_at, Resynchronize::Yes));
        // The slot refers into the state, although current itself is const, so this assignment is
        // what update writes to the disk.
        current.slot.receipt = document;
        return verify_slot(authorization, storage.gates, current.slot);
    });
}

Result<SlotAccess> store_renewed_grant(ManagedStorage const& storage, SlotAccess const& earlier, SignedOfflineDocument const& document)
{
    auto const grant = TRY(verify_grant(storage.gates, earlier.grant.channel, document));
    auto const lock = TRY(take_lock(storage, earlier.slot_id, SlotLock::Take));
    return storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        auto const current = TRY(find_unlocked_slot(authorization, storage.gates, earlier.grant, earlier.slot_id));
        if (!is_renewal(grant, current.access))
            return fail(refusal);
        TRY(authorization.observe_signed_time(grant.issued_at, Resynchronize::Yes));
        // This must follow the observation of the signed time, which may have moved now past the
        // end of the grant.
        if (authorization.now >= grant.expires_at)
            return fail(ErrorCode::managed_grant_expired);
        current.slot.grant = document;
        // The receipt spoke of the former revision, and is_renewal has made sure that the new
        // grant is not behind it.
        current.slot.receipt = {};
        return verify_slot(authorization, storage.gates, current.slot);
    });
}

Result<std::string> prepare_handoff(ManagedStorage const& storage, SlotAccess const& earlier, std::string_view account_id, std::optional<std::string> const& operator_code)
{
    return storage.store.update([&](Authorization& authorization) -> Result<std::string> {
        auto const current = TRY(find_slot_in_handoff(authorization, storage, earlier));
        auto const& grant = current.access.grant;
        TRY(prove_operator(authorization, storage, grant.channel, account_id, operator_code));
        if (!Uuid::parse_canonical(account_id) || account_id == grant.account_id)
            return fail(refusal);
        // Nothing in the slot changes yet: the copy keeps its present grant until store_handoff
        // succeeds.
        return handoff_token(authorization.secret, grant, account_id);
    });
}

Result<SlotAccess> store_handoff(ManagedStorage& storage, UnlockedSlot const& earlier, GrantQuestion const& question, IssuedHandoff const& issued, std::optional<std::string> const& operator_code, SlotLock slot_lock)
{
    auto const channel = earlier.access.grant.channel;
    auto const grant = TRY(verify_grant(storage.gates, channel, issued.grant));
    auto const receipt = storage.gates.verify_receipt(channel, issued.receipt);
    if (!receipt)
        return fail(refusal);
    auto const lock = TRY(take_lock(storage, earlier.access.slot_id, slot_lock));
    // Declared outside the step because its code is needed once more after the state is stored.
    std::optional<OperatorProof> proof;
    auto const access = TRY(storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        auto const current = TRY(find_slot_in_handoff(authorization, storage, earlier.access));
        auto const& stored = current.access.receipt;
        if (receipt->handoff != Handoff::Completed || receipt->nonce != question.nonce || !is_successor(grant, current.access.grant)
            || question.status_key != handoff_token(authorization.secret, current.access.grant, grant.account_id))
            return fail(refusal);
        // The state may have been asked for after the hand-off was completed and before this answer came.
        bool const is_known = stored->handoff == Handoff::Completed && stored->revision == receipt->revision;
        // A completion that is already stored can't be required to follow itself. With revision 7
        // completed in the slot and 7 in the answer, the receipt is checked as if none were
        // stored; with 6 in the slot, it is checked against that one.
        if (!is_receipt_in_order(*receipt, current.access.grant, is_known ? std::nullopt : stored))
            return fail(refusal);
        proof = TRY(prove_operator(authorization, storage, channel, grant.account_id, operator_code));
        // The changes are made on a copy, which replaces the slot as the last act. As update
        // stores the state of a failed step too, a failure halfway would otherwise leave a mixture
        // of both accounts in the slot.
        auto next = current.slot;
        // The roster key comes from the unlocked copy and is wrapped anew with the successor's
        // code and grant.
        TRY(next.wrap_roster_key(authorization.secret, proof->code, grant, earlier.roster_key));
        // The later of the two times counts: a grant of 1000 and a receipt of 1005 give 1005.
        TRY(authorization.observe_signed_time(std::max(grant.issued_at, receipt->issued_at), Resynchronize::No));
        if (authorization.now >= grant.expires_at)
            return fail(ErrorCode::managed_grant_expired);
        next.grant = issued.grant;
        next.receipt = {};
        // The completion goes to the transfers and not to the slot's receipt, since it is about
        // the former grant. was_handed_over in managed/LanPermits.cpp looks for it there.
        next.transfers.push_back(issued.receipt);
        next.status_key = question.status_key;
        auto access = TRY(verify_slot(authorization, storage.gates, next));
        TRY(keep_operator(authorization, channel, grant.account_id, *proof));
        current.slot = std::move(next);
        return access;
    }));
    // Reached only when the state is stored. After a failure the pending code is still there for
    // another attempt.
    storage.pending_codes.remove(channel, grant.account_id, proof->code);
    return access;
}
