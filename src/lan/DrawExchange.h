#pragma once

#include <functional>

#include "lan/LanSession.h"

// One request for a start order and its reply, each a text of at most 1 MiB: all that a connection to the computer which
// confirms start orders carries.

// Eight seconds are left for both once the session is open.
Result<Bytes, LanError> send_draw_request(LanSession&, ByteView request);

// A handler that fails leaves the partner without a reply.
Result<void, LanError> answer_draw_request(LanSession&, std::function<Result<Bytes>(ByteView request)> const& handler);

// The same on a fresh connection.
Result<Bytes, LanError> exchange_draw_request_as_peer(Socket, Bytes32 const& key, Bytes32 const& binding, ByteView request);
Result<void, LanError> serve_draw_request_as_host(Socket, Bytes32 const& key, Bytes32 const& binding, std::function<Result<Bytes>(ByteView request)> const& handler);
