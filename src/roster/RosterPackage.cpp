/*
 * Turns package text and a key into a checked roster, and transfer codes into keys and back.
 * Opening works from the outside in: size, envelope, format, version and ciphertext length are
 * tested before the key is looked at, then the envelope's parts are joined, decrypted, read as a
 * roster and checked for soundness. The first failure ends the opening.
 */
#include "roster/RosterPackage.h"

#include "base/Base64Url.h"
#include "platform/Sealing.h"
#include "roster/RosterCheck.h"

static constexpr json::Field envelope_fields[] {
    json::field<&RosterEnvelope::format, json::PlainString>("format"),
    json::field<&RosterEnvelope::version>("version"),
    json::field<&RosterEnvelope::nonce, json::PlainString>("nonce"),
    json::field<&RosterEnvelope::ciphertext, json::PlainString>("ciphertext"),
    json::field<&RosterEnvelope::tag, json::PlainString>("tag"),
};
json::Table const RosterEnvelope::fields { "Envelope", json::closed, envelope_fields };

std::optional<Bytes32> decode_transfer_code(std::string_view code)
{
    return decode_base64url_as<Bytes32>(code);
}

std::string encode_transfer_code(Bytes32 const& key)
{
    return encode_base64url(key);
}

// The envelope's parts in the layout of a sealed record.
static std::optional<Bytes> sealed_record_of(RosterEnvelope const& envelope)
{
    auto nonce = decode_base64url_as<std::array<std::uint8_t, 12>>(envelope.nonce);
    auto tag = decode_base64url_as<std::array<std::uint8_t, 16>>(envelope.tag);
    auto ciphertext = decode_base64url(envelope.ciphertext);
    if (!nonce || !tag || !ciphertext)
        return {};
    // The order is part of the format: one byte of value 1, then nonce and tag, so 1 + 12 + 16 =
    // 29 bytes stand before the ciphertext.
    return join_bytes(std::uint8_t { 1 }, *nonce, *tag, *ciphertext);
}

Result<OpenRoster> open_desktop_roster_package(std::string_view package, std::optional<Bytes32> const& key)
{
    if (package.size() > greatest_package_size)
        return fail(ErrorCode::invalid_roster_package);
    auto envelope = TRY_OR(json::read<RosterEnvelope>(package), ErrorCode::invalid_roster_package);
    if (envelope.format != RosterEnvelope::only_format)
        return fail(ErrorCode::invalid_roster_package);
    if (envelope.version != RosterEnvelope::only_version)
        return fail(ErrorCode::unsupported_roster_version);
    // Without padding, 4,194,304 bytes take 4,194,304 * 4 / 3 characters, which rounds up to the
    // 5,592,406 allowed here.
    if (envelope.ciphertext.empty() || envelope.ciphertext.size() > RosterEnvelope::greatest_ciphertext_length)
        return fail(ErrorCode::invalid_roster_package);

    // Tested only now, so that text which is no package is reported as such even when the code was
    // mistyped too.
    if (!key)
        return fail(ErrorCode::invalid_transfer_code);
    auto sealed = sealed_record_of(envelope);
    if (!sealed)
        return fail(ErrorCode::invalid_roster_package);
    auto text = TRY_OR(open_sealed_record(*key, bytes_of(RosterEnvelope::associated_data), *sealed), ErrorCode::invalid_roster_package);

    auto roster = TRY_OR(json::read<DesktopRoster>(text_of(text)), ErrorCode::invalid_roster_package);
    // The roster has a version of its own, apart from the envelope's, and it can be read only
    // after decryption.
    if (roster.abi_version != "1")
        return fail(ErrorCode::unsupported_roster_version);
    if (!is_sound(roster))
        return fail(ErrorCode::invalid_roster_package);
    return OpenRoster { std::move(roster), *key };
}
