/*
 * Derives the values that belong to one installation from its secret by HMAC-SHA-256, and seals
 * values so that opening them takes both this secret and an operator's code. An envelope's key is
 * made from secret, salt, context and code, and the context is also handed to the sealing itself,
 * so seal and open must be given the same one.
 */
#include "managed/InstallationSecret.h"

#include "base/Hex.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

static constexpr json::Field envelope_fields[] {
    json::field<&CodeEnvelope::salt>("salt"),
    json::field<&CodeEnvelope::encrypted>("encrypted"),
};
json::Table const CodeEnvelope::fields { "Envelope", json::closed, envelope_fields };

Bytes32 InstallationSecret::derive(std::string_view context, std::initializer_list<std::string_view> parts) const
{
    auto message = join_bytes(context);
    // Each part follows its length, so the parts "ab", "c" and "a", "bc" derive different values.
    for (auto part : parts)
        append_to(message, join_bytes(std::uint64_t { part.size() }, part));
    return hmac_sha256(m_bytes, message);
}

std::string InstallationSecret::installation_id() const
{
    return to_hex(sha256(derive("trevalon.offline-workspace.installation:1")));
}

static Bytes32 envelope_key(Bytes32 const& secret, Bytes32 const& salt, OperatorCode const& code, std::string_view context)
{
    return hkdf_sha256(secret, salt, join_bytes(context, ":", code.text()));
}

Result<CodeEnvelope> CodeEnvelope::seal(InstallationSecret const& secret, OperatorCode const& code, std::string_view context, ByteView value)
{
    CodeEnvelope envelope;
    // With a fresh salt, the same value sealed twice under one code gets two different keys.
    TRY_OR(fill_with_random_bytes(envelope.salt), ErrorCode::managed_access_unavailable);
    auto const key = envelope_key(secret.m_bytes, envelope.salt, code, context);
    envelope.encrypted = TRY_OR(seal_record(key, bytes_of(context), value), ErrorCode::managed_access_unavailable);
    return envelope;
}

Result<Bytes> CodeEnvelope::open(InstallationSecret const& secret, OperatorCode const& code, std::string_view context) const
{
    auto const key = envelope_key(secret.m_bytes, salt, code, context);
    return TRY_OR(open_sealed_record(key, bytes_of(context), encrypted), ErrorCode::managed_operator_code_invalid);
}
