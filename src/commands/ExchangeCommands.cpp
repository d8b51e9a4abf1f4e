/*
 * Lets the page exchange marks and jumping protocols as files, over the local network and with the
 * web service. File commands work on the open competition of the call. Network commands work on
 * exchanges that are members of the session in the application state, so an exchange started by
 * one call can be asked for its status or stopped by a later one. One template serves both kinds
 * of data, chosen by a member pointer or a journal as its argument.
 */
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "exchange/JournalExchange.h"
#include "lan/LanAddress.h"
#include "results/ScoreReview.h"

// Marks and protocols between the computers of an office, and with the web service. What is the same for both is written once.

namespace commands {

namespace {

Result<DesktopScoreSyncState> desktop_score_sync_status(SessionCall& call)
{
    return read_score_sync_status(call.competition);
}

Result<DesktopScoreSyncState> resolve_desktop_score_sync(SessionCall& call, DesktopScoreSyncResolution const& resolution)
{
    return resolve_score_sync_conflicts(call.competition, resolution);
}

// The body must hold at least one byte and at most 16 MiB, that is 16 << 20 = 16777216 bytes;
// otherwise the command is refused with score_sync_invalid before this runs.
Result<DesktopScoreSyncImport> import_desktop_score_sync(SessionCall& call, FileBody<16, ErrorCode::score_sync_invalid> const& file)
{
    return import_score_sync_file(call.competition, file.bytes);
}

Result<std::uint32_t> import_desktop_jumping_sync(SessionCall& call, FileBody<16, ErrorCode::jumping_sync_invalid> const& file)
{
    // The page gets just the number that the exchange returns, narrowed to 32 bits, where the
    // import of marks answers with a structure.
    return static_cast<std::uint32_t>(TRY(protocol_exchange.receive(call.competition, file.bytes)));
}

Result<DesktopScoreSyncExport> export_desktop_score_sync(SessionCall& call)
{
    return export_journal(call.competition, mark_exchange, call.folder());
}

Result<std::string> export_desktop_jumping_sync(SessionCall& call)
{
    // Unlike the export of marks, this answers with the file name alone.
    return TRY(export_journal(call.competition, protocol_exchange, call.folder())).file_name;
}

// The journal is a template argument, so each folder command is bound to its journal in the table
// below and needs nothing from the page.
template<JournalExchange const& journal>
Result<> open_folder(ScopedCall& call)
{
    return show_saved_files(call, journal.files);
}

// The constraint on the member pointer separates this from the web overload of the same name:
// score_lan and jumping_lan lead here, score_web and jumping_web to the other.
template<LanExchange DesktopDrawSession::*exchange>
Result<DesktopScoreLanStatus> start(ScopedCall& call, LanMode mode, std::string const& address)
{
    auto& lan = call.state.session.*exchange;
    // Parsed first, so that a bad address is refused before the session is held. The port comes
    // from the exchange itself, and the refusal is score_sync_invalid for jumping protocols too.
    auto const host = TRY(parse_lan_address(address, lan.port(), ErrorCode::score_sync_invalid));
    // The local variable keeps the hold until start has returned, since start is given the session
    // behind it.
    auto const session = TRY(call.state.session.hold());
    return lan.start({ call.state.databases, call.database_path(), *session }, mode, host);
}

template<WebExchange DesktopDrawSession::*exchange>
Result<WebExchangeStatus> start(ScopedCall& call, std::string const& origin, std::string const& token)
{
    auto const session = TRY(call.state.session.hold());
    // The web overload passes on the shared HTTPS client, the one that Dispatcher::close() stops
    // at the end of the program.
    return (call.state.session.*exchange).start({ call.state.databases, call.database_path(), *session }, call.state.https, origin, token);
}

// Takes the status type from the exchange's own status(). Nothing is evaluated in decltype, so no
// session is made for it.
template<auto exchange>
using StatusOf = decltype((std::declval<DesktopDrawSession>().*exchange).status());

template<auto exchange>
Result<StatusOf<exchange>> stop(ScopedCall& call)
{
    auto& running = call.state.session.*exchange;
    TRY(running.stop());
    // Asked after the stop has succeeded, so the answer shows the exchange as it is then; a failed
    // stop answers with its error instead.
    return running.status();
}

template<auto exchange>
Result<StatusOf<exchange>> get_status(ScopedCall& call)
{
    return (call.state.session.*exchange).status();
}

// A template appears once for each kind of data, and the member pointer must fit the command name
// beside it, as the return types of the two kinds may be equal and would not reveal a mix-up.
constexpr Command exchange_commands[] {
    command<desktop_score_sync_status>("desktop_score_sync_status", ManagedAccess::Work),
    command<resolve_desktop_score_sync>("resolve_desktop_score_sync", { "command" }, ManagedAccess::Work),
    command<import_desktop_score_sync>("import_desktop_score_sync"),
    command<import_desktop_jumping_sync>("import_desktop_jumping_sync"),
    command<export_desktop_score_sync>("export_desktop_score_sync"),
    command<export_desktop_jumping_sync>("export_desktop_jumping_sync"),
    command<open_folder<mark_exchange>>("open_desktop_score_sync_folder"),
    command<open_folder<protocol_exchange>>("open_desktop_jumping_sync_folder"),
    command<start<&DesktopDrawSession::score_lan>>("start_desktop_score_lan", { "mode", "address" }),
    command<start<&DesktopDrawSession::jumping_lan>>("start_desktop_jumping_lan", { "mode", "address" }),
    command<stop<&DesktopDrawSession::score_lan>>("stop_desktop_score_lan"),
    command<stop<&DesktopDrawSession::jumping_lan>>("stop_desktop_jumping_lan"),
    command<get_status<&DesktopDrawSession::score_lan>>("get_desktop_score_lan"),
    command<get_status<&DesktopDrawSession::jumping_lan>>("get_desktop_jumping_lan"),
    command<start<&DesktopDrawSession::score_web>>("start_desktop_score_cloud", { "origin", "token" }),
    command<start<&DesktopDrawSession::jumping_web>>("start_desktop_jumping_cloud", { "origin", "token" }),
    command<stop<&DesktopDrawSession::score_web>>("stop_desktop_score_cloud"),
    command<stop<&DesktopDrawSession::jumping_web>>("stop_desktop_jumping_cloud"),
    command<get_status<&DesktopDrawSession::score_web>>("get_desktop_score_cloud"),
    command<get_status<&DesktopDrawSession::jumping_web>>("get_desktop_jumping_cloud"),
};

}

}

std::span<Command const> exchange_commands()
{
    return commands::exchange_commands;
}
