#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawLeases.h"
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
    auto const copy = call.state.managed.open_copy();
    if (!copy || copy->slot->folder != call.folder())
        return fail(ErrorCode::managed_access_denied);
    auto enrollment = TRY(load_lan_enrollment(call.state.managed_storage, copy->slot));
    if (!enrollment)
        return fail(ErrorCode::managed_access_denied);
    return admit_by_permit(std::move(*enrollment));
}

template<auto find_admission>
Result<DrawLanEndpoint> start_draw_lan(ScopedCall& call, std::string const& address)
{
    auto const endpoint = TRY(parse_draw_lan_address(address));
    auto admission = TRY(find_admission(call));
    auto const session = TRY(call.state.session.hold());
    auto const database = TRY(locate_coordinated_workspace(call.database_path(), DrawLanMode::Normal));
    return call.state.session.draw_coordinator.start({ call.state.databases, database, *session }, endpoint, DrawLanMode::Normal, {}, std::move(admission));
}

template<typename Context>
Result<> stop_draw_lan(Context& call)
{
    return call.state.session.draw_coordinator.stop();
}

template<typename Context>
Result<std::optional<DrawLanEndpoint>> get_draw_lan_status(Context& call)
{
    return call.state.session.draw_coordinator.endpoint();
}

// Sends the request that the function makes of the open competition.
template<auto find_admission>
Result<LanDrawResponse> ask_coordinator(ScopedCall& call, std::string const& address, std::string const& code, auto const& make_request)
{
    DrawLanPartner coordinator { .address = TRY(parse_draw_lan_address(address)), .code = code };
    coordinator.admission = TRY(find_admission(call));
    std::shared_ptr<DrawLanClient> client;
    DrawLanRequest request;
    {
        auto session = TRY(SessionCall::open(call.state, std::move(call.scope)));
        coordinator.competition_key = session.competition.key;
        coordinator.package_digest = TRY(session.competition.package_digest());
        request.kind = TRY(make_request(session.competition));
        client = session.session.draw_changes();
    }
    return client->send(coordinator, request);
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
    return ask_coordinator<find_admission>(call, address, code, [&](OpenCompetition& competition) -> Result<DrawLanRequest::Confirm> {
        return DrawLanRequest::Confirm { TRY(build_lan_draw_candidate(competition, program_id, revision)), lease_id, reason };
    });
}

template<auto find_admission>
Result<LanDrawResponse> release_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::string const& lease_id)
{
    return ask_coordinator<find_admission>(call, address, code, [&](OpenCompetition&) -> Result<DrawLanRequest::Release> {
        return DrawLanRequest::Release { program_id, lease_id };
    });
}

// Nothing when neither the coordinator nor this computer has a confirmed order of the program.
template<auto find_admission>
Result<std::optional<DesktopDrawLanConfirmed>> poll_draw_lan_confirmed(ScopedCall& call, WorkspaceEpoch const& epoch, std::string const& address, std::string const& code, std::string const& program_id)
{
    DrawLanPartner coordinator { .address = TRY(parse_draw_lan_address(address)), .code = code };
    coordinator.admission = TRY(find_admission(call));
    std::shared_ptr<DrawLanClient> client;
    DrawLanRequest::PullConfirmed request { .program_id = program_id };
    {
        auto session = TRY(SessionCall::open(call.state, std::move(call.scope)));
        coordinator.competition_key = session.competition.key;
        coordinator.package_digest = TRY(session.competition.package_digest());
        if (auto known = TRY(load_confirmed_snapshot(session.competition, program_id)))
            request.known = std::move(known->cursor);
        client = session.session.draw_news();
    }
    auto const response = TRY(client->send(coordinator, { std::move(request) }));

    // Only for the competition that asked.
    auto scope = TRY_OR(call.state.scopes.claim_command_scope(epoch.text), ErrorCode::draw_locked);
    auto session = TRY(SessionCall::open(call.state, std::move(scope)));
    if (session.session.draw_news() != client)
        return fail(ErrorCode::draw_locked);
    TRY(coordinator.admission.check(LanMode::peer));
    auto const* confirmed = std::get_if<LanDrawResponse::ConfirmedSnapshot>(&response.kind);
    if (!confirmed || (confirmed->snapshot && confirmed->snapshot->program_id != program_id))
        return fail(ErrorCode::draw_lan_conflict);
    auto stored = confirmed->snapshot;
    if (stored)
        TRY(store_confirmed_snapshot(session.competition, *stored));
    else
        stored = TRY(load_confirmed_snapshot(session.competition, program_id));
    return stored ? std::optional(to_confirmed_list(std::move(*stored))) : std::nullopt;
}

Result<std::vector<DesktopDrawLanConfirmed>> list_draw_lan_confirmed(SessionCall& call)
{
    return ::list_draw_lan_confirmed(call.competition);
}

constexpr Command coordination_commands[] {
    command<start_draw_lan<nothing_more>>("start_desktop_draw_lan", { "address" }),
    command<stop_draw_lan<ScopedCall>>("stop_desktop_draw_lan"),
    command<get_draw_lan_status<ScopedCall>>("get_desktop_draw_lan_status"),
    command<preview_draw_lan<nothing_more>>("preview_desktop_draw_lan", { "address", "code", "programId", "revision" }),
    command<confirm_draw_lan<nothing_more>>("confirm_desktop_draw_lan", { "address", "code", "programId", "revision", "leaseId", "reason" }),
    command<release_draw_lan<nothing_more>>("release_desktop_draw_lan", { "address", "code", "programId", "leaseId" }),
    command<poll_draw_lan_confirmed<nothing_more>>("poll_desktop_draw_lan_confirmed", { "address", "code", "programId" }),
    command<list_draw_lan_confirmed>("list_desktop_draw_lan_confirmed"),

    command<start_draw_lan<permit_of_copy>>("start_managed_draw_lan", { "address" }, ManagedAccess::Work),
    command<stop_draw_lan<WorkspaceCall>>("stop_managed_draw_lan", ManagedAccess::Work),
    command<get_draw_lan_status<WorkspaceCall>>("get_managed_draw_lan_status", ManagedAccess::Work),
    command<preview_draw_lan<permit_of_copy>>("preview_managed_draw_lan", { "address", "code", "programId", "revision" }, ManagedAccess::Work),
    command<confirm_draw_lan<permit_of_copy>>("confirm_managed_draw_lan", { "address", "code", "programId", "revision", "leaseId", "reason" }, ManagedAccess::Work),
    command<release_draw_lan<permit_of_copy>>("release_managed_draw_lan", { "address", "code", "programId", "leaseId" }, ManagedAccess::Work),
    command<poll_draw_lan_confirmed<permit_of_copy>>("poll_managed_draw_lan_confirmed", { "address", "code", "programId" }, ManagedAccess::Work),
    command<list_draw_lan_confirmed>("list_managed_draw_lan_confirmed", ManagedAccess::Work),
};

}

}

std::span<Command const> coordination_commands()
{
    return commands::coordination_commands;
}
