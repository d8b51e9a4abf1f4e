/*
 * Carries out the steps by which the coordinator's role and its journal of start orders move
 * between this computer and its reserve. Most steps first make sure that no coordinator runs here,
 * then take the file locks, open the reserve copy or an arrived file, and change the databases
 * last. Files are unpacked and checked in memory before anything is installed. Where a step
 * changes both the own database and the copy, the own transaction is committed only after the copy
 * is installed. Starting a coordinator goes another way: it first finds out whether somebody else
 * still coordinates, then starts, and then takes over the confirmed orders.
 */
#include "reserve/ReserveSteps.h"

#include "backup/BackupImage.h"
#include "backup/DesktopBackup.h"
#include "draw/CoordinatorClaim.h"

namespace {

constexpr auto role_moves_without_coordinator = "Остановите текущий сеанс стартов перед передачей журнала.";
constexpr auto reserve_is_another_computer = "Подготовьте резерв на отдельном компьютере с остановленным координатором.";

// A coordinator with an endpoint is running. The caller gives the text, since the advice differs
// between preparing a reserve and moving a role.
Result<> ensure_nobody_coordinates(ReserveDesk const& desk, char const* refusal)
{
    if (desk.coordinator.endpoint())
        return fail(draw_lan_conflict(refusal));
    return {};
}

// This computer's copy of the coordinator's workspace.
struct ReserveCopy {
    // The borrowed database has to be declared first, because the competition is built from it.
    // The object cannot be copied or moved, so that reference stays valid.
    BorrowedDatabase database;
    OpenCompetition competition;

    ReserveCopy(BorrowedDatabase borrowed, OpenRoster const& roster)
        : database(std::move(borrowed))
        , competition(database, roster)
    {
    }
    ReserveCopy(ReserveCopy const&) = delete;
};

// draw_unavailable when there is none.
Result<std::unique_ptr<ReserveCopy>> open_copy(ReserveDesk const& desk)
{
    auto const path = TRY(locate_reserve_copy(desk.database));
    return std::make_unique<ReserveCopy>(TRY(desk.databases.borrow(path)), desk.roster);
}

// Null when there is none.
Result<std::unique_ptr<ReserveCopy>> open_any_copy(ReserveDesk const& desk)
{
    // A failure to find out is passed on and does not count as having no copy.
    return TRY(has_reserve_copy(desk.database)) ? open_copy(desk) : nullptr;
}

// No copy means no lock, which is a success. The caller must keep the returned lock in a variable
// for as long as it works with the copy.
Result<std::optional<FileLock>> lock_copy(std::unique_ptr<ReserveCopy> const& copy)
{
    return copy ? std::optional(TRY(lock_draw_lan_coordinator_file(copy->database))) : std::nullopt;
}

// The workspace in a file, in memory, where nothing is left of it when it is refused.
struct ArrivedWorkspace {
    // Database and roster come before the competition that is built from them, and the object
    // lives behind a unique_ptr, so neither changes its address.
    Connection database;
    OpenRoster open;
    OpenCompetition competition { database, open };

