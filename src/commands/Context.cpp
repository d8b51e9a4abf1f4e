#include "commands/Context.h"

#include "platform/Files.h"

// Only the data folder is made when it is missing. A slot that vanished must not come back as an empty workspace, and a
// link must not lead out of either.
Result<WorkspaceCall> WorkspaceCall::open(ApplicationState& state, std::optional<CommandScope> scope)
{
    auto call = TRY(ScopedCall::open(state, std::move(scope)));
    if (!call.scope.folder())
        TRY(ensure_folder(call.folder()));
    if (!TRY(inspect_plain_file(call.database_path())) && call.scope.folder())
        return fail(ErrorCode::storage_unavailable);
    auto database = TRY(state.databases.borrow(call.database_path()));
    return WorkspaceCall { std::move(call), std::move(database) };
}

Result<SessionCall> SessionCall::open(ApplicationState& state, std::optional<CommandScope> scope)
{
    auto call = TRY(WorkspaceCall::open(state, std::move(scope)));
    auto session = TRY(state.session.hold());
    return SessionCall { std::move(call), std::move(session) };
}

Result<> DefaultWorkspaceCall::check(CommandScope const& scope)
{
    return scope.folder() ? fail(ErrorCode::workspace_changed) : Result<> {};
}

Result<DefaultWorkspaceCall> DefaultWorkspaceCall::open(ApplicationState& state, std::optional<CommandScope> scope)
{
    TRY(check(*scope));
    return DefaultWorkspaceCall { TRY(WorkspaceCall::open(state, std::move(scope))) };
}

Result<> show_saved_files(ScopedCall& call, SavedFileFolder const& files)
{
    auto const folder = call.folder();
    TRY(SessionCall::open(call.state, std::move(call.scope)));
    return files.show(folder);
}
