#pragma once

#include <functional>

#include "lan/LanSession.h"

// One request for a start order and its reply, each a text of at most 1 MiB: all that a connection to the computer which
// confirms start orders carries.

// What the two computers must prove beside the key. An ordinary competition asks for nothing more.
struct DrawAdmission {
    using Check = std::function<Result<>()>;

    // Names the exchange, so that nobody takes part in one that asks for other proofs.
    std::string_view hello = "trevalon.desktop-draw-lan:1";
    // Where the right of this computer can end while the competition is open: whether it has, for good. One that can't be read at
    // the moment has not.
    std::function<bool()> has_ended {};
    // The right of this computer, before it connects to another or answers one.
    std::function<Result<>(LanMode)> check = [](LanMode) { return Result<> {}; };
    // Over the open session, before the request. Answers how to find out whether both may still take part, which is asked
    // before the request is sent or handled, and again before the reply is.
    std::function<Result<Check, LanError>(LanSession&, LanMode)> meet = [](LanSession&, LanMode) { return Check([] { return Result<> {}; }); };
};

// On a session that was opened with the admission's hello. Eight seconds are left for request and reply.
Result<Bytes, LanError> exchange_draw_request_as_peer(LanSession, ByteView request, DrawAdmission const& = {});

// A handler that fails leaves the partner without a reply.
Result<void, LanError> serve_draw_request_as_host(LanSession, std::function<Result<Bytes>(ByteView request)> const& handler, DrawAdmission const& = {});
