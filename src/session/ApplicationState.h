#pragma once

#include "service/Account.h"
#include "session/DesktopDrawSession.h"
#include "session/ManagedSession.h"
#include "session/WorkspaceScopes.h"
#include "workspace/WorkspaceDatabases.h"

// What the program meets outside itself. The window leaves all of it as it is here. There is no setting for it: only another
// program, such as one for tests, can put something else in its place.
struct Surroundings {
    // A port of this computer that takes the place of the web service's hosts.
    std::optional<std::uint16_t> web_service_port {};
    // The PEM file with the only authority that HTTPS trusts, in place of those of the system.
    std::optional<std::filesystem::path> certificate_authority {};
    // Whose documents are accepted.
    OrganiserGates organiser {};
};

// What the commands share for as long as the program runs. Each object guards itself with locks of its own. Whoever needs several
// waits for them in this order: account_lock, managed, session, what runs beside the commands, and last a transaction, of a
// competition or of managed_storage. Nobody waits for scopes, gates or lock files while holding any of them.
struct ApplicationState {
    // Where the program keeps everything. The workspace that is not in a slot lies directly in it.
    std::filesystem::path data_folder;
    Surroundings surroundings {};

    HttpsClient https { surroundings.certificate_authority };
    WorkspaceDatabases databases {};
    WorkspaceScopes scopes {};

    WebService web_service { https, surroundings.web_service_port };
    // Whoever uses the account holds this lock, also while the service is asked.
    BreakableMutex account_lock {};
    Account account { web_service };

    ManagedStorage managed_storage { AuthorizationStore(data_folder / managed_workspaces_name), databases, surroundings.organiser };
    ManagedSession managed {};

    // The last, so that what runs beside the commands ends before anything that it uses.
    DesktopDrawSession session {};
};

// The account, for asking the service in its name. workspace_busy while somebody else uses it.
Result<BreakableMutex::Lock> use_account(ApplicationState&);

// Ends what runs beside the commands for the workspace, and closes it. Its database is one whole file then, with all that was
// saved, and may be copied at once.
Result<> close_workspace(ApplicationState&, WorkspaceSessionClaim&);

// For a page that is gone: does the same with whatever is open, as soon as no command runs in it. What could not be ended cleanly
// keeps nothing open, since nobody is there to try again.
void abandon_workspace(ApplicationState&);
