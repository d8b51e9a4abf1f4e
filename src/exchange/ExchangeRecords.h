#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/Record.h"
#include "lan/LanSession.h"

// The exchange of marks and protocols between office computers, as the page sees it.

// One mark of one judge for which the computers, or the journal and the saved result, hold different values.
struct DesktopScoreCell {
    std::string program_id;
    std::string program_label;
    std::string performance_id;
    std::string pair_label; // rider and horse
    std::string assignment_id;
    std::string judge_label;
    std::string element_id;
    std::string element_label;
    std::vector<std::optional<Decimal>> versions; // in the journal, each value once; an absent one is a mark that was deleted
    // In this computer's saved result: absent when it was never entered here, with nothing in it when it was deleted.
    std::optional<std::optional<Decimal>> local_mark;
    bool conflicted { false }; // the computers disagree, and a person has to decide
    std::string revision; // of exactly these values; a decision names it

    bool operator==(DesktopScoreCell const&) const = default;
    static json::Table const fields;
};

struct DesktopScoreSyncState {
    std::uint64_t operation_count { 0 }; // in the journal
    std::vector<DesktopScoreCell> cells; // those that need a look

    bool operator==(DesktopScoreSyncState const&) const = default;
    static json::Table const fields;
};

// What the judge's sheet says for a cell.
struct DesktopScoreSyncResolution {
    std::string program_id;
    std::string performance_id;
    std::string assignment_id;
    std::string element_id;
    std::string revision; // of the cell that the operator saw
    std::optional<std::string> mark; // absent: there is none

    static json::Table const fields;
};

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
