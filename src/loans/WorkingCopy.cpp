/*
 * Builds a hold on the open copy in three steps of growing strictness: the epoch fits, the
 * operator may work by what is stored here, and the service has just confirmed it. Each step uses
 * the one before it, and the last two share require_work.
 */
#include "loans/WorkingCopy.h"

#include "managed/GrantChanges.h"

Result<ManagedHold> hold_managed_copy(ApplicationState& state, std::string const& epoch)
{
    auto scope = TRY(state.scopes.claim_command_scope(epoch));
    auto copy = state.managed.open_copy();
    if (!copy || copy->epoch != epoch)
        return fail(ErrorCode::workspace_changed);
    // Read anew from storage, because the grant may have changed since the copy was opened.
    auto access = TRY(read_slot_access(state.managed_storage, copy->slot->access));
    return ManagedHold { std::move(scope), std::move(*copy), std::move(access) };
}

static Result<> require_work(ManagedHold const& hold)
{
    if (hold.access.has_lapsed())
        return fail(ErrorCode::managed_grant_expired);
    if (hold.access.status != SlotStatus::Active)
        return fail(ErrorCode::managed_access_denied);
    // A copy opened with revision 3 is refused once revision 4 is stored, until it is opened
    // again.
    if (hold.access.revision() != hold.copy.slot->access.grant.revision)
        return fail(ErrorCode::managed_grant_revision_changed);
    return {};
}

Result<ManagedHold> hold_working_copy(ApplicationState& state, std::string const& epoch)
{
    auto hold = TRY(hold_managed_copy(state, epoch));
    TRY(require_work(hold));
    return hold;
}

Result<ManagedHold> confirm_working_copy(ApplicationState& state, std::string const& epoch)
{
    // The first hold is a temporary that ends with this statement, so nothing is held during the
    // request.
    auto const asked = TRY(StatusQuestion::about(TRY(hold_working_copy(state, epoch)).access));
    auto const receipt = TRY(of_account(state.managed_storage.gates.ask_grant_status(state.web_service, asked.question)));
    auto hold = TRY(hold_managed_copy(state, epoch));
    // The answer is stored before it is judged. A refusal by require_work therefore still leaves
    // the new status behind.
    hold.access = TRY(store_status_receipt(state.managed_storage, asked, receipt, SlotLock::Held));
    TRY(require_work(hold));
    return hold;
}
