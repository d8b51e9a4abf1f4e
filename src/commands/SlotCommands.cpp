/*
 * Lists the workspace slots and makes one of them the page's workspace, be it an existing slot,
 * one imported from a package or one restored from a backup. The opening commands first claim a
 * workspace, then open or create the slot, and give both to switch_to_slot, which opens the
 * session and commits the claim. The epoch from that commit goes back to the page with the summary
 * and the roster.
 */
#include <algorithm>
#include <iterator>

#include "backup/DesktopBackup.h"
#include "catalog/WorkspaceCatalog.h"
#include "commands/CommandTable.h"
#include "commands/Inputs.h"

namespace commands {

namespace {

// A slot that has become the page's workspace.
struct WorkspaceSlotOpening {
    std::string slot_id;
    // What the commit of the claim returned.
    std::string epoch;
    WorkspaceSummary status;
    DesktopRoster roster;

    static json::Table const fields;
};

constexpr json::Field opening_fields[] {
    json::field<&WorkspaceSlotOpening::slot_id>("slotId"),
    json::field<&WorkspaceSlotOpening::epoch>("epoch"),
    json::field<&WorkspaceSlotOpening::status>("status"),
    json::field<&WorkspaceSlotOpening::roster>("roster"),
};
json::Table const WorkspaceSlotOpening::fields { "WorkspaceSlotOpening", json::closed, opening_fields };

// Whatever fails before the end, the page keeps the workspace that it had.
Result<WorkspaceSlotOpening> switch_to_slot(ApplicationState& state, WorkspaceSessionClaim claim, Result<OpenedWorkspaceSlot> opened)
{
    // The slot was opened by the caller under the claim, and its failure is looked at here, before
    // the sessions are touched.
    auto slot = TRY(std::move(opened));
    auto folder = TRY(resolve_workspace_slot(state.data_folder, slot.id));
    // Reopening the same workspace leaves the background sessions running.
    if (!claim.is_reopening())
        TRY(state.session.stop_background_sessions());
    TRY(state.session.open(slot.roster, state.databases, workspace_database_in(folder)));
    // Committed only after the session has opened, so a slot whose session fails gets no epoch.
    auto epoch = TRY(claim.commit(folder));
    state.session.read_journals_ahead(state.databases, workspace_database_in(folder));
    // The parts are moved out last: the id was needed for the folder, and the roster for the
    // session.
    return WorkspaceSlotOpening { std::move(slot.id), std::move(epoch), std::move(slot.status), std::move(slot.roster.roster) };
}

Result<std::vector<WorkspaceSlotSummary>> list_workspace_slots(ApplicationCall& call)
{
    return ::list_workspace_slots(call.state.data_folder);
}

// Also of the copies on loan, as far as these can be read.
Result<std::vector<CopyDates>> list_copy_dates(ApplicationCall& call)
{
    auto dates = TRY(::list_copy_dates(call.state.data_folder));
    // A failure to list the lent copies is passed over and leaves the dates of the own slots,
    // whereas a failure to list those fails the command.
    if (auto lent = list_managed_copy_dates(call.state.managed_storage))
        std::ranges::move(*lent, std::back_inserter(dates));
    return dates;
}

Result<std::vector<WorkspaceSlotMatch>> find_workspace_slots_by_code(ApplicationCall& call, std::string const& transfer_code)
{
    return ::find_workspace_slots_by_code(call.state.data_folder, transfer_code);
}

Result<WorkspaceSlotOpening> open_workspace_slot(ApplicationCall& call, std::string const& id, std::string const& transfer_code)
{
    auto& state = call.state;
    // The slot is known beforehand, so the claim is made for its path. Import and restore have no
    // slot yet and claim the current workspace instead.
    auto claim = TRY(state.scopes.claim_workspace_with_path(TRY(resolve_workspace_slot(state.data_folder, id))));
    return switch_to_slot(state, std::move(claim), ::open_workspace_slot(state.databases, state.data_folder, id, transfer_code));
}

Result<WorkspaceSlotOpening> import_workspace_slot(ApplicationCall& call, std::string const& package, std::string const& transfer_code)
{
    auto& state = call.state;
    // Taken in a statement of its own, so it is certain to come before the import.
    auto claim = TRY(state.scopes.claim_current_workspace());
    return switch_to_slot(state, std::move(claim), ::import_workspace_slot(state.databases, state.data_folder, package, transfer_code));
}

Result<OpenedWorkspaceSlot> restore_into_new_slot(ApplicationState& state, ByteView backup, std::string_view transfer_code)
{
    // Held until the function returns, so it covers the whole making of the slot.
    auto lock = TRY(acquire_catalog_lock(state.data_folder));
    // The callback fills the database of the new slot from the backup; if that fails, the error
    // reaches switch_to_slot as the result of opening.
    return create_staged_slot(state.databases, state.data_folder, [&](Connection& database) {
        return restore_desktop_backup_file(database, backup, decode_transfer_code(transfer_code), DesktopBackupKind::Workspace);
    });
}

Result<WorkspaceSlotOpening> restore_workspace_slot(ApplicationCall& call, BackupFile const& file, TransferCodeHeader const& transfer_code)
{
    auto& state = call.state;
    auto claim = TRY(state.scopes.claim_current_workspace());
    return switch_to_slot(state, std::move(claim), restore_into_new_slot(state, file.bytes, transfer_code.text));
}

constexpr Command slot_commands[] {
    command<list_workspace_slots>("list_workspace_slots"),
    command<list_copy_dates>("list_copy_dates"),
    command<find_workspace_slots_by_code>("find_workspace_slots_by_code", { "transferCode" }),
    command<open_workspace_slot>("open_workspace_slot", { "slotId", "transferCode" }),
    command<import_workspace_slot>("import_workspace_slot", { "packageText", "transferCode" }),
    command<restore_workspace_slot>("restore_workspace_slot"),
};

}

}

std::span<Command const> slot_commands()
{
    return commands::slot_commands;
}
