#pragma once

#include "roster/OpenCompetition.h"
#include "session/ApplicationState.h"
#include "workspace/SavedFiles.h"

// What a command is called with. The type that its function takes first says how much of this the command needs; it is
// taken in the order of these types before the function is called, and given back after it.

// The state of the program alone. The command asks the page for an epoch itself if it touches the workspace.
struct ApplicationCall {
    ApplicationState& state;

    static Result<ApplicationCall> open(ApplicationState& state, std::optional<CommandScope>) { return ApplicationCall { state }; }
};

// The page's workspace, which nobody replaces meanwhile.
struct ScopedCall : ApplicationCall {
    CommandScope scope;

    // The folder of the open workspace, or the program's data folder when none is open.
    std::filesystem::path const& folder() const { return scope.folder() ? *scope.folder() : state.data_folder; }
    std::filesystem::path database_path() const { return workspace_database_in(folder()); }

    static Result<ScopedCall> open(ApplicationState& state, std::optional<CommandScope> scope) { return ScopedCall { { state }, std::move(*scope) }; }
};

// And a connection to its database.
struct WorkspaceCall : ScopedCall {
    BorrowedDatabase database;

    static Result<WorkspaceCall> open(ApplicationState&, std::optional<CommandScope>);
};

// And the open competition, which no other command works with meanwhile. draw_locked when none is open.
struct SessionCall : WorkspaceCall {
    DesktopDrawSession::Hold session;
    OpenCompetition competition { session.competition_in(database) };

    SessionCall(WorkspaceCall&& call, DesktopDrawSession::Hold&& hold)
        : WorkspaceCall(std::move(call))
        , session(std::move(hold))
    {
    }
    // The competition refers to the database beside it.
    SessionCall(SessionCall&& other)
        : SessionCall(std::move(other), std::move(other.session))
    {
    }

    static Result<SessionCall> open(ApplicationState&, std::optional<CommandScope>);
};

// A WorkspaceCall of commands that make or fill the workspace in the data folder itself: workspace_changed while another
// one is open.
struct DefaultWorkspaceCall : WorkspaceCall {
    static Result<> check(CommandScope const&);
    static Result<DefaultWorkspaceCall> open(ApplicationState&, std::optional<CommandScope>);
};

// Shows a folder beside the database of the open competition. The file manager may take its time, and nobody waits for it but
// this command: the call gives everything back before.
Result<> show_saved_files(ScopedCall&, SavedFileFolder const&);
