/*
 * Lists, installs, opens and updates the copies that the organiser lends to this computer. A copy
 * is an entry in the authorization store and a folder with its database, joined by the slot's id.
 * A first installation and an updated roster go the same way: check the documents, ask the store
 * whether the copy may come in, build the folder aside, then ask again and publish folder and
 * entry within one step of the store. Opening takes the folder's lock before it checks the code,
 * and passes the lock on in the opened slot.
 */
#include "managed/ManagedSlots.h"

#include "backup/BackupImage.h"
#include "base/Base64Url.h"
#include "base/Hex.h"
#include "managed/LanPermits.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

static constexpr auto unavailable = ErrorCode::managed_access_unavailable;
static constexpr auto refusal = ErrorCode::managed_access_denied;

static constexpr json::Field entry_fields[] {
    json::field<&ManagedWorkspaceEntry::id>("id"),
    json::field<&ManagedWorkspaceEntry::unavailable>("unavailable"),
};
json::Table const ManagedWorkspaceEntry::fields { "ManagedWorkspaceEntry", json::closed, entry_fields };

Result<std::vector<ManagedWorkspaceEntry>> list_managed_slots(ManagedStorage const& storage)
{
    // Without the root folder there can be no copy, and the store is not asked at all.
    if (!TRY_OR(inspect_folder(storage.root()), unavailable))
        return {};
    return storage.store.update([&](Authorization& authorization) -> Result<std::vector<ManagedWorkspaceEntry>> {
        std::vector<ManagedWorkspaceEntry> entries;
        for (auto const& slot : authorization.state.workspaces) {
            // A slot needs both a grant that verifies and a folder. If either is missing it stays
            // in the list, marked as unavailable. The database itself is not opened here, so a
            // damaged one doesn't show.
            bool const is_usable = verify_slot_grant(authorization, storage.gates, slot) && find_managed_slot(storage.root(), slot.id);
            entries.push_back({ slot.id, !is_usable });
        }
        return entries;
    });
}

Result<std::vector<CopyDates>> list_managed_copy_dates(ManagedStorage const& storage)
{
    auto const read = [&](std::string const& id) -> Result<CopyDates> {
        auto const path = workspace_database_in(TRY(find_managed_slot(storage.root(), id)));
        auto database = TRY(open_workspace_database_read_only(path));
        return read_copy_dates(database, id, path);
    };
    std::vector<CopyDates> dates;
    for (auto const& slot : TRY(list_managed_slots(storage))) {
        // Entries marked as unavailable are tried too. A copy that can't be read is left out and
        // doesn't spoil the dates of the others; only a failure of the listing itself ends the
        // call.
        if (auto of_slot = read(slot.id))
            dates.push_back(std::move(*of_slot));
    }
    return dates;
}

Result<std::string> read_installation_id(ManagedStorage const& storage)
{
    return storage.store.update([](Authorization& authorization) -> Result<std::string> { return authorization.secret.installation_id(); });
}

