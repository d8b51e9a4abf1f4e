#pragma once

#include "base/Bytes.h"
#include "base/Result.h"

// The public key of whoever signs with the Ed25519 key (RFC 8032) that grows from this seed.
Result<Bytes32> signing_public_key(Bytes32 const& seed);
