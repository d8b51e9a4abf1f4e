#pragma once

#include "base/Bytes.h"
#include "base/Result.h"

// Ed25519 signatures (RFC 8032).

using SignatureBytes = std::array<std::uint8_t, 64>;

struct SigningKey {
    Bytes32 seed;

    Result<Bytes32> public_key() const;
    Result<SignatureBytes> sign(ByteView message) const;
};

// False for whatever is no signature of the message by the owner of that key.
bool is_signed_by(Bytes32 const& public_key, ByteView message, ByteView signature);