Result<SlotAccess> install_managed_slot(ManagedStorage& storage, Channel channel, IssuedGrant const& issued, std::string const& status_key, std::optional<std::string> const& operator_code, std::optional<SignedOfflineDocument> const& peer_permit)
{
    auto const grant = TRY(verify_grant(storage.gates, channel, issued.grant));
    if (peer_permit)
        TRY(verify_lan_permit(storage.gates, grant, *peer_permit, LanRole::Peer));
    // The hash ties the package to the signed grant: a package that differs in one byte is refused
    // before it is opened.
    if (!decode_base64url_as<Bytes32>(status_key) || to_hex(sha256(bytes_of(issued.package_text))) != grant.package_sha256)
        return fail(refusal);
    auto const open = TRY_OR(open_desktop_roster_package(issued.package_text, decode_transfer_code(issued.transfer_code)), refusal);
    if (open.roster.competition.id != grant.competition_id)
        return fail(refusal);

    // Runs twice: once before the folder is built, to refuse early, and again in the step that
    // adds the slot, because the store may have changed in between. The second answer is the one
    // that counts.
    auto const admit = [&](Authorization& authorization) -> Result<OperatorProof> {
        if (grant.installation_id != authorization.secret.installation_id())
            return fail(refusal);
        if (authorization.now >= grant.expires_at)
            return fail(ErrorCode::managed_grant_expired);
        for (auto const& slot : authorization.state.workspaces) {
            // A copy whose documents prove nothing any more is of no use to anybody, and must not be in the way.
            auto const other = verify_slot_grant(authorization, storage.gates, slot);
            // The same competition on another channel is no conflict.
            if (other && other->channel == channel && other->competition_id == grant.competition_id)
                return fail(ErrorCode::roster_conflict);
        }
        return prove_operator(authorization, storage, channel, grant.account_id, operator_code);
    };
    TRY(storage.store.update(admit));

    // The database is local to this function and so is closed before the folder gets its final
    // name.
    auto folder = TRY(stage_managed_slot(storage.root(), [&](std::filesystem::path const& path) -> Result<> {
        auto database = TRY_OR(open_workspace_database(path), unavailable);
        TRY_OR(store_roster_import(database, issued.package_text, open.roster), unavailable);
        return {};
    }));

    // Kept outside the step because the code is needed once more after it, to remove it from the
    // pending ones.
    std::optional<OperatorProof> proof;
    auto const access = TRY(storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        proof = TRY(admit(authorization));
        ManagedSlot slot { .channel = channel, .grant = issued.grant, .status_key = status_key };
        TRY(slot.wrap_roster_key(authorization.secret, proof->code, grant, open.key));
        TRY(authorization.observe_signed_time(grant.issued_at, Resynchronize::No));
        // admit has tested this already, but taking in the signed time may have changed the
        // present one.
        if (authorization.now >= grant.expires_at)
            return fail(ErrorCode::managed_grant_expired);
        slot.id = TRY_OR(random_uuid(), unavailable).to_string();
        // The finished slot must pass the same verification as a stored one before anything of it
        // is published or kept.
        auto access = TRY(verify_slot(authorization, storage.gates, slot));
        if (peer_permit)
            TRY(keep_lan_permit(authorization, grant, *peer_permit));
        // The folder is published before the slot is added, so a failure here returns without an
        // entry that has no folder.
        TRY_OR(folder.publish(slot.id), unavailable);
        TRY(keep_operator(authorization, channel, grant.account_id, *proof));
        authorization.state.workspaces.push_back(std::move(slot));
        return access;
    }));
    // Only after the step has succeeded, so that a failed installation leaves the pending code
    // where it was.
    storage.pending_codes.remove(channel, grant.account_id, proof->code);
    return access;
}

Result<UnlockedSlot> unlock_managed_slot(ManagedStorage const& storage, std::string_view slot_id, std::string_view operator_code)
{
    // Held until the function returns, so a copy that somebody has open is refused before its code
    // is checked.
    auto const lock = TRY(lock_managed_slot(TRY(find_managed_slot(storage.root(), slot_id))));
    return storage.store.update([&](Authorization& authorization) { return unlock_slot(authorization, storage.gates, slot_id, operator_code); });
}

Result<OpenManagedSlot> open_managed_slot(ManagedStorage const& storage, std::string_view slot_id, std::string_view operator_code)
{
    auto folder = TRY(find_managed_slot(storage.root(), slot_id));
    // Taken before the rights are read, so that nobody can renew, restore or hand over the copy
    // between that check and its use.
    auto lock = TRY(lock_managed_slot(folder));
    auto unlocked = TRY(storage.store.update([&](Authorization& authorization) { return unlock_slot(authorization, storage.gates, slot_id, operator_code); }));
    TRY(unlocked.access.admit(SlotUse::Open));

    auto database = TRY_OR(storage.databases.borrow(workspace_database_in(folder)), unavailable);
    auto roster = TRY(load_granted_roster(database, unlocked.access.grant, unlocked.roster_key));
    auto status = TRY_OR(read_workspace_summary(database), unavailable);
    return OpenManagedSlot { std::move(lock), std::move(folder), std::move(unlocked.access), std::move(roster), std::move(status) };
}

// Another copy for the same account.
static bool is_update(OfflineGrant const& next, OfflineGrant const& grant)
{
    // Account, competition and installation must be the same, while workspace and grant must be
    // new, so that the old and the new copy can stand side by side. Any revision other than 1 is
    // refused.
    return next.account_id == grant.account_id && next.competition_id == grant.competition_id && next.installation_id == grant.installation_id
        && next.workspace_id != grant.workspace_id && next.grant_id != grant.grant_id && next.revision == 1;
}