    ArrivedWorkspace(Connection database, OpenRoster open)
        : database(std::move(database))
        , open(std::move(open))
    {
    }
    ArrivedWorkspace(ArrivedWorkspace const&) = delete;
};

// The schema is created first, as the backup is restored into existing tables. The own key opens
// the file, but that alone is not enough: roster and package digest must also equal the own ones,
// otherwise the caller's error is returned.
Result<std::unique_ptr<ArrivedWorkspace>> open_file(OpenCompetition& own, ByteView file, DesktopBackupKind kind, WorkspaceError const& when_of_another)
{
    auto database = TRY(Connection::open_in_memory());
    TRY(run_workspace_migrations(database, 0, workspace_schema_version));
    TRY(execute_batch(database, "PRAGMA foreign_keys = ON"));
    auto opened = TRY(restore_desktop_backup_file(database, file, own.key, kind)).first;
    auto arrived = std::make_unique<ArrivedWorkspace>(std::move(database), std::move(opened));
    if (arrived->open.roster != own.roster || TRY(arrived->competition.package_digest()) != TRY(own.package_digest()))
        return fail(when_of_another);
    return arrived;
}

Result<std::unique_ptr<ArrivedWorkspace>> open_journal(OpenCompetition& own, ByteView file, DesktopBackupKind kind)
{
    return open_file(own, file, kind, draw_lan_conflict("Выберите копию координатора, созданную из того же пакета состава."));
}

// A link counts as present even when its target is missing. The error code is not asked, because
// it may also be set for a file that simply is not there; the type none is what tells that the
// status is unknown.
Result<> ensure_not_there(std::filesystem::path const& copy)
{
    std::error_code error;
    auto const status = std::filesystem::symlink_status(copy, error);
    if (status.type() == std::filesystem::file_type::none)
        return fail(ErrorCode::storage_unavailable);
    if (exists(status))
        return fail(draw_lan_conflict("На этом компьютере уже подготовлен резерв. Сохранённые данные не будут заменены."));
    return {};
}

// A program that was killed may have left the beginnings of a copy.
Result<> remove_unfinished_copies(std::filesystem::path const& folder)
{
    std::error_code error;
    std::vector<std::filesystem::path> unfinished;
    // The error ends this loop as well as the removal below, and either way the result is
    // storage_unavailable.
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (entry->path().filename().native().starts_with(".tmp"))
            unfinished.push_back(entry->path());
    }
    for (auto path = unfinished.begin(); !error && path != unfinished.end(); ++path)
        std::filesystem::remove_all(*path, error);
    return error ? fail(ErrorCode::storage_unavailable) : Result<> {};
}

// Writes the memory database into a pending file in the same folder and gives it its final name
// only when it is complete. Leftovers must be removed before that file is created, or the cleaning
// could take it too.
Result<> install(ArrivedWorkspace& arrived, std::filesystem::path const& database)
{
    auto const copy = reserve_copy_beside(database);
    auto const folder = copy.parent_path();
    TRY_OR(ensure_folder(folder), ErrorCode::backup_writing_failed);
    TRY(remove_unfinished_copies(folder));
    auto const image = TRY_OR(pack_backup_image(arrived.database), ErrorCode::storage_unavailable);
    auto file = TRY(PendingFile::create(folder));
    TRY(file.append(image));
    // Asked again this late because the callers' own check was made before the file was unpacked.
    TRY(ensure_not_there(copy));
    return file.publish(copy.filename());
}

// Who has just answered this computer as the coordinator, when it is to go on by its role.
enum class HeardCoordinator {
    OwnMain, // which is broken now: every order from there is in the reserve's journal
    WithSameJournal, // and newer orders, which only a file brings back
    WithOtherOrders, // which may give way to those of the journal
    WithoutOtherOrders,
};

// Goes from the most certain answer to the least. First it rules out the computer's own broken
// partner, then a coordinator with the same journal, and what remains is split by whether going on
// here could cost orders. Own and journal may differ: the first is this computer's workspace, the
// second the one it would coordinate with.
Result<HeardCoordinator> recognise_coordinator(DrawLanClient::Answer const& heard, DrawLanCoordinator const& coordinator, OpenCompetition& own, OpenCompetition& journal, DrawLanReserve const& role, DrawLanMode mode)
{
    auto const& line = heard.line;
    bool const is_main_with_role = role.state == DrawLanReserveState::Promoted && TRY(read_proxied_draw_lan_failover(own));
    if (!is_main_with_role) { // else there is no other main computer to be heard, or to get the role back
        // The same id means the same line of orders. A coordinator that sent no line at all is
        // never of the line, but may still be the main computer below.
        bool const is_of_line = line && line->id == role.proof.coordinator_id;
        // The main computer tells only what it has just got from here.
        bool const may_be_main = !line || ((is_of_line || !line->id) && coordinator.relayed_at() >= line->asked_at);
        // All three must hold. Even a likely main computer is not waved through while the journal
        // lacks an order that this computer has already received, since going on would then lose
        // it.
        if (mode == DrawLanMode::Promoted && may_be_main && TRY(find_missing_orders(journal, own)) == MissingOrders::None)
            return HeardCoordinator::OwnMain;
        if (is_of_line)
            return HeardCoordinator::WithSameJournal;
    }
    // Its orders may be newer also where nobody here has taken them yet.
    bool const lacks_its_orders = line && line->id && TRY(has_orders_of_other_lines(own, line->id));
    // Either sign is enough: orders here that belong to another line than the one heard, or orders
    // that the journal would replace. The second question is asked only when the first says no.
    bool const costs_orders = lacks_its_orders || !TRY(find_orders_at_stake(own, &journal)).empty();
    // The caller refuses in both cases; the difference only decides whether the user is warned
    // that orders may change.
    return costs_orders ? HeardCoordinator::WithOtherOrders : HeardCoordinator::WithoutOtherOrders;
}

