/*
 * Keeps the organiser's signed permit for exchanges on the local network and tells whether it
 * still holds. A permit is verified against the copy's grant, sealed under a key derived from the
 * installation's secret, and stored in one row for each channel and workspace, in the same
 * database as the state. Loading turns the row into an enrollment, which is then checked against
 * the slot and the time as they are at each call. A row left behind by a renewal or a hand-off is
 * not loaded, but find_outdated_lan_permit can still open it.
 */
#include "managed/LanPermits.h"

#include <ranges>

#include "platform/Sealing.h"
#include "platform/Signature.h"

namespace {

constexpr auto refusal = ErrorCode::managed_access_denied;
constexpr auto unavailable = ErrorCode::managed_access_unavailable;
constexpr std::size_t greatest_permit = 16'384; // as JSON

struct StoredPermit {
    SignedOfflineDocument document;
    std::uint64_t expires_at { 0 };

    static json::Table const fields;
};
constexpr json::Field permit_fields[] {
    json::field<&StoredPermit::document>("document"),
    json::field<&StoredPermit::expires_at>("expires_at"),
};
json::Table const StoredPermit::fields { "StoredPermit", json::closed, permit_fields };

// The grant id and revision can be read without the secret, but they are part of the binding, so a
// row in which they were changed no longer opens.
struct PermitRow {
    std::string grant_id;
    std::uint32_t revision;
    Bytes sealed;
};

Bytes32 permit_key(InstallationSecret const& secret)
{
    return secret.derive("trevalon.offline-workspace.lan-permit-key:1");
}

// Binds a permit to the grant that it was stored under.
Bytes permit_binding(OfflineGrant const& grant)
{
    return join_bytes("trevalon.offline-workspace.lan-permit:1", grant.binding_text(), grant.grant_id, grant.revision);
}

Result<> make_table(Connection& database)
{
    // The upper bound 16413 is greatest_permit, 16384, plus 29 for the seal, so the two must
    // change together. A table that exists already keeps its old bounds, because IF NOT EXISTS
    // leaves it alone.
    TRY_OR(execute_batch(database,
               "CREATE TABLE IF NOT EXISTS managed_lan_permit ("
               "channel TEXT NOT NULL CHECK (channel IN ('test', 'production')),"
               "workspace_id TEXT NOT NULL CHECK (length(workspace_id) = 36),"
               "grant_id TEXT NOT NULL CHECK (length(grant_id) = 36),"
               "revision INTEGER NOT NULL CHECK (revision BETWEEN 1 AND 4294967295),"
               "sealed BLOB NOT NULL CHECK (length(sealed) BETWEEN 30 AND 16413),"
               "PRIMARY KEY (channel, workspace_id)"
               ") STRICT"),
        unavailable);
    return {};
}

Result<std::optional<PermitRow>> find_row(Connection& database, OfflineGrant const& grant)
{
    TRY(make_table(database));
    // The row is found whatever grant it was stored under, so callers compare grant_id and
    // revision themselves. A blob above the limit counts as no row.
    return TRY_OR(query_optional_row(database,
                      "SELECT grant_id, revision, sealed FROM managed_lan_permit WHERE channel = ?1 AND workspace_id = ?2 AND length(sealed) <= ?3",
                      { name_of(grant.channel), grant.workspace_id, greatest_permit + seal_overhead },
                      [](Row const& row) { return PermitRow { row.column_text(0), row.column_u32(1), row.column_bytes(2) }; }),
        unavailable);
}

// Nothing when the permit was stored under another grant or is damaged.
Result<std::optional<StoredPermit>> open_row(PermitRow const& row, InstallationSecret const& secret, OfflineGrant grant)
{
    // Only these two come from the row. The account and the rest of the binding must already fit,
    // which is why find_outdated_lan_permit puts in other accounts.
    grant.grant_id = row.grant_id;
    grant.revision = row.revision;
    auto const text = open_sealed_record(permit_key(secret), permit_binding(grant), row.sealed);
    if (!text)
        return std::nullopt;
    // Text that opens but can't be parsed is an error, unlike a row that doesn't open.
    return TRY_OR(json::read<StoredPermit>(text_of(*text)), refusal);
}

// The copy must have the grant that it was opened with, and the organiser must not have said anything else since.
Result<ManagedSlot*> find_permitted_slot(Authorization& authorization, OrganiserGates const& gates, std::string_view slot_id, OfflineGrant const& grant)
{
    auto* slot = TRY(authorization.find_slot(slot_id));
    auto const access = TRY(verify_slot(authorization, gates, *slot));
    // Tested first, since the general test below would turn the expiry into a plain refusal.
    if (access.grant == grant && access.status == SlotStatus::Expired)
        return fail(ErrorCode::managed_grant_expired);
    if (access.grant != grant || access.status != SlotStatus::Active || access.revision() != grant.revision)
        return fail(refusal);
    return slot;
}

Result<> check_permit_window(Authorization const& authorization, OfflineGrant const& grant, std::uint64_t expires_at)
{
    // The permit may end before its grant but not after it. The end itself is excluded: with
    // expires_at 1000, the time 999 passes and 1000 has expired.
    if (grant.expires_at < expires_at)
        return fail(refusal);
    if (authorization.now >= expires_at)
        return fail(ErrorCode::managed_grant_expired);
    return {};
}

Result<LanPermit> verify_permit(OrganiserGates const& gates, OfflineGrant const& grant, SignedOfflineDocument const& document)
{
    auto const permit = gates.verify_lan_permit(grant.channel, document);
    // The permit contains a whole grant, which must equal the copy's, so a permit for an earlier
    // revision is refused here.
    if (!permit || permit->grant != grant)
        return fail(refusal);
    return *permit;
}

// Whether the copy came from the account of the row's grant to its present one.
Result<bool> was_handed_over(OrganiserGates const& gates, ManagedSlot const& slot, OfflineGrant const& grant, PermitRow const& row)
{
    // store_handoff appends, so going backwards meets the latest transfer first.
    for (auto const& document : slot.transfers | std::views::reverse) {
        auto const receipt = gates.verify_receipt(grant.channel, document);
        if (!receipt)
            return fail(refusal);
        if (receipt->grant_id != row.grant_id)
            continue;
        // The hand-off must be later than the row and no later than the present grant. A row of
        // revision 3 fits a receipt of revision 4; a row of revision 4 does not.
        if (receipt->handoff != Handoff::Completed || row.revision >= receipt->revision || grant.issued_at < receipt->issued_at)
            return fail(refusal);
        return true;
    }
    return false;
}

}

