/*
 * Takes the page's start order commands to a coordinator, which may run in this program or on
 * another computer. The templates with find_admission serve two sets of commands: nothing_more for
 * the plain ones, permit_of_copy for the managed ones. A request is built while the competition is
 * open, then the session is given back and the request sent. Polling afterwards claims the
 * workspace again by its epoch, and keeps the answer only if the session is still the one that
 * asked.
 */
#include <fmt/format.h>

#include "base/Text.h"
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "commands/ReserveDesk.h"
#include "coordination/DrawLeases.h"
#include "coordination/OfficeSteps.h"
#include "coordination/OrderInForce.h"
#include "draw/CoordinatorClaim.h"
#include "lan/LanAddress.h"
#include "managed/LanAdmission.h"

// The start orders of all computers of an office. While a command waits for another computer it holds neither the
// workspace nor its database, so that both can be closed meanwhile; that ends the wait with draw_locked.

namespace commands {

namespace {

// What a command shows to the other computer beside the code.
Result<DrawAdmission> nothing_more(ScopedCall const&)
{
    return DrawAdmission {};
}

// The permit of the open copy, without which nobody takes part in the start orders of a competition on loan.
Result<DrawAdmission> permit_of_copy(ScopedCall const& call)
{
    // The permit belongs to the open copy, so it counts only if the call is for the folder of that
    // copy. No open copy, another folder and a missing enrollment are all answered with
    // managed_access_denied.
    auto const copy = call.state.managed.open_copy();
    if (!copy || copy->slot->folder != call.folder())
        return fail(ErrorCode::managed_access_denied);
    auto enrollment = TRY(load_lan_enrollment(call.state.managed_storage, copy->slot));
    if (!enrollment)
        return fail(ErrorCode::managed_access_denied);
    return admit_by_permit(std::move(*enrollment));
}

template<auto find_admission>
Result<DrawLanEndpoint, DrawLanRefusal> start_draw_lan(ScopedCall& call, std::string const& address, std::optional<bool> replace_orders, std::optional<bool> adopt_orders)
{
    // A bad address or a missing permit is refused before the session is held.
    auto const endpoint = TRY(parse_draw_lan_address(address));
    auto admission = TRY(find_admission(call));
    auto session = TRY(call.state.session.hold());
    auto const database = TRY(locate_coordinated_workspace(call.database_path(), DrawLanMode::Normal));
    // Adopting wins when both flags are set. A flag that is left out counts as false: with
    // replaceOrders alone the decision is Forget, with neither it is Keep.
    auto const decision = adopt_orders.value_or(false) ? OrdersFromElsewhere::Adopt
        : replace_orders.value_or(false)               ? OrdersFromElsewhere::Forget
                                                       : OrdersFromElsewhere::Keep;
    // Whoever last answered this computer's polls, if anyone did, is named to become_coordinator.
    auto const heard = session.draw_news()->last_answer();
    auto started = TRY(become_coordinator(call.state.session.draw_coordinator, { call.state.databases, database, *session }, endpoint, heard ? std::optional(heard->from) : std::nullopt, decision, std::move(admission)));
    // Reached only when the start succeeded. A poll compares the client it began with to
    // draw_news(), and drops its answer when they differ.
    session.renew_draw_clients();
    return started;
}

Result<> stop_desktop_draw_lan(ScopedCall& scoped)
{
    auto& coordinator = scoped.state.session.draw_coordinator;
    // Nothing is confirmed any more while this waits for whoever holds the session.
    auto stopped = coordinator.stop();
    // The scope moves into the session call. If no competition can be opened, nothing more can be
    // recorded, and the result of the first stop is the answer.
    auto call = SessionCall::open(scoped.state, std::move(scoped.scope));
    if (!call)
        return stopped;
    // That one may have started a coordinator, or kept this one from signing off.
    TRY(coordinator.stop());
    // From here on the result of the first stop no longer counts, since the second one has
    // succeeded.
    TRY(end_draw_lan_claim_of_dead_program(call->database));
    // The page asks for what is confirmed every few seconds, and may not have heard of the last order. What fails here is done when the
    // competition is opened.
    (void)keep_last_orders_of_copy(desk_of(*call));
    return {};
}

Result<> stop_managed_draw_lan(WorkspaceCall& call)
{
    // Uses only the state, but a WorkspaceCall also borrows the database, so the command fails if
    // that cannot be had.
    return call.state.session.draw_coordinator.stop();
}

template<typename Context>
Result<std::optional<DrawLanEndpoint>> get_draw_lan_status(Context& call)
{
    return call.state.session.draw_coordinator.endpoint();
}

// The coordinator may run on this computer. Then nothing is to be proven, and the network may be down.
bool is_own_coordinator(ApplicationState const& state, DrawLanPartner const& coordinator)
{
    // Address and code must both match. The code is compared without surrounding blanks, so one
    // entered with a trailing space still finds the own coordinator.
    auto const own = state.session.draw_coordinator.endpoint();
    return own && own->address == coordinator.address.text() && own->code == trim(coordinator.code);
}

template<auto find_admission>
Result<DrawLanPartner> find_coordinator(ScopedCall const& call, std::string const& address, std::string const& code)
{
    // The address is parsed first because the comparison with the own coordinator needs it. For
    // that one find_admission is not run and the admission keeps its default.
    DrawLanPartner coordinator { .address = TRY(parse_draw_lan_address(address)), .code = code };
    if (!is_own_coordinator(call.state, coordinator))
        coordinator.admission = TRY(find_admission(call));
    return coordinator;
}

Result<LanDrawResponse> send(ApplicationState& state, DrawLanClient& client, DrawLanPartner const& coordinator, DrawLanRequest const& request)
{
    // The own coordinator is called directly, without the client.
    return is_own_coordinator(state, coordinator) ? state.session.draw_coordinator.answer(request) : client.send(coordinator, request);
}

// Sends the request that the function makes of the open competition.
template<auto find_admission>
Result<LanDrawResponse> ask_coordinator(ScopedCall& call, std::string const& address, std::string const& code, auto const& make_request)
{
    // Must come before the scope is moved away below, because permit_of_copy reads the folder of
    // the call.
    auto coordinator = TRY(find_coordinator<find_admission>(call, address, code));
    std::shared_ptr<DrawLanClient> client;
    DrawLanRequest request;
    {
        // Session, database and scope all end with this block, before the request is sent. What
        // the request needs is therefore copied out here, and the shared pointer keeps the client
        // alive after the session is released.
        auto session = TRY(SessionCall::open(call.state, std::move(call.scope)));
        coordinator.competition_key = session.competition.key;
        coordinator.package_digest = TRY(session.competition.package_digest());
        request.kind = TRY(make_request(session.competition));
        client = session.session.draw_changes();
    }
    return send(call.state, *client, coordinator, request);
}

template<auto find_admission>
Result<LanDrawResponse> preview_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::uint32_t revision)
{
    return ask_coordinator<find_admission>(call, address, code, [&](OpenCompetition& competition) -> Result<DrawLanRequest::Preview> {
        return DrawLanRequest::Preview { TRY(build_lan_draw_candidate(competition, program_id, revision)) };
    });
}

template<auto find_admission>
Result<LanDrawResponse> confirm_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::uint32_t revision, std::string const& lease_id, std::string const& reason)
{
    // Builds the candidate again from the competition as it is now, not from what the preview
    // sent; the lease goes along with it.
    return ask_coordinator<find_admission>(call, address, code, [&](OpenCompetition& competition) -> Result<DrawLanRequest::Confirm> {
        return DrawLanRequest::Confirm { TRY(build_lan_draw_candidate(competition, program_id, revision)), lease_id, reason };
    });
}

