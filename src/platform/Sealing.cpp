/*
 * Seals and opens records with AES-256-GCM and computes SHA-256, HMAC and HKDF through OpenSSL.
 * seal_record and open_sealed_record lay out or take apart the stored bytes, and both hand the
 * cipher work to run_aes_gcm_record, which differs between them only in how it treats the tag.
 * Failures there come back as an error code, while the digest functions throw std::bad_alloc.
 */
#include "platform/Sealing.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/sha.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <new>

#include "platform/Random.h"

namespace {

constexpr std::uint8_t seal_version = 1;
constexpr std::size_t nonce_offset = 1;
// The length that OpenSSL takes for GCM unless told otherwise. run_aes_gcm_record sets no other,
// so a change here needs one there too.
constexpr std::size_t nonce_size = 12;
constexpr std::size_t tag_offset = nonce_offset + nonce_size;
constexpr std::size_t tag_size = 16;
static_assert(tag_offset + tag_size == seal_overhead);

enum class Direction {
    Open,
    Seal,
};

// One pass of AES-256-GCM. The output is as long as the input. Sealing writes the tag, opening verifies it.
bool run_aes_gcm_record(Direction direction, Bytes32 const& key, std::uint8_t const* nonce, std::uint8_t* tag, ByteView associated_data, ByteView input, std::uint8_t* output)
{
    // OpenSSL counts these lengths as int, so a longer input would be cut by the casts below.
    if (associated_data.size() > INT_MAX || input.size() > INT_MAX)
        return false;
    // Looked up once: that takes as long as a short record.
    static auto const* const cipher = EVP_CIPHER_fetch(nullptr, "AES-256-GCM", nullptr);
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context { EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free };
    int written = 0;
    // With a null output the first update takes its bytes as associated data, which is
    // authenticated but not enciphered. It has to come before the record itself.
    if (!context
        || !EVP_CipherInit_ex2(context.get(), cipher, key.data(), nonce, direction == Direction::Seal, nullptr)
        || !EVP_CipherUpdate(context.get(), nullptr, &written, associated_data.data(), static_cast<int>(associated_data.size()))
        || !EVP_CipherUpdate(context.get(), output, &written, input.data(), static_cast<int>(input.size())))
        return false;
    // The expected tag must be in place before the final step, which compares it. When sealing,
    // the tag exists only after that step and is fetched last.
    if (direction == Direction::Open && !EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_SET_TAG, tag_size, tag))
        return false;
    if (EVP_CipherFinal_ex(context.get(), output + written, &written) <= 0)
        return false;
    return direction == Direction::Open || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_GET_TAG, tag_size, tag);
}

}

Result<Bytes> seal_record(Bytes32 const& key, ByteView associated_data, ByteView record)
{
    // A record of 100 bytes gives 129: 1 for the version, 12 for the nonce, 16 for the tag, then
    // the enciphered record.
    Bytes sealed(seal_overhead + record.size());
    sealed[0] = seal_version;
    TRY(fill_with_random_bytes({ &sealed[nonce_offset], nonce_size }));
    if (!run_aes_gcm_record(Direction::Seal, key, &sealed[nonce_offset], &sealed[tag_offset], associated_data, record, sealed.data() + seal_overhead))
        return fail(ErrorCode::storage_unavailable);
    return sealed;
}

Result<Bytes> open_sealed_record(Bytes32 const& key, ByteView associated_data, ByteView sealed)
{
    if (sealed.size() <= seal_overhead || sealed[0] != seal_version)
        return fail(ErrorCode::storage_unavailable);
    // A copy, because OpenSSL's control call wants a pointer to bytes that may be written, and the
    // sealed view is only for reading.
    std::array<std::uint8_t, tag_size> tag;
    std::ranges::copy(sealed.subspan(tag_offset, tag_size), tag.begin());
    Bytes record(sealed.size() - seal_overhead);
    // The deciphered bytes are in the buffer before the tag has been compared. On a mismatch they
    // are dropped here and never reach the caller.
    if (!run_aes_gcm_record(Direction::Open, key, &sealed[nonce_offset], tag.data(), associated_data, sealed.subspan(seal_overhead), record.data()))
        return fail(ErrorCode::storage_unavailable);
    return record;
}

Bytes32 sha256(ByteView bytes)
{
    Bytes32 digest;
    if (!SHA256(bytes.data(), bytes.size(), digest.data()))
        throw std::bad_alloc();
    return digest;
}

RunningSha256::RunningSha256()
    : m_context(EVP_MD_CTX_new())
{
    if (!m_context || !EVP_DigestInit_ex(m_context.get(), EVP_sha256(), nullptr))
        throw std::bad_alloc();
}

void RunningSha256::Free::operator()(EVP_MD_CTX* context) const
{
    EVP_MD_CTX_free(context);
}

void RunningSha256::add(ByteView bytes)
{
    if (!EVP_DigestUpdate(m_context.get(), bytes.data(), bytes.size()))
        throw std::bad_alloc();
}

Bytes32 RunningSha256::finish()
{
    Bytes32 digest;
    // This closes the context, which is not set up again: add and finish must not follow.
    if (!EVP_DigestFinal_ex(m_context.get(), digest.data(), nullptr))
        throw std::bad_alloc();
    return digest;
}

Bytes32 hmac_sha256(Bytes32 const& key, ByteView message)
{
    Bytes32 code;
    if (!HMAC(EVP_sha256(), key.data(), key.size(), message.data(), message.size(), code.data(), nullptr))
        throw std::bad_alloc();
    return code;
}

// The inner HMAC, keyed with the salt, extracts a key from the material. The outer one expands it
// over info and the block number 1.
Bytes32 hkdf_sha256(Bytes32 const& key_material, Bytes32 const& salt, ByteView info)
{
    // One block of output is all that a key of 32 bytes needs.
    Bytes block(info.begin(), info.end());
    block.push_back(1);
    return hmac_sha256(hmac_sha256(salt, key_material), block);
}

bool equal_in_constant_time(ByteView a, ByteView b)
{
    // The lengths are compared first, since CRYPTO_memcmp reads the same number of bytes from
    // both.
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}