// Every start by a role asks here, unless the reserve only receives. It goes on with its journal without a question, and so nobody but
// its partner may still answer this computer as the coordinator.
Result<> ensure_nobody_else_coordinates(DrawLanCoordinator const& coordinator, CompetitionHandle const& here, CompetitionHandle const& coordinated, StartWithReserve const& start)
{
    auto own = TRY(here.open_step());
    auto journal = TRY(coordinated.open_step());
    // Comes first, so a workspace that cannot start in this mode is refused before anybody asks
    // about other computers.
    TRY(check_draw_lan_start(journal, start.mode));
    auto const role = TRY(read_draw_lan_failover(journal));
    auto const& heard = start.heard_just_now;
    // An answer from this computer's own address or from its chosen reserve is no sign of another
    // coordinator.
    bool const has_heard_another = heard && heard->from != start.address && heard->from != start.reserve.address;
    // Without a reserve role there is no journal to compare, so the general rule decides, with the
    // heard address if there is one.
    if (!role)
        return ensure_no_other_coordinator(own, start.address, has_heard_another ? std::optional(heard->from) : std::nullopt);
    if (!has_heard_another)
        return {};

    // Only the own main computer lets the start go on; each other case is a refusal with its own
    // advice.
    switch (TRY(recognise_coordinator(*heard, coordinator, own, journal, *role, start.mode))) {
    case HeardCoordinator::OwnMain:
        return {};
    case HeardCoordinator::WithSameJournal:
        return fail(draw_lan_conflict("Этот компьютер только что получал старты от другого координатора. Координатор стартов должен быть один: продолжайте с тем или остановите его и, если он работал без резерва, верните роль основному компьютеру файлом передачи."));
    case HeardCoordinator::WithOtherOrders:
        return fail(draw_lan_conflict("Этот компьютер только что получал старты от другого координатора. Координатор стартов должен быть один: продолжайте с тем или остановите его и через 10 секунд запустите этот. Порядки того координатора тогда могут смениться."));
    case HeardCoordinator::WithoutOtherOrders:
        return fail(draw_lan_conflict("Этот компьютер только что получал старты от другого координатора. Координатор стартов должен быть один: продолжайте с тем или остановите его и через 10 секунд запустите этот."));
    }
    __builtin_unreachable();
}

// This computer follows nobody any more, and shows what is confirmed there.
Result<> go_by_orders_of(CompetitionHandle const& coordinated, CompetitionHandle const& here)
{
    auto own = TRY(here.open_step());
    auto workspace = TRY(coordinated.open_step());
    // Covers the orders alone. The followed coordinator is cleared after the commit, so a failure
    // there cannot undo the orders.
    auto transaction = TRY(Transaction::begin(own.database));
    TRY(keep_confirmed_orders(own, workspace));
    TRY(transaction.commit());
    // Else a program that is killed before its page does so goes back to the one whose role it has taken. Where it fails, the page tries again.
    (void)keep_followed_coordinator(own, {});
    return {};
}

}

