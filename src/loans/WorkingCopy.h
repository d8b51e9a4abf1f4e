#pragma once

#include "session/ApplicationState.h"

// A command's hold on the open copy, which stays open meanwhile.
struct ManagedHold {
    CommandScope scope;
    ManagedSession::OpenCopy copy;
    SlotAccess access; // as it is now
};

// workspace_changed unless the page's epoch is that of the open copy.
Result<ManagedHold> hold_managed_copy(ApplicationState&, std::string const& epoch);

// The same where the operator must have the right to work: managed_grant_expired, managed_access_denied, or
// managed_grant_revision_changed when the service has issued a newer revision of the grant than the copy was opened with.
//
// Nothing may be held while the service is asked, and afterwards everything may be different. So whatever comes back is stored
// under a second hold, which checks all of this again.
Result<ManagedHold> hold_working_copy(ApplicationState&, std::string const& epoch);

// Asks the service whether the right still stands, and holds the copy as the answer leaves it.
Result<ManagedHold> confirm_working_copy(ApplicationState&, std::string const& epoch);

// Works with the open copy as commands do with the open competition: one at a time.
template<typename Work>
std::invoke_result_t<Work, OpenCompetition&> work_in_copy(ApplicationState& state, ManagedHold const& hold, Work const& work)
{
    auto database = TRY(state.databases.borrow(workspace_database_in(hold.copy.slot->folder)));
    auto const session = TRY(state.session.hold());
    auto competition = session.competition_in(database);
    return work(competition);
}
