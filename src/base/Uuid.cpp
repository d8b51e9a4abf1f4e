/*
 * Reads, makes and writes identifiers held as two 64-bit halves, with the first sixteen digits in
 * the high one. parse does the digit work for every text form; the other readers first check the
 * form and then hand the text on to it.
 */
#include "base/Uuid.h"

#include <algorithm>

#include "base/Hex.h"

std::optional<Uuid> Uuid::parse(std::string_view text)
{
    std::uint64_t halves[2] {};
    std::size_t digits = 0;
    for (char character : text) {
        if (character == '-')
            continue;
        auto digit = parse_hex_digit(character);
        // The 33rd digit is refused here, before it could index past the second half.
        if (!digit || digits == 32)
            return {};
        auto& half = halves[digits++ / 16];
        half = half << 4 | *digit;
    }
    if (digits != 32)
        return {};
    return Uuid { halves[0], halves[1] };
}

std::optional<Uuid> Uuid::parse_hyphenated(std::string_view text)
{
    // These places leave 32 characters for digits. A hyphen among them would leave parse with too
    // few, so it fails there.
    if (text.size() != 36 || text[8] != '-' || text[13] != '-' || text[18] != '-' || text[23] != '-')
        return {};
    return parse(text);
}

std::optional<Uuid> Uuid::parse_any_form(std::string_view text)
{
    constexpr std::string_view urn = "urn:uuid:";
    if (text.size() == 32)
        return text.find('-') == text.npos ? parse(text) : std::nullopt;
    if (text.starts_with('{') && text.ends_with('}'))
        return parse_hyphenated(text.substr(1, text.size() - 2));
    // A text shorter than the prefix compares unequal, so the substr below stays within the text.
    if (std::ranges::equal(text.substr(0, urn.size()), urn, {}, [](unsigned char character) { return std::tolower(character); }))
        return parse_hyphenated(text.substr(urn.size()));
    return parse_hyphenated(text);
}

std::optional<Uuid> Uuid::parse_canonical(std::string_view text)
{
    auto is_capital = [](char character) { return character >= 'A' && character <= 'F'; };
    return std::ranges::none_of(text, is_capital) ? parse_hyphenated(text) : std::nullopt;
}

Uuid Uuid::from_bytes(ByteView bytes, std::uint64_t version)
{
    // The caller must give at least 16 bytes, of which the first becomes the top byte of the high
    // half.
    Uuid uuid;
    for (std::size_t i = 0; i < 8; ++i) {
        uuid.high = uuid.high << 8 | bytes[i];
        uuid.low = uuid.low << 8 | bytes[8 + i];
    }
    // The version becomes the first digit of the third group and must fit in four bits. The next
    // line sets the top two bits of the low half to 10, so the fourth group begins with 8, 9, a or
    // b.
    uuid.high = (uuid.high & ~std::uint64_t { 0xf000 }) | version << 12;
    uuid.low = (uuid.low & ~(std::uint64_t { 3 } << 62)) | std::uint64_t { 2 } << 62;
    return uuid;
}

std::string Uuid::to_string() const
{
    std::string text = "########-####-####-####-############";
    for (int digits = 0; char& character : text) {
        if (character == '-')
            continue;
        auto half = digits < 16 ? high : low;
        // The first digit of a half is shifted by 60 bits, the sixteenth by 0.
        character = "0123456789abcdef"[half >> (60 - digits++ % 16 * 4) & 0xf];
    }
    return text;
}
