/*
 * Converts between bytes and base64 text through a bit accumulator, with one decoding routine that
 * serves both alphabets through tables built at compile time.
 */
#include "base/Base64Url.h"

#include <array>

namespace {

constexpr std::string_view url_alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
constexpr std::string_view plain_alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::uint8_t not_a_digit = 0xff;

consteval std::array<std::uint8_t, 256> values_of(std::string_view alphabet)
{
    std::array<std::uint8_t, 256> values {};
    values.fill(not_a_digit);
    for (std::size_t i = 0; i < alphabet.size(); ++i)
        values[static_cast<unsigned char>(alphabet[i])] = static_cast<std::uint8_t>(i);
    return values;
}

constexpr auto url_values = values_of(url_alphabet);
constexpr auto plain_values = values_of(plain_alphabet);

std::optional<Bytes> decode(std::string_view text, std::array<std::uint8_t, 256> const& values)
{
    // A single digit left over carries six bits, too few for a byte, so a length such as 5 cannot
    // occur.
    if (text.size() % 4 == 1)
        return {};
    Bytes bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    std::uint32_t bits = 0;
    int bit_count = 0;
    for (char character : text) {
        auto value = values[static_cast<unsigned char>(character)];
        if (value == not_a_digit)
            return {};
        // Bits already written out are not cleared but drift off the top; only the lowest
        // bit_count bits still matter.
        bits = bits << 6 | value;
        bit_count += 6;
        if (bit_count >= 8) {
            bit_count -= 8;
            bytes.push_back(static_cast<std::uint8_t>(bits >> bit_count));
        }
    }
    // Two digits carry 12 bits for one byte, which leaves 4: "QQ" gives 0x41, while "QR" has a 1
    // among those 4 and is refused.
    if ((bits & ((1u << bit_count) - 1)) != 0)
        return {};
    return bytes;
}

}

std::string encode_base64url(ByteView bytes)
{
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    std::uint32_t bits = 0;
    int bit_count = 0;
    for (auto byte : bytes) {
        bits = bits << 8 | byte;
        bit_count += 8;
        while (bit_count >= 6) {
            bit_count -= 6;
            text += url_alphabet[bits >> bit_count & 63];
        }
    }
    if (bit_count > 0)
        text += url_alphabet[bits << (6 - bit_count) & 63];
    return text;
}

std::optional<Bytes> decode_base64url(std::string_view text)
{
    return decode(text, url_values);
}

std::optional<Bytes> decode_base64(std::string_view text)
{
    // Together with the limit of two, this makes the padding fit: "QQ==" passes, while "Q==="
    // keeps one '=', which is no digit.
    if (text.size() % 4 != 0)
        return {};
    for (int padding = 0; padding < 2 && text.ends_with('='); ++padding)
        text.remove_suffix(1);
    return decode(text, plain_values);
}
