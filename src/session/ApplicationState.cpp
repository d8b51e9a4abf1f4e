#include "session/ApplicationState.h"

#include <thread>

Result<BreakableMutex::Lock> use_account(ApplicationState& state)
{
    return TRY_OR(state.account_lock.try_lock(), ErrorCode::workspace_busy);
}

Result<WorkspaceSessionClaim> claim_when_free(WorkspaceScopes& scopes, std::string const& epoch)
{
    while (true) {
        auto claim = scopes.claim_workspace_by_id(epoch);
        if (claim || claim.error() != ErrorCode::workspace_busy)
            return claim;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

Result<> close_workspace(ApplicationState& state, WorkspaceSessionClaim& claim)
{
    TRY(state.session.stop_background_sessions());
    state.databases.close_idle();
    state.managed.close();
    return claim.release();
}
