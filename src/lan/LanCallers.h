#pragma once

#include <functional>

#include "lan/LanSession.h"

// Lets a caller prove himself.
using LanGreeting = std::function<Result<LanSession, LanError>(Socket)>;

// Takes the calls of the office's computers. Anybody on the network can call, so whoever has proven nothing gives way when more
// than some thirty call at a time: the oldest caller from the address that has the most. With those who have proven themselves
// the host talks, with four at a time; the others wait for their turn.
//
// When the network gives this computer another address, the listener moves there, and `on_move` hears where that is.
//
// Returns when the listener was told to stop or has failed, and every conversation has ended. One that throws has ended.
void serve_lan_callers(Listener&, LanGreeting const&, std::function<void(LanSession)> const& talk, std::function<void(Ipv4Endpoint const&)> const& on_move);
