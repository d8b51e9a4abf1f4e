#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawLeases.h"
#include "coordination/DrawReserve.h"
#include "lan/LanAddress.h"

// The start orders of all computers of an office. While a command waits for another computer it holds neither the
// workspace nor its database, so that both can be closed meanwhile; that ends the wait with draw_locked.

namespace commands {

namespace {

Result<DrawLanEndpoint> start_desktop_draw_lan(ScopedCall& call, std::string const& address)
{
    auto const endpoint = TRY(parse_draw_lan_address(address));
    auto const path = call.database_path();
    auto const session = TRY(call.state.session.hold());
    TRY(ensure_no_reserve_copy(path));
    return call.state.session.draw_coordinator.start({ call.state.databases, path, *session }, endpoint);
}

Result<> stop_desktop_draw_lan(ScopedCall& call)
{
    return call.state.session.draw_coordinator.stop();
}

Result<std::optional<DrawLanEndpoint>> get_desktop_draw_lan_status(ScopedCall& call)
{
    return call.state.session.draw_coordinator.endpoint();
}

// Sends the request that the function makes of the open competition.
Result<LanDrawResponse> ask_coordinator(ScopedCall& call, std::string const& address, std::string const& code, auto const& make_request)
{
    DrawLanPartner coordinator { .address = TRY(parse_draw_lan_address(address)), .code = code };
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

Result<LanDrawResponse> preview_desktop_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::uint32_t revision)
{
    return ask_coordinator(call, address, code, [&](OpenCompetition& competition) -> Result<DrawLanRequest::Preview> {
        return DrawLanRequest::Preview { TRY(build_lan_draw_candidate(competition, program_id, revision)) };
    });
}

Result<LanDrawResponse> confirm_desktop_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::uint32_t revision, std::string const& lease_id, std::string const& reason)
{
    return ask_coordinator(call, address, code, [&](OpenCompetition& competition) -> Result<DrawLanRequest::Confirm> {
        return DrawLanRequest::Confirm { TRY(build_lan_draw_candidate(competition, program_id, revision)), lease_id, reason };
    });
}

Result<LanDrawResponse> release_desktop_draw_lan(ScopedCall& call, std::string const& address, std::string const& code, std::string const& program_id, std::string const& lease_id)
{
    return ask_coordinator(call, address, code, [&](OpenCompetition&) -> Result<DrawLanRequest::Release> {
        return DrawLanRequest::Release { program_id, lease_id };
    });
}

// Nothing when neither the coordinator nor this computer has a confirmed order of the program.
Result<std::optional<DesktopDrawLanConfirmed>> poll_desktop_draw_lan_confirmed(ScopedCall& call, WorkspaceEpoch const& epoch, std::string const& address, std::string const& code, std::string const& program_id)
{
    DrawLanPartner coordinator { .address = TRY(parse_draw_lan_address(address)), .code = code };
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

Result<std::vector<DesktopDrawLanConfirmed>> list_desktop_draw_lan_confirmed(SessionCall& call)
{
    return list_draw_lan_confirmed(call.competition);
}

constexpr Command coordination_commands[] {
    command<start_desktop_draw_lan>("start_desktop_draw_lan", { "address" }),
    command<stop_desktop_draw_lan>("stop_desktop_draw_lan"),
    command<get_desktop_draw_lan_status>("get_desktop_draw_lan_status"),
    command<preview_desktop_draw_lan>("preview_desktop_draw_lan", { "address", "code", "programId", "revision" }),
    command<confirm_desktop_draw_lan>("confirm_desktop_draw_lan", { "address", "code", "programId", "revision", "leaseId", "reason" }),
    command<release_desktop_draw_lan>("release_desktop_draw_lan", { "address", "code", "programId", "leaseId" }),
    command<poll_desktop_draw_lan_confirmed>("poll_desktop_draw_lan_confirmed", { "address", "code", "programId" }),
    command<list_desktop_draw_lan_confirmed>("list_desktop_draw_lan_confirmed"),
};

}

}

std::span<Command const> coordination_commands()
{
    return commands::coordination_commands;
}
