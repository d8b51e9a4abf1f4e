/*
 * Runs the page's account commands against the one Account in the program's state, under a lock
 * that can break. Commands that ask take the path through ask_account, which tries the lock and
 * gives up when it is held. Commands that change who is signed in go through change_account, which
 * waits for the lock and closes the managed workspace before the account is touched. Trouble with
 * the lock or with closing reaches the page as an AccountError.
 */
#include "commands/CommandTable.h"
#include "loans/CopyOpening.h"

namespace commands {

namespace {

// Only workspace_busy can still be told apart afterwards; every other code becomes Unavailable.
AccountError account_error_of(WorkspaceError const& error)
{
    return error.code == ErrorCode::workspace_busy ? AccountError::Busy : AccountError::Unavailable;
}

// Does something with the account, which nobody else uses meanwhile. An exception breaks its lock, since nobody knows then who
// is signed in.
template<typename Operation>
auto with_account(ApplicationState& state, Result<BreakableMutex::Lock> (BreakableMutex::*take_lock)(), Operation operation) -> decltype(operation(state.account))
try {
    // The caller picks try_lock or lock, and so whether to fail at once or to wait. The lock is a
    // local of the function's try block, so an exception destroys it before the handler runs.
    auto lock = (state.account_lock.*take_lock)();
    if (!lock)
        return fail(account_error_of(lock.error()));
    return operation(state.account);
} catch (std::exception const&) {
    return fail(AccountError::Unavailable);
}

// For what tells or uses who is signed in. Busy while the service is being asked.
template<typename Operation>
auto ask_account(ApplicationCall& call, Operation operation)
{
    return with_account(call.state, &BreakableMutex::try_lock, operation);
}

// For what changes who is signed in. Waits for its turn, and closes the workspace that belongs to the account.
template<typename Operation>
auto change_account(ApplicationCall& call, Operation operation)
{
    // The return type is spelled out because the two returns differ in type: one is a bare
    // failure, the other the operation's own result.
    return with_account(call.state, &BreakableMutex::lock, [&](Account& account) -> decltype(operation(account)) {
        // The account lock is already held here, so nobody can sign in or out between the closing
        // and the operation. If the closing fails, the operation is not run.
        if (auto closed = close_managed_workspace(call.state); !closed)
            return fail(account_error_of(closed.error()));
        return operation(account);
    });
}

using AccountAnswer = Account::Result<DesktopAccountStatus>;

AccountAnswer get_desktop_account(ApplicationCall& call)
{
    // with_account takes its return type from this function and must be able to return a failure
    // through it, hence the explicit AccountAnswer.
    return ask_account(call, [](Account& account) -> AccountAnswer { return account.status(); });
}

AccountAnswer login_desktop_account(ApplicationCall& call, std::string const& channel, std::string const& email, std::string const& password)
{
    return change_account(call, [&](Account& account) { return account.log_in(channel, email, password); });
}

AccountAnswer complete_desktop_account_second_factor(ApplicationCall& call, std::string const& code, bool is_recovery_code)
{
    return change_account(call, [&](Account& account) { return account.pass_second_factor(code, is_recovery_code); });
}

AccountAnswer refresh_desktop_account(ApplicationCall& call)
{
    return ask_account(call, [](Account& account) { return account.refresh(); });
}

AccountAnswer logout_desktop_account(ApplicationCall& call)
{
    return change_account(call, [](Account& account) -> AccountAnswer { return account.log_out(); });
}

Account::Result<DesktopAccountAccess> get_desktop_account_competition_access(ApplicationCall& call, std::string const& competition_id)
{
    // Parsed before the lock is tried, so a malformed identifier is InvalidInput even while the
    // account is busy.
    auto const id = Uuid::parse_any_form(competition_id);
    if (!id)
        return fail(AccountError::InvalidInput);
    return ask_account(call, [&](Account& account) { return account.check_access(*id); });
}

Account::Result<DesktopAccountPackage> download_desktop_account_package(ApplicationCall& call, std::string const& competition_id)
{
    auto const id = Uuid::parse_any_form(competition_id);
    if (!id)
        return fail(AccountError::InvalidInput);
    return ask_account(call, [&](Account& account) { return account.download_package(*id); });
}

constexpr Command account_commands[] {
    // Keys go to parameters by position, not by name: "recovery" fills is_recovery_code.
    // ManagedAccess has no effect on these rows, since an ApplicationCall claims no scope.
    command<get_desktop_account>("get_desktop_account"),
    command<login_desktop_account>("login_desktop_account", { "channel", "email", "password" }),
    command<complete_desktop_account_second_factor>("complete_desktop_account_second_factor", { "code", "recovery" }),
    command<refresh_desktop_account>("refresh_desktop_account"),
    command<logout_desktop_account>("logout_desktop_account"),
    command<get_desktop_account_competition_access>("get_desktop_account_competition_access", { "competitionId" }),
    command<download_desktop_account_package>("download_desktop_account_package", { "competitionId" }),
};

}

}

std::span<Command const> account_commands()
{
    return commands::account_commands;
}
