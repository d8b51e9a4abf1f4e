#include "base/Uuid.h"

#include <fmt/format.h>

#include "base/Hex.h"

std::optional<Uuid> Uuid::parse(std::string_view text)
{
    Uuid uuid;
    std::size_t digits = 0;
    for (char character : text) {
        if (character == '-')
            continue;
        auto digit = parse_hex_digit(character);
        if (!digit || digits == 32)
            return {};
        uuid.high = uuid.high << 4 | uuid.low >> 60;
        uuid.low = uuid.low << 4 | *digit;
        ++digits;
    }
    if (digits != 32)
        return {};
    return uuid;
}

std::optional<Uuid> Uuid::parse_hyphenated(std::string_view text)
{
    if (text.size() != 36 || text[8] != '-' || text[13] != '-' || text[18] != '-' || text[23] != '-')
        return {};
    return parse(text);
}

std::optional<Uuid> Uuid::parse_canonical(std::string_view text)
{
    return text.find_first_of("ABCDEF") == std::string_view::npos ? parse_hyphenated(text) : std::nullopt;
}

Uuid Uuid::from_bytes(ByteView bytes, std::uint64_t version)
{
    Uuid uuid;
    for (std::size_t i = 0; i < 8; ++i) {
        uuid.high = uuid.high << 8 | bytes[i];
        uuid.low = uuid.low << 8 | bytes[8 + i];
    }
    uuid.high = (uuid.high & ~std::uint64_t { 0xf000 }) | version << 12;
    uuid.low = (uuid.low & ~(std::uint64_t { 3 } << 62)) | std::uint64_t { 2 } << 62;
    return uuid;
}

std::string Uuid::to_string() const
{
    return fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:012x}",
        high >> 32, high >> 16 & 0xffff, high & 0xffff, low >> 48, low & 0xffff'ffff'ffff);
}
