/*
 * Opens a copy on loan as the current workspace, refreshes its rights and closes it. Opening
 * claims the workspace, unlocks the slot, if need be after asking the service, and commits the
 * claim, which yields the epoch that the page works under. A refresh asks the service with nothing
 * held, stores the receipt, and moves to a new epoch only when the access status has changed.
 * Waiting for the service and holding the workspace are kept apart throughout.
 */
#include "loans/CopyOpening.h"

#include "loans/WorkingCopy.h"
#include "managed/GrantChanges.h"

static constexpr json::Field access_fields[] {
    json::field<&ManagedAccessStatus::mode>("mode"),
    json::field<&ManagedAccessStatus::checked_at>("checkedAt"),
    json::field<&ManagedAccessStatus::expires_at>("expiresAt"),
};
json::Table const ManagedAccessStatus::fields { "ManagedAccessStatus", json::closed, access_fields };

static constexpr json::Field opening_fields[] {
    json::field<&ManagedWorkspaceOpening::slot_id>("slotId"),
    json::field<&ManagedWorkspaceOpening::epoch>("epoch"),
    json::field<&ManagedWorkspaceOpening::status>("status"),
    json::field<&ManagedWorkspaceOpening::roster>("roster"),
    json::field<&ManagedWorkspaceOpening::access>("access"),
};
json::Table const ManagedWorkspaceOpening::fields { "ManagedWorkspaceOpening", json::closed, opening_fields };

static constexpr json::Field active_fields[] {
    json::field<&ManagedWorkspaceState::Active::epoch>("epoch"),
    json::field<&ManagedWorkspaceState::Active::access>("access"),
    json::field<&ManagedWorkspaceState::Active::verification>("verification"),
};
json::Table const ManagedWorkspaceState::Active::fields { "ActiveManagedWorkspace", json::closed, active_fields };

static constexpr json::Variant state_variants[] {
    json::variant<&ManagedWorkspaceState::state, ManagedWorkspaceState::Closed>("closed"),
    json::variant<&ManagedWorkspaceState::state, ManagedWorkspaceState::Active>("active"),
};
json::Variants const ManagedWorkspaceState::variants { "ManagedWorkspaceState", "kind", state_variants };

static ManagedAccessStatus access_status_of(SlotAccess const& access)
{
    // Every status but Handoff reads as Working, so change_access tests for lapsed access before
    // it comes here.
    return { access.status == SlotStatus::Handoff ? ManagedAccessMode::Handoff : ManagedAccessMode::Working, access.checked_at(), access.grant.expires_at };
}

// A copy whose time is over, or whose clock nobody trusts, may have been confirmed by the service since. False when there is no
// such copy for the code, or the service does not answer.
static Result<bool> confirm_lapsed_copy(ApplicationState& state, std::string const& slot_id, std::string const& operator_code)
{
    auto const& storage = state.managed_storage;
    auto const unlocked = unlock_managed_slot(storage, slot_id, operator_code);
    if (!unlocked || !unlocked->access.has_lapsed())
        return false;
    auto const asked = TRY(StatusQuestion::about(unlocked->access));
    auto const receipt = storage.gates.ask_grant_status(state.web_service, asked.question);
    // Without an answer, an expired copy keeps the error that opening gave, but a changed clock
    // gets one of its own.
    if (!receipt && unlocked->access.status == SlotStatus::ClockChanged)
        return fail(ErrorCode::managed_access_unavailable); // it is not the operator who is at fault
    if (!receipt)
        return false;
    TRY(store_status_receipt(storage, asked, *receipt, SlotLock::Take));
    // True means that an answer was stored, not that the loan was prolonged. The second attempt to
    // open decides that.
    return true;
}

// The claim ends while the service is asked.
static Result<OpenManagedSlot> open_or_confirm_slot(ApplicationState& state, std::optional<WorkspaceSessionClaim>& claim, std::string const& slot_id, std::string const& operator_code)
{
    auto opened = open_managed_slot(state.managed_storage, slot_id, operator_code);
    // Only these two errors can be cured by news from the service. Any other one goes back at
    // once, with the claim still held.
    if (opened || (opened.error() != ErrorCode::managed_grant_expired && opened.error() != ErrorCode::managed_access_denied))
        return opened;
    claim.reset();
    if (!TRY(confirm_lapsed_copy(state, slot_id, operator_code)))
        return opened;
    // Claimed anew before the second attempt, so that the claim is there whenever a slot is
    // returned. The caller dereferences it without a test.
    claim.emplace(TRY(state.scopes.claim_current_workspace()));
    return open_managed_slot(state.managed_storage, slot_id, operator_code);
}

