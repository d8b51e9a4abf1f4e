/*
 * Converts bytes to hexadecimal text and back, taking each byte as two halves of four bits.
 */
#include "base/Hex.h"

std::string to_hex(ByteView bytes)
{
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (auto byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 0xf];
    }
    return text;
}

std::optional<Bytes> parse_hex(std::string_view text)
{
    // The even length also keeps text[i + 1] in the loop inside the text.
    if (text.size() % 2 != 0)
        return {};
    Bytes bytes;
    bytes.reserve(text.size() / 2);
    for (std::size_t i = 0; i < text.size(); i += 2) {
        auto high = parse_hex_digit(text[i]);
        auto low = parse_hex_digit(text[i + 1]);
        if (!high || !low)
            return {};
        // "aF" gives 10 << 4 | 15, which is 0xaf.
        bytes.push_back(*high << 4 | *low);
    }
    return bytes;
}