Result<std::optional<ManagedLanEnrollment>> load_lan_enrollment(ManagedStorage const& storage, std::shared_ptr<OpenManagedSlot const> const& copy)
{
    auto const& slot_id = copy->access.slot_id;
    auto const& grant = copy->access.grant;
    auto const stored = TRY(storage.store.update([&](Authorization& authorization) -> Result<std::optional<StoredPermit>> {
        TRY(find_permitted_slot(authorization, storage.gates, slot_id, grant));
        auto const row = TRY(find_row(authorization.database, grant));
        // A row for another revision counts as no enrollment, although it may still be found as
        // outdated.
        if (!row || row->grant_id != grant.grant_id || row->revision != grant.revision)
            return std::nullopt;
        return open_row(*row, authorization.secret, grant);
    }));
    if (!stored)
        return std::nullopt;
    // This needs nothing from the store, so it is done when other programs no longer wait.
    auto const permit = TRY(verify_permit(storage.gates, grant, stored->document));
    // The enrollment only points to the storage, which must outlive it, and doesn't keep the copy
    // open.
    return ManagedLanEnrollment { &storage, slot_id, grant, copy, stored->document, stored->expires_at, permit.role };
}

static Result<std::uint64_t> check_enrollment(Authorization& authorization, ManagedLanEnrollment const& own)
{
    TRY(find_permitted_slot(authorization, own.storage->gates, own.slot_id, own.grant));
    TRY(check_permit_window(authorization, own.grant, own.expires_at));
    // The time goes back to the caller, so that LanAdmission.cpp can hold it against the partner's
    // end without a second step.
    return authorization.now;
}

Result<std::uint64_t> check_lan_enrollment(ManagedLanEnrollment const& own)
{
    if (own.copy.expired())
        return fail(refusal);
    auto const now = TRY(own.storage->store.update([&](Authorization& authorization) { return check_enrollment(authorization, own); }));
    // Asked again because the copy may have been closed while the step waited for the store.
    if (own.copy.expired())
        return fail(refusal);
    return now;
}

bool has_lan_enrollment_ended(ManagedLanEnrollment const& own)
{
    auto const has_ended = own.storage->store.update([&](Authorization& authorization) -> Result<bool> {
        // A failed check doesn't count as the end while the clock is marked as changed. If the
        // step can't run at all, value_or answers false, so an unavailable store doesn't end the
        // enrollment; a closed copy does in either case.
        return !authorization.state.clock.changed && !check_enrollment(authorization, own);
    });
    return own.copy.expired() || has_ended.value_or(false);
}