Result<ManagedWorkspaceOpening> open_managed_workspace(ApplicationState& state, std::string const& slot_id, std::string const& operator_code)
{
    // Read before the service may be waited for, so that the session is opened with the generation
    // from the start of the call and not with a later one.
    auto const generation = state.managed.account_generation();
    std::optional claim = TRY(state.scopes.claim_current_workspace());
    auto const slot = std::make_shared<OpenManagedSlot const>(TRY(open_or_confirm_slot(state, claim, slot_id, operator_code)));

    TRY(state.session.stop_background_sessions());
    std::string epoch;
    TRY(state.managed.open(generation, [&]() -> Result<ManagedSession::OpenCopy> {
        TRY(state.session.open(slot->roster, state.databases, workspace_database_in(slot->folder)));
        // The claim is committed only once the session has opened the roster and the database; a
        // failure there returns before the folder becomes the workspace.
        epoch = TRY(claim->commit(slot->folder));
        return ManagedSession::OpenCopy { epoch, slot, slot->access.status };
    }));
    state.session.read_journals_ahead(state.databases, workspace_database_in(slot->folder));
    return ManagedWorkspaceOpening { slot_id, std::move(epoch), slot->status, slot->roster.roster, access_status_of(slot->access) };
}

static Result<ManagedWorkspaceState> change_access(ApplicationState& state, ManagedSession::OpenCopy copy, SlotAccess const& access, ManagedVerification verification)
{
    auto claim = TRY(state.scopes.claim_workspace_by_id(copy.epoch, WorkspaceScopes::WhenInUse::Wait));
    if (access.has_lapsed()) {
        TRY(close_workspace(state, claim));
        return ManagedWorkspaceState { ManagedWorkspaceState::Closed {} };
    }
    // The same folder is committed again just to get a new epoch.
    copy.epoch = TRY(claim.commit(copy.slot->folder));
    copy.status = access.status;
    // The new status is kept with the copy, since the next refresh compares against it. After a
    // change from Working to Handoff, a second refresh finds Handoff on both sides and leaves the
    // epoch alone.
    state.managed.rebind(copy);
    return ManagedWorkspaceState { ManagedWorkspaceState::Active { copy.epoch, access_status_of(access), verification } };
}

Result<ManagedWorkspaceState> refresh_managed_workspace(ApplicationState& state, std::string const& epoch)
{
    auto const& storage = state.managed_storage;
    // The hold is a temporary that ends with this statement, so the copy stays usable while the
    // service is asked.
    auto const asked = TRY(StatusQuestion::about(TRY(hold_managed_copy(state, epoch)).access));
    auto const receipt = storage.gates.ask_grant_status(state.web_service, asked.question);

    // Held again under the same epoch, as the copy may have been closed or replaced meanwhile; a
    // failure returns before the receipt is stored.
    std::optional hold = TRY(hold_managed_copy(state, epoch));
    // The lock is passed as held because this hold is alive, whereas confirm_lapsed_copy has none
    // and lets it be taken.
    if (receipt)
        hold->access = TRY(store_status_receipt(storage, asked, *receipt, SlotLock::Held));
    auto const verification = receipt ? ManagedVerification::Confirmed : ManagedVerification::Unavailable;
    auto const copy = hold->copy;
    auto const access = hold->access;
    if (access.status == copy.status)
        return ManagedWorkspaceState { ManagedWorkspaceState::Active { epoch, access_status_of(access), verification } };
    // Released first, because change_access waits until the workspace is no longer in use and
    // would otherwise wait for this very hold. That is why copy and access were copied out of it.
    hold.reset();
    return change_access(state, copy, access, verification);
}

Result<> close_managed_workspace(ApplicationState& state)
{
    // The account changes even when no copy is open; the result only tells whether there is one
    // left to close.
    auto const copy = state.managed.change_account();
    if (!copy)
        return {};
    auto claim = TRY(state.scopes.claim_workspace_by_id(copy->epoch));
    return close_workspace(state, claim);
}
