/*
 * Closes the page's workspace in a fixed order: background sessions stop first, then idle
 * databases and the managed copy close, and the claim goes last.
 */
#include "session/ApplicationState.h"

Result<BreakableMutex::Lock> use_account(ApplicationState& state)
{
    return TRY_OR(state.account_lock.try_lock(), ErrorCode::workspace_busy);
}

Result<> close_workspace(ApplicationState& state, WorkspaceSessionClaim& claim)
{
    // A failure here leaves the databases, the managed copy and the claim untouched.
    TRY(state.session.stop_background_sessions());
    state.databases.close_idle();
    state.managed.close();
    return claim.release();
}

void abandon_workspace(ApplicationState& state)
{
    state.session.draw_coordinator.leave_reserve(); // a command may wait for it
    auto claim = state.scopes.claim_abandoned_workspace();
    (void)state.session.stop_background_sessions();
    state.databases.close_idle();
    state.managed.close();
    (void)claim.release();
}