// Decimal digits without leading zeros.
static bool is_newer_version(std::string const& next, std::string const& current)
{
    // The longer number is the greater, and the text decides only between equal lengths: "10"
    // beats "9" because 2 > 1, though "1" sorts before "9". Equal versions are not newer. A
    // leading zero would break this, as "09" would beat "9".
    return std::pair(next.size(), std::string_view(next)) > std::pair(current.size(), std::string_view(current));
}

Result<SlotAccess> install_updated_copy(ManagedStorage const& storage, OpenManagedSlot const& open, UpdatedCopy const& updated, std::string_view operator_code)
{
    auto const& current_grant = open.access.grant;
    auto const grant = TRY(verify_grant(storage.gates, current_grant.channel, updated.grant));
    if (!is_update(grant, current_grant) || !decode_base64url_as<Bytes32>(updated.status_key))
        return fail(refusal);
    auto const roster = TRY(load_granted_roster(updated.workspace, grant, updated.roster_key));
    if (!is_newer_version(roster.roster.competition.roster_version, open.roster.roster.competition.roster_version))
        return fail(ErrorCode::roster_conflict);
    TRY_OR(validate_backup_schema(updated.workspace), ErrorCode::backup_invalid);

    // Runs before the folder is built and again in the step that adds the slot, like its namesake
    // for a new copy.
    auto const admit = [&](Authorization& authorization) -> Result<> {
        auto const unlocked = TRY(unlock_slot(authorization, storage.gates, open.access.slot_id, operator_code));
        TRY(unlocked.access.admit(SlotUse::Open));
        // The open copy must still have the very grant it was opened with, at that revision, and
        // be active.
        if (unlocked.access.grant != current_grant || unlocked.access.status != SlotStatus::Active || unlocked.access.revision() != current_grant.revision
            || grant.installation_id != authorization.secret.installation_id())
            return fail(refusal);
        bool is_behind = false;
        for (auto const& slot : authorization.state.workspaces) {
            // As for a new copy, one that proves nothing is not in the way.
            if (auto const other = verify_slot_grant(authorization, storage.gates, slot)) {
                // A grant in use conflicts on any channel, a workspace only on its own. The same
                // competition conflicts only in slots behind the open one, where a later copy
                // would stand. With slots A, B and C of one competition and B open, A is passed
                // over and C is a conflict.
                if (other->grant_id == grant.grant_id
                    || (other->channel == grant.channel && (other->workspace_id == grant.workspace_id || (is_behind && other->competition_id == grant.competition_id))))
                    return fail(ErrorCode::roster_conflict);
            }
            // Set after the test, so that the open copy doesn't conflict with its own successor.
            is_behind |= slot.id == open.access.slot_id;
        }
        return {};
    };
    TRY(storage.store.update(admit));

    auto folder = TRY(stage_managed_copy(storage.root(), updated.workspace));
    return storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        TRY(admit(authorization));
        ManagedSlot slot { .channel = grant.channel, .grant = updated.grant, .status_key = updated.status_key };
        // The code is dereferenced without a test because admit has just unlocked the open copy
        // with it.
        TRY(slot.wrap_roster_key(authorization.secret, *OperatorCode::parse(operator_code), grant, updated.roster_key));
        TRY(authorization.observe_signed_time(grant.issued_at, Resynchronize::No));
        // The earlier end counts: with a new grant until 200 and the present one until 150, an
        // update at 160 is refused.
        if (authorization.now >= std::min(grant.expires_at, current_grant.expires_at))
            return fail(ErrorCode::managed_grant_expired);
        slot.id = TRY_OR(random_uuid(), unavailable).to_string();
        auto access = TRY(verify_slot(authorization, storage.gates, slot));
        TRY_OR(folder.publish(slot.id), unavailable);
        authorization.state.workspaces.push_back(std::move(slot));
        return access;
    });
}

Result<SlotAccess> read_slot_access(ManagedStorage const& storage, SlotAccess const& earlier)
{
    return storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        // Looks for the slot by the earlier grant and id, without asking for the code again. The
        // status isn't tested here, so the caller must admit the use it has in mind.
        return TRY(find_unlocked_slot(authorization, storage.gates, earlier.grant, earlier.slot_id)).access;
    });
}
