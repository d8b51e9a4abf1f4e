#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "json/Record.h"
#include "lan/LanSession.h"
#include "results/ScoreReview.h"

// The exchange of marks and protocols between office computers, as the page sees it.

struct DesktopScoreSyncImport {
    std::uint64_t added { 0 }; // operations that are new here
    std::uint64_t duplicates { 0 };
    DesktopScoreSyncState state; // after the import

    static json::Table const fields;
};

struct DesktopScoreSyncExport {
    std::string file_name;
    std::string path; // with the name
    std::uint64_t operation_count { 0 };

    static json::Table const fields;
};

enum class DesktopScoreLanState : std::uint8_t {
    Stopped,
    Waiting, // for the other computer
    Connecting,
    Connected,
    Unavailable, // the connection broke off, and is tried again
};

constexpr std::array<std::string_view, 5> spellings(DesktopScoreLanState)
{
    return { "stopped", "waiting", "connecting", "connected", "unavailable" };
}

// An exchange over the local network, of marks or of protocols.
struct DesktopScoreLanStatus {
    std::optional<LanMode> mode; // absent while it is stopped, as is the address
    std::optional<std::string> address; // of the host, with its port
    DesktopScoreLanState state { DesktopScoreLanState::Stopped };
    std::uint64_t received { 0 }; // operations since the start
    std::uint64_t revision { 0 }; // another one: the journal has changed
    std::optional<std::uint64_t> last_successful_at; // in milliseconds since 1970
    std::optional<std::string> message; // says more than the state

    bool is_running() const { return state != DesktopScoreLanState::Stopped; }

    bool operator==(DesktopScoreLanStatus const&) const = default;
    static json::Table const fields;
};

enum class WebExchangeState : std::uint8_t {
    Stopped,
    Connecting,
    Connected,
    Unavailable, // the latest exchange failed, and is tried again
    Denied, // the service has ended the access or has another roster, and the exchange is over
};

constexpr std::array<std::string_view, 5> spellings(WebExchangeState)
{
    return { "stopped", "connecting", "connected", "unavailable", "denied" };
}

// An exchange with the organiser's web service, of marks or of protocols.
struct WebExchangeStatus {
    WebExchangeState state { WebExchangeState::Stopped };
    std::uint64_t received { 0 }; // operations since the start
    std::uint64_t revision { 0 }; // another one: the journal has changed
    std::optional<std::uint64_t> last_successful_at; // in milliseconds since 1970
    std::optional<std::string> message; // says more than the state

    bool is_running() const { return state != WebExchangeState::Stopped && state != WebExchangeState::Denied; }

    bool operator==(WebExchangeStatus const&) const = default;
    static json::Table const fields;
};