template<auto find_admission>
Result<LanDrawResponse> release_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::string const& lease_id)
{
    // The request takes nothing from the competition, but ask_coordinator still opens it for its
    // key and package digest.
    return ask_coordinator<find_admission>(call, address, code, [&](OpenCompetition&) -> Result<DrawLanRequest::Release> {
        return DrawLanRequest::Release { program_id, lease_id };
    });
}

// Nothing when neither the coordinator nor this computer has a confirmed order of the program.
template<auto find_admission>
Result<std::optional<DesktopDrawLanConfirmed>, DrawLanRefusal> poll_draw_lan_confirmed(ScopedCall& call, WorkspaceEpoch const& epoch, std::string const& address, std::string const& code, std::string const& program_id, std::optional<bool> replace_orders)
{
    auto coordinator = TRY(find_coordinator<find_admission>(call, address, code));
    // Checked here before the competition is opened, and again after the wait, when the admission
    // may no longer hold.
    TRY(coordinator.admission.check(LanMode::peer));
    // Whoever decides asks nobody else, and an answer that was under way comes too late.
    bool const is_own = is_own_coordinator(call.state, coordinator);
    // Evaluated twice, before asking and after the answer, because this computer may become a
    // coordinator in between. It is false when the coordinator asked is the own one.
    auto const decides_here = [&] { return !is_own && call.state.session.draw_coordinator.decides(); };
    std::shared_ptr<DrawLanClient> client;
    std::optional<LanDrawCursor> known;
    {
        auto session = TRY(SessionCall::open(call.state, std::move(call.scope)));
        if (decides_here())
            return fail(ErrorCode::draw_locked);
        coordinator.competition_key = session.competition.key;
        coordinator.package_digest = TRY(session.competition.package_digest());
        // Without a confirmed order in this workspace the cursor stays empty. It goes with the
        // question, and later into the check for a reserve.
        if (auto snapshot = TRY(load_confirmed_snapshot(session.competition, program_id)))
            known = std::move(snapshot->cursor);
        client = session.session.draw_news();
    }
    bool misses_reserve = false;
    auto const ask = [&](DrawLanRequest const& request) -> Result<LanDrawResponse> {
        // Silence and a coordinator's own draw_unavailable reach the page under the same code, but
        // only the latter sets misses_reserve. Silence returns before that, with a text that names
        // the address.
        auto answer = send(call.state, *client, coordinator, request);
        // A coordinator that can't answer says itself what is wrong.
        if (!answer && answer.error() == draw_lan_unanswered())
            return fail(WorkspaceError(ErrorCode::draw_unavailable, fmt::format("Координатор {} не отвечает. Проверьте, запущен ли он, включён ли его компьютер и есть ли сеть.", trim(address))));
        misses_reserve = !answer && answer.error().code == ErrorCode::draw_unavailable;
        return answer;
    };
    auto const news = ask_for_confirmed_order(ask, program_id, known);
    // A draw_unavailable from the coordinator is not final yet: whether this computer is the
    // reserve in question can only be read once the session is open again. Any other failure ends
    // here.
    if (!news && !misses_reserve)
        return fail(news.error());

    // Only for the competition that asked.
    auto scope = TRY_OR(call.state.scopes.claim_command_scope(epoch.text), ErrorCode::draw_locked);
    auto session = TRY(SessionCall::open(call.state, std::move(scope)));
    // A different client means that the session was renewed or replaced during the wait. Since
    // client still owns the old object, a new one cannot have the same address and pass for it.
    if (session.session.draw_news() != client || decides_here())
        return fail(ErrorCode::draw_locked);
    TRY(coordinator.admission.check(LanMode::peer));
    // The coordinator's error gives way to instructions for the operator only if this computer is
    // that reserve; otherwise it is passed on unchanged below.
    if (!news && TRY(is_reserve_of_followed(desk_of(session), known)))
        return fail(WorkspaceError(ErrorCode::draw_unavailable, "Основной компьютер не получает ответа от этого резерва. Если приём здесь остановлен, запустите его. Затем введите новый код резерва на основном компьютере."));
    if (!news)
        return fail(news.error());
    // The last argument is true for an order of the own coordinator, whatever the page says; for
    // another one the page must have set replaceOrders.
    return keep_confirmed_order(session.competition, *news, TRY(read_bound_line(desk_of(session))), is_own || replace_orders.value_or(false));
}

