/*
 * Gives a copy on loan its permit for the office network, by refreshing an outdated one, by
 * inviting others or by redeeming an invitation. Refreshing and inviting follow one path: confirm
 * the right, copy out what the request needs, let go of the hold, ask through the account, then
 * hold the copy again and store the permit. Redeeming starts without a copy and makes one. Its
 * request stays in state.managed.redemption, so that a repetition sends the same one.
 */
#include "loans/OfficeInvites.h"

#include "base/Base64Url.h"
#include "loans/Lending.h"
#include "loans/LoanRequests.h"
#include "loans/WorkingCopy.h"
#include "managed/GrantChanges.h"
#include "managed/LanPermits.h"
#include "platform/Random.h"

static constexpr json::Field readiness_fields[] {
    json::field<&ManagedLanReadiness::ready>("ready"),
    json::field<&ManagedLanReadiness::can_coordinate>("canCoordinate"),
    json::field<&ManagedLanReadiness::can_refresh>("canRefresh"),
};
json::Table const ManagedLanReadiness::fields { "ManagedLanReadiness", json::closed, readiness_fields };

static constexpr json::Field invite_code_fields[] {
    json::field<&ManagedLanInviteCode::code>("code"),
    json::field<&ManagedLanInviteCode::expires_at>("expiresAt"),
};
json::Table const ManagedLanInviteCode::fields { "ManagedLanInviteCode", json::closed, invite_code_fields };

// Answers from local storage, without asking the service. With an enrollment the copy is ready and
// can_refresh stays false. Without one, can_refresh tells whether an outdated permit is there to
// be exchanged.
Result<ManagedLanReadiness> read_managed_lan_readiness(ApplicationState& state, std::string const& epoch)
{
    auto const& storage = state.managed_storage;
    auto const hold = TRY(hold_managed_copy(state, epoch));
    if (auto const enrollment = TRY(load_lan_enrollment(storage, hold.copy.slot)))
        return ManagedLanReadiness { .ready = true, .can_coordinate = enrollment->role == LanRole::Coordinator };
    return ManagedLanReadiness { .can_refresh = TRY(find_outdated_lan_permit(storage, *hold.copy.slot)).has_value() };
}

Result<ManagedLanReadiness> refresh_managed_lan_permit(ApplicationState& state, std::string const& epoch)
{
    auto const& storage = state.managed_storage;
    std::optional hold = TRY(confirm_working_copy(state, epoch));
    auto const outdated = TRY(find_outdated_lan_permit(storage, *hold->copy.slot));
    if (!outdated)
        return fail(ErrorCode::managed_access_denied);
    // These are copies, because the hold they come from is given up before the request and a new
    // one is taken after it.
    auto const access = hold->access;
    auto const roster = hold->copy.slot->roster.roster;
    hold.reset();

    auto const public_key = TRY(read_lan_public_key(storage, access.grant.channel));
    auto lock = TRY(use_account(state));
    auto const permit = TRY(of_account(create_lan_permit(state.account, access, roster, public_key, outdated->document)));
    lock.unlock();

    // During the request the page may have moved to another copy, or the grant may have changed.
    // The permit is stored only if the copy passes the same checks again.
    hold = TRY(confirm_working_copy(state, epoch));
    // The role comes from the outdated permit, so a refresh makes no coordinator out of a peer.
    TRY(store_lan_permit(storage, *hold->copy.slot, permit, outdated->role));
    return ManagedLanReadiness { .ready = true, .can_coordinate = outdated->role == LanRole::Coordinator };
}

static Result<std::string> read_package(ApplicationState& state, OpenManagedSlot const& copy)
{
    // A database that cannot be borrowed is reported as unavailable, a package that cannot be read
    // from it as denied.
    auto database = TRY_OR(state.databases.borrow(workspace_database_in(copy.folder)), ErrorCode::managed_access_unavailable);
    return TRY_OR(read_roster_package(database), ErrorCode::managed_access_denied);
}

Result<ManagedLanInviteCode> create_managed_lan_invite(ApplicationState& state, std::string const& epoch)
{
    auto const& storage = state.managed_storage;
    std::optional hold = TRY(confirm_working_copy(state, epoch));
    auto const access = hold->access;
    auto const roster_key = hold->copy.slot->roster.key;
    // The package is read while the hold lasts, since it comes from the database of the open copy.
    auto package = TRY(read_package(state, *hold->copy.slot));
    hold.reset();

    auto const public_key = TRY(read_lan_public_key(storage, access.grant.channel));
    auto lock = TRY(use_account(state));
    auto invite = TRY(of_account(create_lan_invite(state.account, access, std::move(package), roster_key, public_key)));
    lock.unlock();

    // This checks the epoch, the status and the revision from local storage, without asking the
    // service a second time as confirm_working_copy would.
    hold = TRY(hold_working_copy(state, epoch));
    TRY(store_lan_permit(storage, *hold->copy.slot, invite.lan_permit, LanRole::Coordinator));
    return ManagedLanInviteCode { std::move(invite.code), invite.expires_at };
}

// Draws the random request id and status key once for a code. They must outlive a failed attempt,
// so the caller keeps the result and does not call this again for the same channel and code.
static Result<LanInviteRedemption> begin_redemption(ManagedStorage const& storage, Channel channel, std::string const& code)
{
    LanInviteRedemption redemption { .channel = channel };
    auto& request = redemption.request;
    request.code = code;
    request.installation_id = TRY(read_installation_id(storage));
    request.installation_public_key = encode_base64url(TRY(read_lan_public_key(storage, channel)));
    request.request_id = TRY(random_uuid());
    request.status_key = TRY(random_key_text());
    return redemption;
}

Result<SlotAccess> redeem_managed_lan_invite(ApplicationState& state, Channel channel, std::string const& code, std::string const& operator_code)
{
    auto& storage = state.managed_storage;
    auto const gate = TRY(enter(state.managed.redemption_gate));
    // The claim is kept until the function returns, through the request and the installation.
    auto const claim = TRY(state.scopes.claim_current_workspace());
    if (!storage.gates.is_known)
        return fail(ErrorCode::managed_access_unavailable);

    auto& redemption = state.managed.redemption;
    // The same channel and code go on with the request that was begun, another code starts afresh.
    // If the answer to the first call is lost, the second sends the same request_id.
    if (!redemption || redemption->channel != channel || redemption->request.code != code)
        redemption = TRY(begin_redemption(storage, channel, code));
    auto lock = TRY(use_account(state));
    TRY(of_account(state.account.identify(channel)));
    auto const issued = TRY(of_account(storage.gates.redeem_lan_invite(state.account, redemption->request)));
    lock.unlock();

    // Without a slot_id no copy was installed yet, even if the service has answered before. It is
    // set only after the installation succeeded, so a wrong operator code, for instance, can be
    // followed by another try.
    if (!redemption->slot_id) {
        auto access = TRY(install_issued_copy(state, channel, issued, redemption->request.status_key, operator_code, issued.lan_permit));
        redemption->slot_id = access.slot_id;
        return access;
    }
    // The copy exists from an earlier call. It is opened with the operator's code and gets the
    // permit just issued, instead of a second copy being made.
    auto const copy = TRY(open_managed_slot(storage, *redemption->slot_id, operator_code));
    TRY(store_lan_permit(storage, copy, issued.lan_permit, LanRole::Peer));
    return copy.access;
}