Result<> verify_lan_permit(OrganiserGates const& gates, OfflineGrant const& grant, SignedOfflineDocument const& document, LanRole role)
{
    if (TRY(verify_permit(gates, grant, document)).role != role)
        return fail(refusal);
    return {};
}

Result<> store_lan_permit(ManagedStorage const& storage, OpenManagedSlot const& copy, SignedOfflineDocument const& document, LanRole role)
{
    auto const& grant = copy.access.grant;
    // The signature and the role are checked before the step, the slot within it, where it can't
    // change before the permit is stored.
    TRY(verify_lan_permit(storage.gates, grant, document, role));
    return storage.store.update([&](Authorization& authorization) -> Result<> {
        TRY(find_permitted_slot(authorization, storage.gates, copy.access.slot_id, grant));
        return keep_lan_permit(authorization, grant, document);
    });
}

// Verifies neither the document nor the slot. The caller must have done both and must be inside a
// step of the store, as store_lan_permit is.
Result<> keep_lan_permit(Authorization& authorization, OfflineGrant const& grant, SignedOfflineDocument const& document)
{
    auto const text = json::write(StoredPermit { document, grant.expires_at });
    // Without this test, a permit that is too long would fail at the table's CHECK and be reported
    // as unavailable storage.
    if (text.size() > greatest_permit)
        return fail(refusal);
    auto const sealed = TRY_OR(seal_record(permit_key(authorization.secret), permit_binding(grant), bytes_of(text)), unavailable);
    TRY(make_table(authorization.database));
    // The new permit takes the place of the workspace's former one, also when that belonged to
    // another grant.
    TRY_OR(execute_statement_with_params(authorization.database,
               "INSERT INTO managed_lan_permit (channel, workspace_id, grant_id, revision, sealed) VALUES (?1, ?2, ?3, ?4, ?5)"
               " ON CONFLICT (channel, workspace_id) DO UPDATE SET grant_id = excluded.grant_id, revision = excluded.revision, sealed = excluded.sealed",
               { name_of(grant.channel), grant.workspace_id, grant.grant_id, grant.revision, sealed }),
        unavailable);
    return {};
}

Result<std::optional<OutdatedLanPermit>> find_outdated_lan_permit(ManagedStorage const& storage, OpenManagedSlot const& copy)
{
    auto const& grant = copy.access.grant;
    auto const stored = TRY(storage.store.update([&](Authorization& authorization) -> Result<std::optional<StoredPermit>> {
        auto const& slot = *TRY(find_permitted_slot(authorization, storage.gates, copy.access.slot_id, grant));
        auto const row = TRY(find_row(authorization.database, grant));
        if (!row)
            return std::nullopt;
        // Under the same grant only a lower revision is outdated: a row of 2 is opened for a grant
        // of 3, a row of 3 is not.
        if (row->grant_id == grant.grant_id)
            return row->revision < grant.revision ? open_row(*row, authorization.secret, grant) : std::nullopt;
        if (!TRY(was_handed_over(storage.gates, slot, grant, *row)))
            return std::nullopt;
        // The row doesn't say whose it was.
        for (auto const& entry : authorization.state.operators) {
            // Each known operator's account is tried in the binding. With a wrong one the row
            // doesn't open, so the one that opens it is the account it was stored for.
            auto earlier = grant;
            earlier.account_id = entry.account_id;
            if (auto permit = TRY(open_row(*row, authorization.secret, std::move(earlier))))
                return permit;
        }
        return std::nullopt;
    }));
    if (!stored)
        return std::nullopt;
    // verify_permit would refuse here, as the permit contains the earlier grant and not the
    // present one.
    auto const permit = storage.gates.verify_lan_permit(grant.channel, stored->document);
    if (!permit)
        return fail(refusal);
    return OutdatedLanPermit { stored->document, permit->role };
}

Result<Bytes32> read_lan_public_key(ManagedStorage const& storage, Channel channel)
{
    return storage.store.update([&](Authorization& authorization) -> Result<Bytes32> {
        // The seed is derived anew on each call, so the key of a channel stays the same without
        // being stored, and each channel has its own.
        auto const seed = authorization.secret.derive("trevalon.offline-workspace.lan-signing-seed:1", { name_of(channel) });
        return TRY_OR(signing_public_key(seed), unavailable);
    });
}
