#pragma once

#include <functional>

#include "platform/Socket.h"

// Takes the calls of the office's computers, each on a thread of its own, so that a silent one keeps no other waiting. Returns
// when the listener was told to stop or has failed, and every conversation has ended. One that throws has ended.
void serve_lan_callers(Listener&, std::function<void(Socket)> const& talk);
