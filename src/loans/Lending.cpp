/*
 * Gets a managed copy onto this computer, renews its grant and hands it to another account. Each
 * operation works in the same order: it takes the account lock, makes sure who is signed in, asks
 * the organiser through the gates of the managed storage, and then turns the answer into a stored
 * slot. The renewal and both handoffs first need the unlocked access of an existing slot, since
 * the question to the organiser is built from it. Account errors pass through of_account, so
 * callers see one kind of error.
 */
#include "loans/Lending.h"

#include "loans/LoanRequests.h"
#include "loans/WorkingCopy.h"
#include "managed/GrantChanges.h"
#include "platform/Random.h"

Result<std::string> generate_managed_operator_code(ApplicationState& state)
{
    auto& storage = state.managed_storage;
    // Held until the return, so that the identity and the code come from the same signed-in
    // account.
    auto const lock = TRY(use_account(state));
    auto identity = TRY(of_account(state.account.identify()));
    auto const code = TRY(of_account(storage.gates.make_operator_code()));
    // The code is noted under channel and account before the caller sees its text. If an earlier
    // step fails, nothing is pending.
    storage.pending_codes.add(identity.channel, std::move(identity.account_id), code);
    return std::string(code.text());
}

Result<PreparedGrant> ask_for_grant(ApplicationState& state, Uuid const& competition)
{
    auto const& storage = state.managed_storage;
    GrantApplication application { .competition_id = competition };
    application.installation_id = TRY(read_installation_id(storage));
    application.request_id = TRY(random_uuid());
    // This key is made here and goes out with the application. It is returned beside the grant
    // because the installation needs the same one.
    application.status_key = TRY(random_key_text());
    auto issued = TRY(of_account(storage.gates.issue_grant(state.account, application)));
    return PreparedGrant { std::move(issued), std::move(application.status_key) };
}

Result<SlotAccess> install_issued_copy(ApplicationState& state, Channel channel, IssuedGrant const& issued, std::string const& status_key, std::optional<std::string> const& operator_code, std::optional<SignedOfflineDocument> const& peer_permit)
{
    auto& storage = state.managed_storage;
    auto installed = install_managed_slot(storage, channel, issued, status_key, operator_code, peer_permit);
    // Only an expired grant is worth a second look. Success and every other error go back as they
    // are.
    if (installed || installed.error() != ErrorCode::managed_grant_expired)
        return installed;
    auto const grant = TRY(verify_grant(storage.gates, channel, issued.grant));
    auto const asked = TRY(StatusQuestion::about({ .status_key = status_key, .grant = grant }));
    auto const receipt = storage.gates.ask_grant_status(state.web_service, asked.question);
    // Without an answer about the time, the caller gets the first error, managed_grant_expired,
    // and not the failed connection.
    if (!receipt)
        return installed;
    TRY(confirm_clock(storage, asked, *receipt));
    // The second attempt is the last: if the grant is still over by the confirmed clock, that
    // error is returned.
    return install_managed_slot(storage, channel, issued, status_key, operator_code, peer_permit);
}

Result<SlotAccess> prepare_managed_workspace(ApplicationState& state, Uuid const& competition, Channel channel, std::optional<std::string> const& operator_code)
{
    auto const& gates = state.managed_storage.gates;
    if (!gates.is_known)
        return fail(ErrorCode::managed_access_unavailable);

    auto lock = TRY(use_account(state));
    TRY(of_account(state.account.identify(channel)));
    auto const prepared = TRY(ask_for_grant(state, competition));
    // The account is free again before the grant is verified and installed, which may include
    // another request.
    lock.unlock();
    // The verified grant must name the competition that was asked for, or nothing is installed.
    if (TRY(verify_grant(gates, channel, prepared.issued.grant)).competition_id != competition.to_string())
        return fail(ErrorCode::managed_access_denied);
    return install_issued_copy(state, channel, prepared.issued, prepared.status_key, operator_code);
}

Result<SlotAccess> renew_managed_workspace(ApplicationState& state, std::string const& slot_id, std::string const& operator_code)
{
    auto const& storage = state.managed_storage;
    auto const access = TRY(unlock_managed_slot(storage, slot_id, operator_code)).access;
    // Whether the slot may be renewed is settled before the account is locked or the service
    // asked.
    TRY(access.admit(SlotUse::Renew));
    auto const asked = TRY(StatusQuestion::about(access));
    auto lock = TRY(use_account(state));
    // A renewal stays with the grant's own account. Another signed-in account is refused here,
    // before the request goes out.
    TRY(of_account(require_account_of(state.account, access.grant)));
    auto const grant = TRY(of_account(storage.gates.renew_grant(state.account, asked.question)));
    lock.unlock();
    return store_renewed_grant(storage, access, grant);
}

namespace {

// The question is kept with the answer because its status key was replaced on the way, and
// store_handoff needs the one that was sent.
struct GrantedHandoff {
    GrantQuestion question;
    IssuedHandoff issued;
};

}

// The successor, who is signed in, gets the right.
static Result<GrantedHandoff> ask_for_handoff(ApplicationState& state, SlotAccess const& access, std::optional<std::string> const& operator_code)
{
    auto const& storage = state.managed_storage;
    auto question = TRY(StatusQuestion::about(access)).question;
    auto const lock = TRY(use_account(state));
    auto const successor = TRY(of_account(state.account.identify(access.grant.channel))).account_id;
    // The question starts with the key of the old access and gets the successor's here. This comes
    // before the request, so a failure leaves the organiser unasked.
    question.status_key = TRY(prepare_handoff(storage, access, successor, operator_code));
    auto issued = TRY(of_account(storage.gates.hand_grant_off(state.account, question)));
    return GrantedHandoff { std::move(question), std::move(issued) };
}

Result<SlotAccess> accept_managed_workspace_handoff(ApplicationState& state, std::string const& epoch, std::optional<std::string> const& operator_code)
{
    std::optional hold = TRY(hold_managed_copy(state, epoch));
    auto const unlocked = hold->copy.slot->unlocked();
    // What was unlocked is kept, but the hold ends here, before the request and before the wait
    // for the claim below.
    hold.reset();
    auto const granted = TRY(ask_for_handoff(state, unlocked.access, operator_code));
    auto claim = TRY(state.scopes.claim_workspace_by_id(epoch, WorkspaceScopes::WhenInUse::Wait));
    // The claim is already ours, hence SlotLock::Held. The handoff is stored before the workspace
    // is closed, so a failure to store leaves it open.
    auto access = TRY(store_handoff(state.managed_storage, unlocked, granted.question, granted.issued, operator_code, SlotLock::Held));
    TRY(close_workspace(state, claim));
    return access;
}

Result<SlotAccess> resume_managed_workspace_handoff(ApplicationState& state, std::string const& slot_id, std::string const& previous_operator_code, std::optional<std::string> const& operator_code)
{
    auto& storage = state.managed_storage;
    auto const unlocked = TRY(unlock_managed_slot(storage, slot_id, previous_operator_code));
    TRY(unlocked.access.admit(SlotUse::Resume));
    auto const granted = TRY(ask_for_handoff(state, unlocked.access, operator_code));
    // The copy is closed and no claim was made on it, so store_handoff has to take the lock
    // itself.
    return store_handoff(storage, unlocked, granted.question, granted.issued, operator_code, SlotLock::Take);
}
