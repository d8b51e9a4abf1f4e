/*
 * Derives the Ed25519 public key by loading the seed as OpenSSL's raw private key; a seed that
 * cannot be loaded is reported, not thrown.
 */
#include "platform/Signature.h"

#include <openssl/evp.h>

#include <memory>

Result<Bytes32> signing_public_key(Bytes32 const& seed)
{
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> const key { EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, seed.data(), seed.size()), EVP_PKEY_free };
    Bytes32 bytes;
    auto size = bytes.size();
    if (!key || !EVP_PKEY_get_raw_public_key(key.get(), bytes.data(), &size))
        return fail(ErrorCode::storage_unavailable);
    return bytes;
}
