/*
 * Carries the page's steps for moving the draw coordination between this computer and a reserve.
 * Commands that take a SessionCall have the session from the start, while those with a ScopedCall
 * first check addresses or confirmations and then take it. Steps that bring in a file apply it
 * first and then read the failover state back for the page. The three ways of starting meet in one
 * helper, which differs only by the mode and what goes with it.
 */
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "commands/ReserveDesk.h"
#include "lan/LanAddress.h"

// The role of the coordinator of start orders on its way to the reserve and back (reserve/ReserveSteps.h). Every command keeps
// the session, so that one step is taken at a time.

namespace commands {

namespace {

// Whether the operator has said that whoever had the role is off or cut off from the network.
struct IsolationHeader {
    // False also when the header is missing.
    bool is_confirmed;

    static Result<IsolationHeader> take_from(Call const& call)
    {
        auto const text = read_text_header(call, "x-trevalon-isolated", ErrorCode::draw_confirmation_required);
        // The comparison is exact: "yes" confirms, while "Yes" or "true" does not.
        return IsolationHeader { text && *text == "yes" };
    }
};

Result<DrawLanFailoverState> get_desktop_draw_lan_failover_state(SessionCall& call)
{
    return read_failover_state(desk_of(call));
}

Result<DrawLanFailoverState> prepare_desktop_draw_lan_reserve(SessionCall& call, BackupFile const& file)
{
    TRY(prepare_reserve(desk_of(call), file.bytes));
    // The desk is built again, so the answer is read after the step and shows what it changed.
    return read_failover_state(desk_of(call));
}

// The mode, the addresses and the consent to replace orders come from the caller; this adds what
// the session knows and keeps the session held until start_with_reserve has returned.
Result<DrawLanEndpoint, DrawLanRefusal> start(ScopedCall& call, StartWithReserve start)
{
    auto const session = TRY(call.state.session.hold());
    // Read under the same hold as the start, and set here so that no caller has to supply it.
    start.heard_just_now = session.draw_news()->last_answer();
    return start_with_reserve(call.state.session.draw_coordinator, call.state.databases, call.database_path(), *session, start);
}

Result<DrawLanEndpoint, DrawLanRefusal> start_desktop_draw_lan_relay(ScopedCall& call, std::string const& address)
{
    auto const endpoint = TRY(parse_draw_lan_address(address));
    return start(call, { DrawLanMode::Relay, endpoint });
}

Result<DrawLanEndpoint, DrawLanRefusal> start_desktop_draw_lan_protected(ScopedCall& call, std::string const& address, std::string const& reserve_address, std::string const& reserve_code, std::optional<bool> replace_orders)
{
    // Both addresses are parsed before the session is taken, so a mistyped one costs no wait.
    auto const endpoint = TRY(parse_draw_lan_address(address));
    auto const reserve = TRY(parse_draw_lan_address(reserve_address));
    // A page that leaves replaceOrders out gets false, so replacing orders has to be asked for.
    return start(call, { .mode = DrawLanMode::Protected, .address = endpoint, .reserve = { reserve, reserve_code }, .replace_orders = replace_orders.value_or(false) });
}

Result<DrawLanEndpoint, DrawLanRefusal> promote_desktop_draw_lan_reserve(ScopedCall& call, std::string const& address, bool isolated_confirmed)
{
    // The address is parsed first: with both a bad address and no confirmation, the page hears
    // about the address.
    auto const endpoint = TRY(parse_draw_lan_address(address));
    if (!isolated_confirmed)
        return fail(WorkspaceError(ErrorCode::draw_confirmation_required, "Подтвердите, что прежний координатор остановлен или отключён от локальной сети."));
    return start(call, { DrawLanMode::Promoted, endpoint });
}

Result<SavedFileLocation> save_desktop_draw_lan_reserve_backup(SessionCall& call)
{
    return save_reserve_journal(desk_of(call));
}

Result<DrawLanFailoverState> restore_desktop_draw_lan_reserve_backup(ScopedCall& scoped, BackupFile const& file, IsolationHeader const& isolation)
{
    // Refused before the session is opened and before the file is looked at.
    if (!isolation.is_confirmed)
        return fail(WorkspaceError(ErrorCode::draw_confirmation_required, "Подтвердите, что прежний координатор и резерв остановлены или отключены от локальной сети."));
    // The scope moves into the new call, so from here on the work goes through call and not
    // scoped.
    auto call = TRY(SessionCall::open(scoped.state, std::move(scoped.scope)));
    TRY(restore_reserve(desk_of(call), file.bytes));
    // Follows a restore that succeeded; if restore_reserve fails, the draw clients stay as they
    // were.
    call.session.renew_draw_clients();
    return read_failover_state(desk_of(call));
}

Result<std::string> request_desktop_draw_lan_return(SessionCall& call)
{
    return request_role(desk_of(call));
}

Result<SavedFileLocation> release_desktop_draw_lan_return(ScopedCall& scoped, std::string const& request, bool confirmed)
{
    if (!confirmed)
        return fail(WorkspaceError(ErrorCode::draw_confirmation_required, "Подтвердите завершение записи на резервном координаторе."));
    // Without the confirmation this is not reached, and the scope is still with the caller's call.
    auto call = TRY(SessionCall::open(scoped.state, std::move(scoped.scope)));
    return release_role(desk_of(call), request);
}

Result<DrawLanFailoverState> receive_desktop_draw_lan_return(SessionCall& call, BackupFile const& file)
{
    TRY(receive_role(desk_of(call), file.bytes));
    // As after a restore, the clients are renewed once the role has been received and before the
    // state is read for the page.
    call.session.renew_draw_clients();
    return read_failover_state(desk_of(call));
}

Result<SavedFileLocation> save_desktop_draw_lan_rearm(SessionCall& call)
{
    return save_rearm(desk_of(call));
}

Result<DrawLanFailoverState> receive_desktop_draw_lan_rearm(SessionCall& call, BackupFile const& file)
{
    TRY(receive_rearm(desk_of(call), file.bytes));
    call.session.renew_draw_clients();
    return read_failover_state(desk_of(call));
}

// Files and the isolation header have no names here, so a command that takes just a file is listed
// without arguments.
constexpr Command reserve_commands[] {
    command<get_desktop_draw_lan_failover_state>("get_desktop_draw_lan_failover_state"),
    command<prepare_desktop_draw_lan_reserve>("prepare_desktop_draw_lan_reserve"),
    command<start_desktop_draw_lan_relay>("start_desktop_draw_lan_relay", { "address" }),
    command<start_desktop_draw_lan_protected>("start_desktop_draw_lan_protected", { "address", "reserveAddress", "reserveCode", "replaceOrders" }),
    command<promote_desktop_draw_lan_reserve>("promote_desktop_draw_lan_reserve", { "address", "isolatedConfirmed" }),
    command<save_desktop_draw_lan_reserve_backup>("save_desktop_draw_lan_reserve_backup"),
    command<restore_desktop_draw_lan_reserve_backup>("restore_desktop_draw_lan_reserve_backup"),
    command<request_desktop_draw_lan_return>("request_desktop_draw_lan_return"),
    command<release_desktop_draw_lan_return>("release_desktop_draw_lan_return", { "request", "confirmed" }),
    command<receive_desktop_draw_lan_return>("receive_desktop_draw_lan_return"),
    command<save_desktop_draw_lan_rearm>("save_desktop_draw_lan_rearm"),
    command<receive_desktop_draw_lan_rearm>("receive_desktop_draw_lan_rearm"),
};

}

}

std::span<Command const> reserve_commands()
{
    return commands::reserve_commands;
}