// The copy may be absent, and both calls then get a null journal. The orders at stake are added
// afterwards, as the inner overload is asked only for the state of the role.
Result<DrawLanFailoverState> read_failover_state(ReserveDesk const& desk)
{
    auto const copy = TRY(open_any_copy(desk));
    auto* const journal = copy ? &copy->competition : nullptr;
    auto state = TRY(read_failover_state(desk.own, journal));
    state.orders_at_stake = TRY(find_orders_at_stake(desk.own, journal));
    return state;
}

// The own database goes first: the copy is opened only when no role is recorded there. Without a
// role in either place the result is empty.
Result<std::optional<std::string>> read_bound_line(ReserveDesk const& desk)
{
    auto reserve = TRY(read_draw_lan_failover(desk.own));
    if (!reserve) {
        if (auto const copy = TRY(open_any_copy(desk)))
            reserve = TRY(read_draw_lan_failover(copy->competition));
    }
    return reserve ? std::optional(reserve->proof.coordinator_id) : std::nullopt;
}

// Only a paired role counts, so a reserve that has been promoted is no longer one. With a received
// order its line must be that of the pair; without one, it is enough that no orders of other lines
// are here.
Result<bool> is_reserve_of_followed(ReserveDesk const& desk, std::optional<LanDrawCursor> const& order)
{
    auto const copy = TRY(open_any_copy(desk));
    auto const role = copy ? TRY(read_draw_lan_failover(copy->competition)) : std::nullopt;
    if (!role || role->state != DrawLanReserveState::Paired)
        return false;
    auto const& line_id = role->proof.coordinator_id;
    return order ? order->coordinator_id == line_id : !TRY(has_orders_of_other_lines(desk.own, line_id));
}

// Makes this computer a reserve from an ordinary backup. It refuses while a coordinator runs here,
// when this computer already has a role with a reserve, or when a copy exists. The lock is held to
// the end, so no coordinator can start on the own database in between.
Result<> prepare_reserve(ReserveDesk const& desk, ByteView backup)
{
    TRY(ensure_nobody_coordinates(desk, reserve_is_another_computer));
    auto const lock = TRY(lock_draw_lan_coordinator_file(desk.own.database));
    if (TRY(read_proxied_draw_lan_failover(desk.own)))
        return fail(draw_lan_conflict(reserve_is_another_computer));
    TRY(ensure_no_reserve_copy(desk.database));

    auto const arrived = TRY(open_journal(desk.own, backup, DesktopBackupKind::Workspace));
    TRY(mark_reserve_copy_prepared(arrived->competition));
    // From now on only the orders of this coordinator count here.
    auto changes = TRY(Transaction::begin(desk.own.database));
    TRY(keep_confirmed_orders(desk.own, arrived->competition));
    // Installed before the commit: if writing the copy fails, the transaction is left uncommitted
    // and the own orders stay as they were.
    TRY(install(*arrived, desk.database));
    TRY(changes.commit());
    return {};
}

