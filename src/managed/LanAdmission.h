#pragma once

#include "lan/DrawExchange.h"
#include "managed/LanPermits.h"

// Computers with copies of one competition exchange start orders by permit alone. Between the handshake and the request both show
// theirs, each in a frame of at most 4096 bytes (lan/LanSession.h):
//
//     from   to     record
//     host   peer   {"permit":{"payload":"…","signature":"…"}}, "managed-host-permit"
//     peer   host   likewise, "managed-peer-permit"
//
// The host's must be a coordinator's, the peer's a peer's, and both for copies of the same competition with the same roster. Each
// computer also goes on checking its own right: the exchange ends with the first permit that ends, and when a copy is closed.
DrawAdmission admit_by_permit(ManagedLanEnrollment);
