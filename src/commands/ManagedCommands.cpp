/*
 * Gives the page the commands for managed workspaces: listing, preparing, opening, renewing,
 * handing over, backing up, restoring and updating the roster. The functions here check and
 * convert the inputs, then leave the work to functions that take the application state or its
 * managed storage. Where that work yields access to a slot, code_status_of reduces it to what the
 * page is told. Except for the backup, they take an ApplicationCall rather than a call bound to a
 * workspace; those that concern the open one ask for its epoch instead.
 */
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "commands/ManagedCopy.h"
#include "loans/CopyOpening.h"
#include "loans/Lending.h"
#include "loans/NewerRoster.h"
#include "managed/ManagedBackup.h"

namespace commands {

namespace {

Result<std::vector<ManagedWorkspaceEntry>> list_managed_workspaces(ApplicationCall& call)
{
    return list_managed_slots(call.state.managed_storage);
}

// Without an organiser to ask, the account prepares nothing.
Result<bool> can_prepare_managed_workspaces(ApplicationCall& call)
{
    return call.state.managed_storage.gates.is_known;
}

Result<std::string> generate_managed_operator_code(ApplicationCall& call)
{
    // The leading :: names the function outside this namespace that does the work and shares the
    // name of the command; the same holds for the other calls written so below.
    return ::generate_managed_operator_code(call.state);
}

Result<ManagedOperatorCodeStatus> prepare_managed_workspace(ApplicationCall& call, std::string const& competition_id, std::string const& channel_name, std::optional<std::string> const& operator_code)
{
    auto const competition = Uuid::parse_any_form(competition_id);
    auto const channel = find_by_name<Channel>(channel_name);
    // An identifier that does not parse and an unknown channel get the same refusal, and both are
    // found before anything is prepared.
    if (!competition || !channel)
        return fail(ErrorCode::managed_access_denied);
    return code_status_of(TRY(::prepare_managed_workspace(call.state, *competition, *channel, operator_code)));
}

Result<ManagedWorkspaceOpening> open_managed_workspace(ApplicationCall& call, std::string const& slot_id, std::string const& operator_code)
{
    return ::open_managed_workspace(call.state, slot_id, operator_code);
}

// A call without the epoch header is refused before this runs; whether the epoch is that of the
// open workspace is left to the called function, which gets the text.
Result<ManagedWorkspaceState> refresh_managed_workspace(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    return ::refresh_managed_workspace(call.state, epoch.text);
}

Result<ManagedOperatorCodeStatus> renew_managed_workspace(ApplicationCall& call, std::string const& slot_id, std::string const& operator_code)
{
    return code_status_of(TRY(::renew_managed_workspace(call.state, slot_id, operator_code)));
}

// Works on the open workspace, named by its epoch, while resuming a handoff names a slot and needs
// the previous operator code as well.
Result<ManagedOperatorCodeStatus> accept_managed_workspace_handoff(ApplicationCall& call, std::optional<std::string> const& operator_code, RequiredWorkspaceEpoch const& epoch)
{
    return code_status_of(TRY(::accept_managed_workspace_handoff(call.state, epoch.text, operator_code)));
}

Result<ManagedOperatorCodeStatus> resume_managed_workspace_handoff(ApplicationCall& call, std::string const& slot_id, std::string const& previous_operator_code, std::optional<std::string> const& operator_code)
{
    return code_status_of(TRY(::resume_managed_workspace_handoff(call.state, slot_id, previous_operator_code, operator_code)));
}

Result<SavedFileLocation> save_managed_workspace_backup(ScopedCall& call)
{
    // Kept in a local variable, so the check and the backup below use the same copy even if
    // another command changes the open one meanwhile.
    auto const copy = call.state.managed.open_copy();
    if (!copy)
        return fail(ErrorCode::managed_access_denied);
    // The call belongs to one workspace folder, and the open copy may be another's by now. Without
    // this comparison the backup could be of a workspace that the page does not show.
    if (copy->slot->folder != call.folder())
        return fail(ErrorCode::workspace_changed);
    return write_managed_backup(call.state.managed_storage, *copy->slot);
}

using SlotId = TextHeader<"x-trevalon-slot-id", ErrorCode::backup_invalid>;
using OperatorCodeHeader = TextHeader<"x-trevalon-operator-code", ErrorCode::managed_operator_code_invalid>;
using RestoreConfirmation = TextHeader<"x-trevalon-restore-confirmation", ErrorCode::backup_invalid>;

// The file is the body of the call, so the slot and the operator code travel in headers. An empty
// file or one above 64 MiB, 64 << 20 = 67108864 bytes, is refused with backup_invalid before this
// runs.
Result<ManagedRestorePreview> preview_managed_workspace_restore(ApplicationCall& call, BackupFile const& file, SlotId const& slot_id, OperatorCodeHeader const& operator_code)
{
    // Not used again by name, but it must live until the return: the claim on the current
    // workspace lasts while the preview is made. If it can't be had, the file is not looked at.
    auto const claim = TRY(call.state.scopes.claim_current_workspace());
    return preview_managed_restore(call.state.managed_storage, slot_id.text, operator_code.text, file.bytes);
}

// Takes what the preview takes and a confirmation besides, which must be 1 to 128 visible
// characters; restore_managed_backup gets its text to judge.
Result<ManagedOperatorCodeStatus> restore_managed_workspace_backup(ApplicationCall& call, BackupFile const& file, SlotId const& slot_id, OperatorCodeHeader const& operator_code, RestoreConfirmation const& confirmation)
{
    // Held through the whole restore, as in the preview. The preview's claim ended with its own
    // call, so the workspace has to be claimed anew.
    auto const claim = TRY(call.state.scopes.claim_current_workspace());
    return code_status_of(TRY(restore_managed_backup(call.state.managed_storage, slot_id.text, operator_code.text, file.bytes, confirmation.text)));
}

Result<DesktopRosterUpdatePreview> prepare_managed_roster_update(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    return ::prepare_managed_roster_update(call.state, epoch.text);
}

// The token and the operator code are named arguments, the epoch comes from its header, and all
// three go on together with the state.
Result<ManagedOperatorCodeStatus> apply_managed_roster_update(ApplicationCall& call, std::string const& token, std::string const& operator_code, RequiredWorkspaceEpoch const& epoch)
{
    return code_status_of(TRY(::apply_managed_roster_update(call.state, epoch.text, token, operator_code)));
}

// Only parameters that the page sends as named arguments are listed in braces. Those with a
// take_from of their own, from a header or the body, are left out:
// restore_managed_workspace_backup takes four inputs and lists none. A new named parameter needs
// its name here, at the same place in the order.
constexpr Command managed_commands[] {
    command<list_managed_workspaces>("list_managed_workspaces"),
    command<can_prepare_managed_workspaces>("can_prepare_managed_workspaces"),
    command<generate_managed_operator_code>("generate_managed_operator_code"),
    command<prepare_managed_workspace>("prepare_managed_workspace", { "competitionId", "channel", "operatorCode" }),
    command<open_managed_workspace>("open_managed_workspace", { "slotId", "operatorCode" }),
    command<refresh_managed_workspace>("refresh_managed_workspace"),
    command<renew_managed_workspace>("renew_managed_workspace", { "slotId", "operatorCode" }),
    command<accept_managed_workspace_handoff>("accept_managed_workspace_handoff", { "operatorCode" }),
    command<resume_managed_workspace_handoff>("resume_managed_workspace_handoff", { "slotId", "previousOperatorCode", "operatorCode" }),
    command<save_managed_workspace_backup>("save_managed_workspace_backup", ManagedAccess::Backup),
    command<preview_managed_workspace_restore>("preview_managed_workspace_restore"),
    command<restore_managed_workspace_backup>("restore_managed_workspace_backup"),
    command<prepare_managed_roster_update>("prepare_managed_roster_update"),
    command<apply_managed_roster_update>("apply_managed_roster_update", { "token", "operatorCode" }),
};

}

}

std::span<Command const> managed_commands()
{
    return commands::managed_commands;
}
