#include "backup/DesktopBackup.h"
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "draw/DrawCoordination.h"
#include "lan/LanAddress.h"
#include "reserve/ReserveFiles.h"

// The role of the coordinator of start orders on its way to the reserve and back (coordination/DrawRoles.h). Every command
// keeps the session, so that one step is taken at a time.

namespace commands {

namespace {

// Whether the operator has said that whoever had the role is off or cut off from the network.
struct IsolationHeader {
    bool is_confirmed;

    static Result<IsolationHeader> take_from(Call const& call)
    {
        auto const text = read_text_header(call, "x-trevalon-isolated", ErrorCode::draw_confirmation_required);
        return IsolationHeader { text && *text == "yes" };
    }
};

// This computer's copy of the coordinator's workspace.
struct ReserveCopy {
    ReserveCopy(BorrowedDatabase borrowed, OpenRoster const& roster)
        : database(std::move(borrowed))
        , competition(database, roster)
    {
    }
    ReserveCopy(ReserveCopy const&) = delete;

    BorrowedDatabase database;
    OpenCompetition competition;
};

// draw_unavailable when there is none.
Result<std::unique_ptr<ReserveCopy>> open_reserve_copy(SessionCall& call)
{
    auto const path = TRY(locate_reserve_copy(call.database_path()));
    return std::make_unique<ReserveCopy>(TRY(call.state.databases.borrow(path)), *call.session);
}

// Null when there is none.
Result<std::unique_ptr<ReserveCopy>> open_any_reserve_copy(SessionCall& call)
{
    return TRY(has_reserve_copy(call.database_path())) ? open_reserve_copy(call) : nullptr;
}

Result<DrawLanFailoverState> get_desktop_draw_lan_failover_state(SessionCall& call)
{
    auto const copy = TRY(open_any_reserve_copy(call));
    return read_failover_state(call.competition, copy ? &copy->competition : nullptr);
}

Result<> ensure_nobody_coordinates(SessionCall& call, char const* refusal)
{
    if (call.state.session.draw_coordinator.endpoint())
        return fail(draw_lan_conflict(refusal));
    return {};
}

Result<> ensure_role_can_move(SessionCall& call)
{
    return ensure_nobody_coordinates(call, "Остановите текущий сеанс стартов перед передачей журнала.");
}

Result<DrawLanFailoverState> prepare_desktop_draw_lan_reserve(SessionCall& call, BackupFile const& file)
{
    constexpr auto refusal = "Подготовьте резерв на отдельном компьютере с остановленным координатором.";
    TRY(ensure_nobody_coordinates(call, refusal));
    auto const lock = TRY(lock_draw_lan_coordinator_file(call.database));
    auto const failover = TRY(read_draw_lan_failover(call.competition));
    if (failover && failover->mode == DrawLanFailoverMode::Proxied)
        return fail(draw_lan_conflict(refusal));
    TRY(ensure_no_reserve_copy(call.database_path()));
    TRY(prepare_reserve(call.competition, call.database_path(), file.bytes));
    return get_desktop_draw_lan_failover_state(call);
}

Result<DrawLanEndpoint> start_desktop_draw_lan_relay(ScopedCall& call, std::string const& address)
{
    auto const endpoint = TRY(parse_draw_lan_address(address));
    auto const session = TRY(call.state.session.hold());
    auto const copy = TRY(locate_reserve_copy(call.database_path()));
    return call.state.session.draw_coordinator.start({ call.state.databases, copy, *session }, endpoint, DrawLanMode::Relay);
}

Result<DrawLanEndpoint> start_desktop_draw_lan_protected(ScopedCall& call, std::string const& address, std::string const& reserve_address, std::string const& reserve_code)
{
    auto const endpoint = TRY(parse_draw_lan_address(address));
    DrawLanReserveAddress const reserve { TRY(parse_draw_lan_address(reserve_address)), reserve_code };
    auto const session = TRY(call.state.session.hold());
    // Once the role has come back from a reserve, the journal is in the copy.
    auto database = call.database_path();
    if (TRY(has_reserve_copy(database)))
        database = TRY(locate_reserve_copy(database));
    if (reserve.address == endpoint)
        return fail(draw_lan_conflict("Укажите IPv4-адрес другого компьютера для резерва."));
    return call.state.session.draw_coordinator.start({ call.state.databases, database, *session }, endpoint, DrawLanMode::Protected, reserve);
}

Result<DrawLanEndpoint> promote_desktop_draw_lan_reserve(ScopedCall& call, std::string const& address, bool isolated_confirmed)
{
    auto const endpoint = TRY(parse_draw_lan_address(address));
    if (!isolated_confirmed)
        return fail(WorkspaceError(ErrorCode::draw_confirmation_required, "Подтвердите, что прежний координатор остановлен или отключён от локальной сети."));
    auto const session = TRY(call.state.session.hold());
    auto const copy = TRY(locate_reserve_copy(call.database_path()));
    return call.state.session.draw_coordinator.start({ call.state.databases, copy, *session }, endpoint, DrawLanMode::Promoted);
}

Result<SavedFileLocation> save_desktop_draw_lan_reserve_backup(SessionCall& call)
{
    auto const copy = TRY(open_reserve_copy(call));
    return write_reserve_journal_copy(copy->competition, call.folder());
}

Result<DrawLanFailoverState> restore_desktop_draw_lan_reserve_backup(ScopedCall& scoped, BackupFile const& file, IsolationHeader const& isolation)
{
    if (!isolation.is_confirmed)
        return fail(WorkspaceError(ErrorCode::draw_confirmation_required, "Подтвердите, что прежний координатор и резерв остановлены или отключены от локальной сети."));
    auto call = TRY(SessionCall::open(scoped.state, std::move(scoped.scope)));
    TRY(ensure_nobody_coordinates(call, "Остановите локальный сеанс стартов перед восстановлением резерва."));
    auto const lock = TRY(lock_draw_lan_coordinator_file(call.database));
    TRY(ensure_no_reserve_copy(call.database_path()));
    TRY(restore_reserve(call.competition, call.database_path(), file.bytes));
    call.session.renew_draw_clients();
    return get_desktop_draw_lan_failover_state(call);
}

Result<std::string> request_desktop_draw_lan_return(SessionCall& call)
{
    TRY(ensure_role_can_move(call));
    auto const lock = TRY(lock_draw_lan_coordinator_file(call.database));
    auto const copy = TRY(open_any_reserve_copy(call));
    if (!copy)
        return request_draw_lan_return(call.competition);
    auto const copy_lock = TRY(lock_draw_lan_coordinator_file(copy->database));
    return request_draw_lan_return(copy->competition);
}

Result<SavedFileLocation> release_desktop_draw_lan_return(ScopedCall& scoped, std::string const& request, bool confirmed)
{
    if (!confirmed)
        return fail(WorkspaceError(ErrorCode::draw_confirmation_required, "Подтвердите завершение записи на резервном координаторе."));
    auto call = TRY(SessionCall::open(scoped.state, std::move(scoped.scope)));
    TRY(ensure_role_can_move(call));
    auto const copy = TRY(open_reserve_copy(call));
    auto const lock = TRY(lock_draw_lan_coordinator_file(copy->database));
    TRY(release_draw_lan_return(copy->competition, request));
    return write_desktop_backup_file(copy->competition, call.folder(), DesktopBackupKind::Return);
}

Result<DrawLanFailoverState> receive_desktop_draw_lan_return(SessionCall& call, BackupFile const& file)
{
    TRY(ensure_role_can_move(call));
    auto const lock = TRY(lock_draw_lan_coordinator_file(call.database));
    {
        auto const copy = TRY(open_any_reserve_copy(call));
        std::optional<FileLock> copy_lock;
        if (copy)
            copy_lock.emplace(TRY(lock_draw_lan_coordinator_file(copy->database)));
        TRY(receive_returned_role(call.competition, copy ? &copy->competition : nullptr, call.database_path(), file.bytes));
    }
    call.session.renew_draw_clients();
    return get_desktop_draw_lan_failover_state(call);
}

Result<SavedFileLocation> save_desktop_draw_lan_rearm(SessionCall& call)
{
    TRY(ensure_role_can_move(call));
    auto const lock = TRY(lock_draw_lan_coordinator_file(call.database));
    auto const failover = TRY(read_draw_lan_failover(call.competition));
    if (!failover || failover->mode != DrawLanFailoverMode::Proxied)
        return fail(draw_lan_conflict("Повторная подготовка доступна на основном компьютере после возврата роли."));
    auto const copy = TRY(open_reserve_copy(call));
    auto const copy_lock = TRY(lock_draw_lan_coordinator_file(copy->database));
    TRY(save_draw_lan_rearm(copy->competition));
    return write_desktop_backup_file(copy->competition, call.folder(), DesktopBackupKind::Rearm);
}

Result<DrawLanFailoverState> receive_desktop_draw_lan_rearm(SessionCall& call, BackupFile const& file)
{
    TRY(ensure_role_can_move(call));
    auto const lock = TRY(lock_draw_lan_coordinator_file(call.database));
    auto const copy = TRY(open_reserve_copy(call));
    auto const copy_lock = TRY(lock_draw_lan_coordinator_file(copy->database));
    TRY(receive_rearm_file(call.competition, copy->competition, file.bytes));
    call.session.renew_draw_clients();
    return read_failover_state(call.competition, &copy->competition);
}

constexpr Command reserve_commands[] {
    command<get_desktop_draw_lan_failover_state>("get_desktop_draw_lan_failover_state"),
    command<prepare_desktop_draw_lan_reserve>("prepare_desktop_draw_lan_reserve"),
    command<start_desktop_draw_lan_relay>("start_desktop_draw_lan_relay", { "address" }),
    command<start_desktop_draw_lan_protected>("start_desktop_draw_lan_protected", { "address", "reserveAddress", "reserveCode" }),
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
