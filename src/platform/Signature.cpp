#include "platform/Signature.h"

#include <openssl/evp.h>

#include <memory>

namespace {

struct Free {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};
using Key = std::unique_ptr<EVP_PKEY, Free>;
using Context = std::unique_ptr<EVP_MD_CTX, Free>;

Key key_of(Bytes32 const& seed)
{
    return Key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, seed.data(), seed.size()));
}

}

Result<Bytes32> SigningKey::public_key() const
{
    auto const key = key_of(seed);
    Bytes32 bytes;
    auto size = bytes.size();
    if (!key || !EVP_PKEY_get_raw_public_key(key.get(), bytes.data(), &size))
        return fail(ErrorCode::storage_unavailable);
    return bytes;
}

Result<SignatureBytes> SigningKey::sign(ByteView message) const
{
    auto const key = key_of(seed);
    Context const context(EVP_MD_CTX_new());
    SignatureBytes signature;
    auto size = signature.size();
    if (!key || !context || !EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get())
        || !EVP_DigestSign(context.get(), signature.data(), &size, message.data(), message.size()))
        return fail(ErrorCode::storage_unavailable);
    return signature;
}

bool is_signed_by(Bytes32 const& public_key, ByteView message, ByteView signature)
{
    Key const key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, public_key.data(), public_key.size()));
    Context const context(EVP_MD_CTX_new());
    return key && context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get())
        && EVP_DigestVerify(context.get(), signature.data(), signature.size(), message.data(), message.size()) == 1;
}