// Checks the addresses and the other coordinators, starts, and then brings the own workspace into
// line with the coordinated one. A relay skips both the check before and the orders after. A
// failure to take over the orders is handed to stop_if_failed, so that the coordinator does not go
// on without them.
Result<DrawLanEndpoint, DrawLanRefusal> start_with_reserve(DrawLanCoordinator& coordinator, WorkspaceDatabases& databases, std::filesystem::path const& own_database, OpenRoster const& roster, StartWithReserve const& start)
{
    CompetitionHandle const here { databases, own_database, roster };
    // Which workspace is coordinated depends on the mode, so it may be the own database or another
    // one.
    CompetitionHandle const coordinated { databases, TRY(locate_coordinated_workspace(own_database, start.mode)), roster };
    if (start.mode == DrawLanMode::Protected && start.reserve.address == start.address)
        return fail(draw_lan_conflict("Укажите IPv4-адрес другого компьютера для резерва."));
    if (start.mode != DrawLanMode::Relay)
        TRY(ensure_nobody_else_coordinates(coordinator, here, coordinated, start));
    // Filled by the check below while start runs and read after it, so it must be declared outside
    // the lambda that refers to it.
    DrawLanChanges changes;
    auto reserve = start.reserve;
    // With replace_orders the user has already agreed, and no check is set.
    if (!start.replace_orders) {
        reserve.check = [&](DrawLanQuestion const& ask) -> Result<> {
            // The reserve's question shows which orders would be replaced here. With none the
            // start goes on; with at least one it is refused, and the list is kept for the answer.
            changes = TRY(find_changes_by_reserve(here, ask));
            if (changes.replacing.empty())
                return {};
            return fail(draw_lan_conflict("Здесь действуют порядки другого координатора, которых нет на резерве. Чтобы они остались, пусть координатором будет другой компьютер, у которого они есть. Если такого нет, сначала выгрузите листы здесь."));
        };
    }
    auto started = coordinator.start(coordinated, start.address, start.mode, reserve);
    // Gives the caller the affected orders along with the error, so the user can see what a start
    // with replace_orders would change.
    if (!started && !changes.replacing.empty())
        return fail(DrawLanRefusal::of_another_coordinator(std::move(started).error(), std::move(changes)));
    auto endpoint = TRY(std::move(started));
    if (start.mode != DrawLanMode::Relay)
        TRY(stop_if_failed(coordinator, go_by_orders_of(coordinated, here)));
    return endpoint;
}

// Brings the own workspace up to the orders of a promoted copy, but only where nothing else has a
// claim. A missing copy or another state of the role is no failure; there is simply nothing to do.
Result<> keep_last_orders_of_copy(ReserveDesk const& desk)
{
    auto const copy = TRY(open_any_copy(desk));
    auto const reserve = copy ? TRY(read_draw_lan_failover(copy->competition)) : std::nullopt;
    if (!reserve || reserve->state != DrawLanReserveState::Promoted)
        return {};
    auto changes = TRY(Transaction::begin(desk.own.database));
    // Read inside the transaction, so that the answers still hold when the orders are written. A
    // followed coordinator or orders of another line mean that this computer has moved on from the
    // copy.
    if (TRY(read_followed_coordinator(desk.own)) || TRY(has_orders_of_other_lines(desk.own, reserve->proof.coordinator_id)))
        return {};
    // Another computer may go on with the same journal.
    if (!TRY(find_orders_at_stake(desk.own, &copy->competition)).empty())
        return {};
    TRY(keep_confirmed_orders(desk.own, copy->competition));
    TRY(changes.commit());
    return {};
}

// Needs an existing copy and fails without one. The file goes into the folder of the own database.
Result<SavedFileLocation> save_reserve_journal(ReserveDesk const& desk)
{
    auto const copy = TRY(open_copy(desk));
    return write_reserve_journal_copy(copy->competition, desk.database.parent_path());
}

// For a reserve that is lost along with its coordinator: the journal in the file becomes this
// computer's copy and takes the role. An existing copy is refused early, before the file is
// unpacked.
Result<> restore_reserve(ReserveDesk const& desk, ByteView journal)
{
    TRY(ensure_nobody_coordinates(desk, "Остановите локальный сеанс стартов перед восстановлением резерва."));
    auto const lock = TRY(lock_draw_lan_coordinator_file(desk.own.database));
    TRY(ensure_no_reserve_copy(desk.database));

    auto const arrived = TRY(open_journal(desk.own, journal, DesktopBackupKind::Reserve));
    // No newer order may be received meanwhile.
    auto changes = TRY(Transaction::begin(desk.own.database));
    // The role is taken in the arrived workspace while that is still in memory, so the copy that
    // gets installed already has it.
    TRY(take_over_with_journal(desk.own, arrived->competition));
    TRY(keep_confirmed_orders(desk.own, arrived->competition));
    TRY(install(*arrived, desk.database));
    TRY(changes.commit());
    return {};
}

