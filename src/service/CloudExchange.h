#pragma once

#include "platform/Https.h"

// One exchange of a journal with a web service whose address and code an operator has entered.

enum class CloudExchangeFailure : std::uint8_t {
    NotConnected,
    Interrupted, // also by a service that is overloaded
    AccessEnded,
    RosterStale, // the roster has changed there, or the competition is cancelled
    Rejected, // for any other reason, a wrong address or code included
};

constexpr std::size_t most_journal_bytes = 16 << 20;

// Sends this computer's journal to a path of the service, and answers what that has. With a port, a stand-in on this computer takes its place.
Result<std::string, CloudExchangeFailure> exchange_journal(HttpsClient const&, std::string_view origin, std::string_view token, std::string_view path, std::string_view journal, std::stop_token, std::optional<std::uint16_t> stand_in_port = {});