Result<std::vector<DesktopDrawLanConfirmed>> list_draw_lan_confirmed(SessionCall& call)
{
    // The leading colons name the global function, which takes the competition, not this one.
    return ::list_draw_lan_confirmed(call.competition);
}

Result<std::optional<DrawLanAccess>> get_followed_coordinator(SessionCall& call)
{
    return read_followed_coordinator(call.competition);
}

Result<> keep_followed_coordinator(SessionCall& call, std::optional<DrawLanAccess> const& coordinator)
{
    // The page may leave the coordinator out; an empty optional is then passed on.
    return follow_coordinator(call.competition, coordinator);
}

constexpr Command coordination_commands[] {
    // The plain rows that name no access are refused in a managed workspace, where the managed
    // rows below serve instead. The two for the followed coordinator have no managed twin and so
    // allow Work themselves. The epoch of a poll has no key, since it does not come from the
    // arguments: five parameters, four keys.
    command<start_draw_lan<nothing_more>>("start_desktop_draw_lan", { "address", "replaceOrders", "adoptOrders" }),
    command<stop_desktop_draw_lan>("stop_desktop_draw_lan"),
    command<get_draw_lan_status<ScopedCall>>("get_desktop_draw_lan_status"),
    command<preview_draw_lan<nothing_more>>("preview_desktop_draw_lan", { "address", "code", "programId", "revision" }),
    command<confirm_draw_lan<nothing_more>>("confirm_desktop_draw_lan", { "address", "code", "programId", "revision", "leaseId", "reason" }),
    command<release_draw_lan<nothing_more>>("release_desktop_draw_lan", { "address", "code", "programId", "leaseId" }),
    command<poll_draw_lan_confirmed<nothing_more>>("poll_desktop_draw_lan_confirmed", { "address", "code", "programId", "replaceOrders" }),
    command<list_draw_lan_confirmed>("list_desktop_draw_lan_confirmed"),
    command<get_followed_coordinator>("get_desktop_draw_lan_coordinator", ManagedAccess::Work),
    command<keep_followed_coordinator>("keep_desktop_draw_lan_coordinator", { "coordinator" }, ManagedAccess::Work),

    command<start_draw_lan<permit_of_copy>>("start_managed_draw_lan", { "address", "replaceOrders", "adoptOrders" }, ManagedAccess::Work),
    command<stop_managed_draw_lan>("stop_managed_draw_lan", ManagedAccess::Work),
    command<get_draw_lan_status<WorkspaceCall>>("get_managed_draw_lan_status", ManagedAccess::Work),
    command<preview_draw_lan<permit_of_copy>>("preview_managed_draw_lan", { "address", "code", "programId", "revision" }, ManagedAccess::Work),
    command<confirm_draw_lan<permit_of_copy>>("confirm_managed_draw_lan", { "address", "code", "programId", "revision", "leaseId", "reason" }, ManagedAccess::Work),
    command<release_draw_lan<permit_of_copy>>("release_managed_draw_lan", { "address", "code", "programId", "leaseId" }, ManagedAccess::Work),
    command<poll_draw_lan_confirmed<permit_of_copy>>("poll_managed_draw_lan_confirmed", { "address", "code", "programId", "replaceOrders" }, ManagedAccess::Work),
    command<list_draw_lan_confirmed>("list_managed_draw_lan_confirmed", ManagedAccess::Work),
};

}

}

std::span<Command const> coordination_commands()
{
    return commands::coordination_commands;
}