// Returns the code that release_role on the other computer is given. Asking needs both locks when
// there is a copy: first the own one, then that of the copy, an order the other steps keep too.
Result<std::string> request_role(ReserveDesk const& desk)
{
    TRY(ensure_nobody_coordinates(desk, role_moves_without_coordinator));
    auto const lock = TRY(lock_draw_lan_coordinator_file(desk.own.database));
    // After an earlier return the copy is the coordinator's workspace.
    auto const copy = TRY(open_any_copy(desk));
    auto const copy_lock = TRY(lock_copy(copy));
    return request_draw_lan_return(copy ? copy->competition : desk.own);
}

// Only the copy is locked, since the role is released there and the own database is not written by
// this step.
Result<SavedFileLocation> release_role(ReserveDesk const& desk, std::string_view request_code)
{
    TRY(ensure_nobody_coordinates(desk, role_moves_without_coordinator));
    auto const copy = TRY(open_copy(desk));
    auto const copy_lock = TRY(lock_copy(copy));
    // The release is passed as a step to the writing of the file, which lets that function join
    // the two instead of releasing the role here first.
    return write_backup_with_role(copy->competition, desk.database.parent_path(), DesktopBackupKind::Return,
        [&](OpenCompetition& workspace) { return release_draw_lan_return(workspace, request_code); });
}

Result<> receive_role(ReserveDesk const& desk, ByteView file)
{
    TRY(ensure_nobody_coordinates(desk, role_moves_without_coordinator));
    auto const lock = TRY(lock_draw_lan_coordinator_file(desk.own.database));
    auto const copy = TRY(open_any_copy(desk));
    auto const copy_lock = TRY(lock_copy(copy));

    auto const arrived = TRY(open_journal(desk.own, file, DesktopBackupKind::Return));
    auto changes = TRY(Transaction::begin(desk.own.database));
    // With a copy, the returned journal is received into it; without one, the arrived workspace
    // itself becomes the copy below. Both ways the own orders are taken from the arrived file.
    TRY(receive_draw_lan_return(desk.own, copy ? &copy->competition : nullptr, arrived->competition));
    TRY(keep_confirmed_orders(desk.own, arrived->competition));
    // An existing copy must not be installed over, and install would refuse it anyway.
    if (!copy)
        TRY(install(*arrived, desk.database));
    TRY(changes.commit());
    return {};
}

// Calls the reserve back to service, which only the main computer can do: its own database must
// hold the role with a reserve. After a return its journal is in the copy, so the file is written
// from there.
Result<SavedFileLocation> save_rearm(ReserveDesk const& desk)
{
    TRY(ensure_nobody_coordinates(desk, role_moves_without_coordinator));
    auto const lock = TRY(lock_draw_lan_coordinator_file(desk.own.database));
    if (!TRY(read_proxied_draw_lan_failover(desk.own)))
        return fail(draw_lan_conflict("Повторная подготовка доступна на основном компьютере после возврата роли."));
    auto const copy = TRY(open_copy(desk));
    auto const copy_lock = TRY(lock_copy(copy));
    return write_backup_with_role(copy->competition, desk.database.parent_path(), DesktopBackupKind::Rearm, save_draw_lan_rearm);
}

// Needs the copy left from the last transfer, because the file continues its journal. Nothing is
// installed; the arrived orders go into the copy that is already there, with both locks held.
Result<> receive_rearm(ReserveDesk const& desk, ByteView file)
{
    TRY(ensure_nobody_coordinates(desk, role_moves_without_coordinator));
    auto const lock = TRY(lock_draw_lan_coordinator_file(desk.own.database));
    auto const copy = TRY(open_copy(desk));
    auto const copy_lock = TRY(lock_copy(copy));

    auto const arrived = TRY(open_file(desk.own, file, DesktopBackupKind::Rearm, draw_lan_conflict("Файл повторной подготовки должен продолжать журнал последней передачи на этом резерве.")));
    return receive_draw_lan_rearm(desk.own, copy->competition, arrived->competition);
}
