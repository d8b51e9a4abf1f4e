/*
 * Moves the right to confirm start orders between a coordinator and its reserve by rewriting a few
 * rows in their workspaces. A step reads the failover, return and rearm rows, compares identifiers
 * and history digests with what the other side sent, and only then writes. The steps build on each
 * other: prepare, record, pair, promote, request, release, receive, rearm, then pairing again.
 * Both sides derive digests of the line's history by the same function, so a copy that has fallen
 * behind is refused. The last two functions compare a journal with the orders this computer has
 * received.
 */
#include "coordination/DrawRoles.h"

#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawHistory.h"
#include "coordination/ReturnRequest.h"
#include "coordination/Succession.h"
#include "database/Query.h"
#include "draw/CoordinatorClaim.h"
#include "platform/Random.h"

namespace {

using State = DrawLanReserveState;

constexpr auto request_of_another = "Файл передачи предназначен для другого запроса. Откройте соревнование, в котором создали запрос, и выберите файл, выпущенный по нему.";
constexpr auto journal_is_behind = "Копия резерва отстаёт от полученных на этом компьютере стартов или относится к другой линии координатора. Выберите актуальную копию.";
constexpr auto rearm_does_not_continue = "Файл повторной подготовки должен продолжать журнал последней передачи на этом резерве.";

// False also when there is no reserve row at all, so a negated test refuses a workspace without a
// reserve together with one in the wrong state.
bool is_in(std::optional<DrawLanReserve> const& reserve, State state)
{
    return reserve && reserve->state == state;
}

// The identifier of the coordinator's line, for steps that store it or compare it. A missing or
// non-canonical one is refused here, before it can become part of a proof.
Result<std::string> require_line(OpenCompetition& competition)
{
    auto line_id = TRY(read_draw_lan_line(competition.database, TRY(competition.package_digest())));
    if (!line_id || !Uuid::parse_canonical(*line_id))
        return fail(draw_lan_conflict("Сначала запустите координатор на основном компьютере и создайте свежую копию."));
    return std::move(*line_id);
}

// A plain insert under the fixed workspace_id 1: both callers first make sure, in the same
// transaction, that no reserve row exists for this roster package.
Result<> insert_reserve(OpenCompetition& competition, DrawLanReserve const& reserve)
{
    auto const package_digest = TRY(competition.package_digest());
    // The binding goes by position, and all three fields are strings: if the fields of
    // DrawLanRelayProof changed places, this would still compile and would store them in the wrong
    // columns.
    auto const& [coordinator_id, reserve_id, seed_digest] = reserve.proof;
    TRY(execute_statement_with_params(competition.database,
        "INSERT INTO local_draw_lan_failover (workspace_id, package_digest, mode, coordinator_id, reserve_id, seed_digest)"
        " VALUES (1, ?1, ?2, ?3, ?4, ?5)",
        { package_digest, stored_mode(reserve.state), coordinator_id, reserve_id, seed_digest }));
    return {};
}

// An update that matches no row is not reported, so callers must have read the reserve row before.
// Only the mode changes; the proof stays as it was.
Result<> set_reserve_state(OpenCompetition& competition, State state)
{
    auto const package_digest = TRY(competition.package_digest());
    TRY(execute_statement_with_params(competition.database,
        "UPDATE local_draw_lan_failover SET mode = ?2 WHERE workspace_id = 1 AND package_digest = ?1", { package_digest, stored_mode(state) }));
    return {};
}

// The reserve is passed separately because DrawLanReturn does not carry it. The stored reserve_id
// is what ties a return to one reserve, so that the row stops counting once a rearm has put
// another identifier in the failover row.
Result<> insert_return(OpenCompetition& competition, std::string const& reserve_id, DrawLanReturn const& role)
{
    auto const package_digest = TRY(competition.package_digest());
    TRY(execute_statement_with_params(competition.database,
        "INSERT INTO local_draw_lan_return (workspace_id, package_digest, reserve_id, request_id, frontier_digest, phase)"
        " VALUES (1, ?1, ?2, ?3, ?4, ?5)",
        { package_digest, reserve_id, role.request_id, role.frontier_digest, role.is_received ? "received" : "released" }));
    return {};
}

// Whether the return that came before the rearm has got as far here.
Result<bool> has_previous_return(OpenCompetition& competition, DrawLanRearm const& rearm, char const* phase)
{
    // Reads the table directly: after a rearm the failover row names the new reserve, and
    // read_draw_lan_return_phase no longer tells of the earlier return.
    auto const package_digest = TRY(competition.package_digest());
    return TRY(query_one_row(competition.database,
        "SELECT count(*) FROM local_draw_lan_return"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND reserve_id = ?2 AND request_id = ?3 AND phase = ?4",
        { package_digest, rearm.previous_reserve_id, rearm.previous_request_id, phase }, &Row::column_flag));
}

// Runs inside the caller's transaction, since the rearm row and the failover row must change
// together. The coordinator_id is kept, so the line goes on; only the reserve and the seed are
// replaced. The coordinator's copy passes None as the state, the reserve's copy passes Prepared.
Result<> record_draw_lan_rearm(OpenCompetition& competition, DrawLanRearm const& rearm, State state)
{
    auto const package_digest = TRY(competition.package_digest());
    TRY(clear_draw_lan_coordinators(competition.database));
    TRY(execute_statement_with_params(competition.database,
        "INSERT INTO local_draw_lan_rearm (workspace_id, package_digest, reserve_id, previous_reserve_id, previous_request_id, seed_digest)"
        " VALUES (1, ?1, ?2, ?3, ?4, ?5)",
        { package_digest, rearm.proof.reserve_id, rearm.previous_reserve_id, rearm.previous_request_id, rearm.proof.seed_digest }));
    TRY(execute_statement_with_params(competition.database,
        "UPDATE local_draw_lan_failover SET mode = ?2, reserve_id = ?3, seed_digest = ?4 WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest, stored_mode(state), rearm.proof.reserve_id, rearm.proof.seed_digest }));
    return {};
}

// Of this line: orders of others don't count, or nobody could get the role any more.
Result<bool> has_everything_received(OpenCompetition& journal, std::string const& line_id, OpenCompetition& own)
{
    // Goes by the roster of this computer and stops at the first order that the journal lacks. A
    // program with no received order asks nothing of the journal. A program that the journal's
    // roster does not have is an error, not a "false".
    for (auto const& program : own.roster.programs) {
        auto const received = TRY(load_confirmed_snapshot(own, program.id));
        if (!received || received->cursor.coordinator_id != line_id)
            continue;
        if (!TRY(has_confirmed_order(TRY(journal.find_program(program.id, ErrorCode::draw_program_invalid)), received->cursor)))
            return false;
    }
    return true;
}

}

// Normal insists on having no copy and uses the own database. Protected uses the own database
// until a copy exists, then the copy. Relay and Promoted need the copy and fail without one.
Result<std::filesystem::path> locate_coordinated_workspace(std::filesystem::path const& own, DrawLanMode mode)
{
    if (mode == DrawLanMode::Normal)
        TRY(ensure_no_reserve_copy(own));
    // Once the role has come back from a reserve, the coordinator's journal is in the copy.
    bool const is_own = mode == DrawLanMode::Normal || (mode == DrawLanMode::Protected && !TRY(has_reserve_copy(own)));
    return is_own ? own : locate_reserve_copy(own);
}

Result<> check_draw_lan_start(OpenCompetition& competition, DrawLanMode mode)
{
    // A release leaves the mode at "promoted", so this row alone keeps a reserve that has given
    // the role back from starting again. It is tested before the mode for that reason. A received
    // return does not block: then the workspace is the coordinator's.
    auto const role = TRY(read_draw_lan_return_phase(competition));
    if (role && !role->is_received)
        return fail(draw_lan_conflict("Запись на прежнем резерве завершена. Передайте файл основному координатору."));

    auto const reserve = TRY(read_draw_lan_failover(competition));
    switch (mode) {
    // Even the coordinator's own row, with state None, rules this mode out: its reserve may have
    // taken over, and two computers would confirm orders by themselves.
    case DrawLanMode::Normal:
        if (reserve)
            return fail(draw_lan_conflict("Обычный запуск координатора недоступен после подключения резерва. Используйте подготовленный резерв."));
        return {};
    // No row is accepted as well, because a coordinator may start this way before it has recorded
    // its reserve.
    case DrawLanMode::Protected:
        if (reserve && reserve->state != State::None)
            return fail(draw_lan_conflict("Защищённый координатор запускается на основном компьютере."));
        return {};
    case DrawLanMode::Relay:
        if (!is_in(reserve, State::Prepared) && !is_in(reserve, State::Paired))
            return fail(draw_lan_conflict("Для подключения сначала подготовьте резерв из копии основного компьютера."));
        return {};
    // Paired is enough, as the promotion itself is a separate step. Prepared is not: the
    // coordinator may not have given up its right yet and could still be confirming orders.
    case DrawLanMode::Promoted:
        if (!is_in(reserve, State::Paired) && !is_in(reserve, State::Promoted))
            return fail(draw_lan_conflict("Переключиться можно только на резерв, который был подключён основным компьютером."));
        return {};
    }
    // Reached only with a value outside the enumeration, as every enumerator returns above.
    return fail(ErrorCode::storage_unavailable);
}

Result<> mark_reserve_copy_prepared(OpenCompetition& copy)
{
    auto transaction = TRY(Transaction::begin(copy.database));
    // A copy made after the coordinator had recorded a reserve brings that row along, with state
    // None. Any row is refused here, whatever its state.
    if (TRY(read_draw_lan_failover(copy)))
        return fail(draw_lan_conflict("Координатор из этой копии не примет другого резерва. Если прежнего больше нет, остановите этот координатор, запустите новый на третьем компьютере, который получил последние старты, и подготовьте резерв из его копии."));
    auto const line_id = TRY(require_line(copy));
    // The coordinator would only be refused its reserve once that takes no other copy.
    if (!TRY(list_orders_from_elsewhere(copy)).empty())
        return fail(draw_lan_conflict("На основном компьютере не решено, какие порядки действуют. Запустите на нём координатор без резерва, ответьте на вопрос, остановите его и создайте новую копию."));
    // Each preparation draws its own identifier, so two reserves prepared from equal copies have
    // different proofs, and the coordinator can record only one of them.
    auto const reserve_id = TRY(random_uuid()).to_string();
    auto const seed_digest = TRY(derive_reserve_seed_digest(copy, line_id));
    TRY(insert_reserve(copy, { State::Prepared, { line_id, reserve_id, seed_digest } }));
    TRY(transaction.commit());
    return {};
}

Result<> record_proxied_failover(OpenCompetition& coordinator, DrawLanRelayProof const& proof)
{
    auto transaction = TRY(Transaction::begin(coordinator.database));
    // A repeat with the same proof succeeds before the digest is derived. It must, because the
    // history may have grown since the first time and would no longer give the seed digest.
    if (auto const reserve = TRY(read_draw_lan_failover(coordinator))) {
        if (reserve->state != State::None || reserve->proof != proof)
            return fail(draw_lan_conflict("Используйте тот же подключённый резерв. Эта роль уже сохранена для состава."));
        return {};
    }
    auto const line_id = TRY(require_line(coordinator));
    auto const seed_digest = TRY(derive_reserve_seed_digest(coordinator, line_id));
    // The seed digest is derived anew from the coordinator's present history. If it has confirmed
    // something since the copy was made, the digests differ, and the reserve would start without
    // that order.
    if (proof.coordinator_id != line_id || !Uuid::parse_canonical(proof.reserve_id) || proof.seed_digest != seed_digest)
        return fail(draw_lan_conflict(std::string("Копия на резерве устарела. ") + way_to_fresh_reserve));
    TRY(insert_reserve(coordinator, { State::None, proof }));
    TRY(transaction.commit());
    return {};
}

// Must follow record_proxied_failover on the coordinator: once Paired, a reserve may be promoted.
// The whole proof is compared, so one from before a rearm no longer fits. A promoted reserve is
// refused too, else an old proof would take its role away.
Result<> pair_draw_lan_failover(OpenCompetition& workspace, DrawLanRelayProof const& proof)
{
    auto transaction = TRY(Transaction::begin(workspace.database));
    auto const reserve = TRY(read_draw_lan_failover(workspace));
    if (!reserve)
        return fail(draw_lan_conflict("Сначала подготовьте резерв из свежей копии основного координатора."));
    if (reserve->proof != proof || (reserve->state != State::Prepared && reserve->state != State::Paired))
        return fail(draw_lan_conflict("Этот резерв нельзя подключить по прежнему коду. Проверьте роль и код на резервном компьютере."));
    if (reserve->state == State::Paired)
        return {};
    TRY(set_reserve_state(workspace, State::Paired));
    TRY(transaction.commit());
    return {};
}

// Asks nothing of the coordinator, which may be gone; having been paired is the proof that it gave
// up its right. An already promoted reserve is answered first, so a repeat succeeds.
Result<> promote_draw_lan_failover(OpenCompetition& workspace)
{
    auto transaction = TRY(Transaction::begin(workspace.database));
    auto const reserve = TRY(read_draw_lan_failover(workspace));
    if (is_in(reserve, State::Promoted))
        return {};
    if (!is_in(reserve, State::Paired))
        return fail(draw_lan_conflict("Переключение доступно после подключения основного компьютера к резерву."));
    TRY(set_reserve_state(workspace, State::Promoted));
    TRY(transaction.commit());
    return {};
}

Result<> take_over_with_journal(OpenCompetition& own, OpenCompetition& arrived)
{
    // Two cases belong to the return instead: a journal already released is on its way to its
    // coordinator, and a computer that has asked for the role must get it through
    // receive_draw_lan_return, which checks the request.
    auto const role = TRY(read_draw_lan_return_phase(arrived));
    if ((role && !role->is_received) || TRY(read_return_request_id(own)))
        return fail(draw_lan_conflict("Для возврата роли используйте файл передачи координатора."));
    // This also refuses a journal whose reserve was never paired. Only the arrived workspace is
    // promoted; the own one is just read.
    switch (TRY(find_missing_orders(arrived, own))) {
    case MissingOrders::None:
        break;
    case MissingOrders::OfItsLine:
        return fail(draw_lan_conflict(journal_is_behind));
    case MissingOrders::OfOwnPair:
        return fail(draw_lan_conflict("В этой копии журнала нет порядков, подтверждённых на этом компьютере. Проверьте, что она создана на последнем резерве, и восстановите её на другом компьютере с этим составом."));
    }
    return promote_draw_lan_failover(arrived);
}

Result<std::string> request_draw_lan_return(OpenCompetition& coordinator)
{
    auto transaction = TRY(Transaction::begin(coordinator.database));
    auto const proof = TRY(read_proxied_draw_lan_failover(coordinator));
    if (!proof)
        return fail(draw_lan_conflict("Создайте запрос на том основном компьютере, который подключал резерв."));
    auto const package_digest = TRY(coordinator.package_digest());
    // The code is stored and handed out again as it was. A new request identifier on each call
    // would not match a release already made for the first one, and the reserve would refuse it.
    if (auto code = TRY(query_optional_row(coordinator.database,
            "SELECT sealed_request FROM local_draw_lan_return_request WHERE workspace_id = 1 AND package_digest = ?1 AND reserve_id = ?2",
            { package_digest, proof->reserve_id }, &Row::column_text)))
        return std::move(*code);

    auto const request_id = TRY(random_uuid()).to_string();
    // The code carries the roster digest, the whole proof and the request identifier. The reserve
    // checks the first two on release, and the third later becomes its new reserve identifier.
    auto code = TRY(write_return_code(coordinator.key, { package_digest, *proof, request_id }));
    TRY(clear_draw_lan_coordinators(coordinator.database));
    TRY(execute_statement_with_params(coordinator.database,
        "INSERT INTO local_draw_lan_return_request (workspace_id, package_digest, reserve_id, request_id, sealed_request)"
        " VALUES (1, ?1, ?2, ?3, ?4)",
        { package_digest, proof->reserve_id, request_id, code }));
    TRY(transaction.commit());
    return code;
}

// The code is opened before the transaction begins, so an unreadable one fails without touching
// the workspace. It must name the same roster package and the very proof under which this reserve
// was promoted.
Result<> release_draw_lan_return(OpenCompetition& reserve, std::string_view request_code)
{
    auto const request = TRY(open_draw_lan_return_request(reserve.key, request_code));
    auto transaction = TRY(Transaction::begin(reserve.database));
    auto const proof = TRY(require_promoted_reserve(reserve)).proof;
    if (request.package_digest != TRY(reserve.package_digest()) || request.proof != proof)
        return fail(draw_lan_conflict("Не удалось открыть запрос. Скопируйте код с основного компьютера, где открыт тот же состав."));

    // Fixes the history at the moment of release; the coordinator derives it again from the file
    // and compares. A repeat is accepted only if both the request and this digest are as before.
    auto const frontier_digest = TRY(derive_reserve_seed_digest(reserve, proof.coordinator_id));
    DrawLanReturn const role { request.request_id, frontier_digest };
    if (auto const earlier = TRY(read_draw_lan_return_phase(reserve))) {
        if (*earlier != role)
            return fail(draw_lan_conflict("Для этого журнала передача уже оформлена. Используйте исходный запрос с основного компьютера."));
        return {};
    }
    TRY(clear_draw_lan_coordinators(reserve.database));
    TRY(insert_return(reserve, proof.reserve_id, role));
    TRY(transaction.commit());
    return {};
}

static Result<> check_returned_journal(OpenCompetition& journal, OpenCompetition& own)
{
    // For the coordinator both kinds of missing orders mean the same refusal, so they are not told
    // apart here as in take_over_with_journal.
    if (TRY(find_missing_orders(journal, own)) == MissingOrders::None)
        return {};
    return fail(draw_lan_conflict(journal_is_behind));
}

Result<> receive_draw_lan_return(OpenCompetition& own, OpenCompetition* copy, OpenCompetition& arrived)
{
    // Handles two situations. On a first return there is no copy: the own workspace made the
    // request, and the arrived one is marked as received. After a rearm the copy made the request,
    // and the new revisions are merged into it.
    auto const released_by = TRY(require_promoted_reserve(arrived)).proof;
    auto role = TRY(read_draw_lan_return_phase(arrived));
    if (!role)
        return fail(draw_lan_conflict("Выберите файл передачи, выпущенный на резерве."));

    // The role was asked for by whichever workspace had the reserve then.
    bool const is_rearmed = copy && TRY(read_draw_lan_rearm(*copy));
    auto& asking = is_rearmed ? *copy : own;
    auto const asked_reserve = TRY(read_proxied_draw_lan_failover(asking));
    auto const request_id = TRY(read_return_request_id(asking));
    // The file must come from the reserve that was asked and answer that very request. A missing
    // proof or request is an empty optional and equals neither.
    bool const is_asked_for = asked_reserve == released_by && request_id == role->request_id;
    // What the stored return looks like once this file has been taken. Finding exactly that in the
    // copy identifies a repeat. It is needed after a rearm, where the first receipt made the copy
    // Promoted, so it no longer counts as proxied and is_asked_for is false.
    auto received = *role;
    received.is_received = true;
    bool const is_here = copy && TRY(read_draw_lan_return_phase(*copy)) == received;
    if (!is_asked_for && !is_here)
        return fail(draw_lan_conflict(request_of_another));
    // Holds for a repeat as well. The file must still be in the released phase, and its history
    // must give the digest noted at release.
    if (role->is_received || TRY(derive_reserve_seed_digest(arrived, released_by.coordinator_id)) != role->frontier_digest)
        return fail(draw_lan_conflict("Не удалось сверить подтверждённую историю. Повторите выпуск файла передачи на резерве."));
    if (is_here)
        return check_returned_journal(*copy, own);

    // A copy may take the role only if it was rearmed and is still the coordinator's. Any other
    // copy, for instance one with which this computer serves as a reserve, is left untouched.
    if (copy && (!is_rearmed || !TRY(read_proxied_draw_lan_failover(*copy))))
        return fail(draw_lan_conflict("На этом компьютере уже подготовлен резерв. Сохранённые данные не будут заменены."));
    // Comes before any write: a journal that lacks orders already received here must not become
    // the one from which new orders are confirmed.
    TRY(check_returned_journal(arrived, own));
    auto const package_digest = TRY(own.package_digest());
    // Only one database is written, so one transaction covers the step.
    auto& receiving = copy ? *copy : arrived;
    auto transaction = TRY(Transaction::begin(receiving.database));
    if (copy) {
        TRY(collect_draw_revisions_for_line(copy->database, arrived.database, package_digest));
        TRY(insert_return(*copy, released_by.reserve_id, received));
        // The copy had state None and handed requests on; now it may confirm by itself. The other
        // branch needs no such change, since the arrived workspace is already Promoted.
        TRY(set_reserve_state(*copy, State::Promoted));
    } else {
        TRY(execute_statement_with_params(arrived.database,
            "UPDATE local_draw_lan_return SET phase = 'received' WHERE workspace_id = 1 AND package_digest = ?1 AND reserve_id = ?2",
            { package_digest, released_by.reserve_id }));
    }
    TRY(transaction.commit());
    return {};
}

Result<> save_draw_lan_rearm(OpenCompetition& copy)
{
    auto transaction = TRY(Transaction::begin(copy.database));
    auto const reserve = TRY(read_draw_lan_failover(copy));
    // The state matters here as well as the rearm row: after the next return that row is still
    // found, but the state is Promoted, and a further rearm is due.
    if (is_in(reserve, State::None) && TRY(read_draw_lan_rearm(copy)))
        return {};
    auto const role = TRY(read_draw_lan_return_phase(copy));
    if (!is_in(reserve, State::Promoted) || !role || !role->is_received)
        return fail(draw_lan_conflict(rearm_does_not_continue));

    // Both computers know this identifier already.
    auto const& reserve_id = role->request_id;
    // Example: reserve A returned the role on request R. The new proof names reserve R, and the
    // rearm keeps A and R as the previous reserve and request. With state None the coordinator
    // gives up its right again before the file leaves.
    auto const& line_id = reserve->proof.coordinator_id;
    auto const seed_digest = TRY(derive_reserve_seed_digest(copy, line_id));
    TRY(record_draw_lan_rearm(copy, { { line_id, reserve_id, seed_digest }, reserve->proof.reserve_id, role->request_id }, State::None));
    TRY(transaction.commit());
    return {};
}

Result<> receive_draw_lan_rearm(OpenCompetition& own, OpenCompetition& copy, OpenCompetition& arrived)
{
    auto const refusal = draw_lan_conflict(rearm_does_not_continue);
    auto const rearm = TRY(read_draw_lan_rearm(arrived));
    auto const reserve_of_coordinator = TRY(read_proxied_draw_lan_failover(arrived));
    // The file must be the coordinator's side of the rearm: its recorded reserve is the one in the
    // rearm, the new identifier is the old request, and it has received that return.
    if (!rearm || reserve_of_coordinator != rearm->proof || rearm->proof.reserve_id != rearm->previous_request_id
        || !TRY(has_previous_return(arrived, *rearm, "received")))
        return fail(refusal);
    if (TRY(derive_reserve_seed_digest(arrived, rearm->proof.coordinator_id)) != rearm->proof.seed_digest)
        return fail(refusal);

    auto orders = TRY(Transaction::begin(own.database)); // no newer one may be received meanwhile
    auto transaction = TRY(Transaction::begin(copy.database));
    // The counterpart to the check above: this computer must itself have released the role on the
    // same request, otherwise the journal continues someone else's return.
    if (!TRY(has_previous_return(copy, *rearm, "released")))
        return fail(refusal);
    auto const reserve = TRY(read_draw_lan_failover(copy));
    // Paired and Promoted count as done too, so a late repeat does not throw the reserve back to
    // Prepared.
    if (TRY(read_draw_lan_rearm(copy)) == rearm && !is_in(reserve, State::None))
        return {};
    if (!is_in(reserve, State::Promoted) || reserve->proof.coordinator_id != rearm->proof.coordinator_id
        || reserve->proof.reserve_id != rearm->previous_reserve_id)
        return fail(refusal);

    // Checked under the transaction on the own database. A reserve that has received an order of
    // this line which the file lacks would otherwise start from an older journal.
    if (!TRY(has_everything_received(arrived, rearm->proof.coordinator_id, own)))
        return fail(ErrorCode::draw_lan_conflict);
    TRY(collect_draw_revisions_for_line(copy.database, arrived.database, TRY(own.package_digest())));
    // The same rearm is stored on both sides, so their proofs are equal and the usual pairing can
    // follow.
    TRY(record_draw_lan_rearm(copy, *rearm, State::Prepared));
    TRY(keep_confirmed_orders(own, arrived));
    // In this order: the coordinator's orders do no harm at a reserve that has yet to repeat the step.
    TRY(orders.commit());
    // If this were committed first and the other commit failed, a repeat would stop at the early
    // return above, and the own workspace would never get the orders.
    TRY(transaction.commit());
    return {};
}

// Or has the same starts as the latest order there.
static Result<bool> is_in_journal(OpenCompetition& journal, LanDrawSnapshot const& order)
{
    auto const scope = TRY(journal.find_program(order.program_id, ErrorCode::draw_program_invalid));
    if (TRY(has_confirmed_order(scope, order.cursor)))
        return true;
    // An order confirmed by another coordinator has a cursor the journal does not know. If its
    // list of starts is the same, nothing would change for the program, so it is not at stake.
    auto const latest = TRY(load_own_confirmed_order(scope));
    return latest && latest->list.items == order.list.items;
}

Result<std::vector<std::string>> find_orders_at_stake(OpenCompetition& own, OpenCompetition* copy)
{
    std::vector<std::string> programs;
    auto& journal = copy ? *copy : own;
    auto const reserve = TRY(read_draw_lan_failover(journal));
    if (!reserve)
        return programs;
    auto const role = TRY(read_draw_lan_return_phase(journal));
    // This computer has the newest journal while it is paired, or promoted without having released
    // the role. With state None, Prepared or after a release, the other computer may have gone
    // further.
    bool const is_newest = is_in(reserve, State::Paired) || (is_in(reserve, State::Promoted) && !(role && !role->is_received));
    for (auto const& program : own.roster.programs) {
        // Example for a journal that is not the newest: with line L, an order received from L is
        // not listed even if the journal lacks it, while one received from M is.
        auto const received = TRY(load_confirmed_snapshot(own, program.id));
        // Where the other computer has the newest journal, the orders of its line are from there.
        if (received && !(is_newest ? TRY(is_in_journal(journal, *received)) : received->cursor.coordinator_id == reserve->proof.coordinator_id))
            programs.push_back(program.id);
    }
    return programs;
}

Result<MissingOrders> find_missing_orders(OpenCompetition& journal, OpenCompetition& own)
{
    auto const reserve = TRY(read_draw_lan_failover(journal));
    // Before pairing the coordinator still confirmed by itself, so such a copy cannot stand for
    // the line's latest journal.
    if (!is_in(reserve, State::Paired) && !is_in(reserve, State::Promoted))
        return fail(draw_lan_conflict("Выберите копию журнала подключённого резерва."));
    auto const& line_id = reserve->proof.coordinator_id;
    // The line stored in the workspace and the one in its reserve row must agree, or the
    // comparison below would be made for the wrong coordinator.
    if (TRY(require_line(journal)) != line_id)
        return fail(draw_lan_conflict("Не удалось сверить линию координатора в копии резерва."));
    if (!TRY(has_everything_received(journal, line_id, own)))
        return MissingOrders::OfItsLine;
    // A main computer may have gone on under another line since the journal was saved.
    auto const role = TRY(read_proxied_draw_lan_failover(own));
    // Asked only once the journal's own line is complete, so OfItsLine takes precedence. A
    // computer that has recorded no reserve gets None. If its own pair is on the same line, the
    // check repeats the first one and also gives None.
    return role && !TRY(has_everything_received(journal, role->coordinator_id, own)) ? MissingOrders::OfOwnPair : MissingOrders::None;
}
