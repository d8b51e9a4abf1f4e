#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/Bytes.h"

// The value of one digit of either case. Identifiers are read by the hundred thousand, so it looks the value up.
inline std::optional<std::uint8_t> parse_hex_digit(char character)
{
    static constexpr auto values = [] {
        std::array<std::uint8_t, 256> values;
        values.fill(16);
        for (std::uint8_t value = 0; value < 16; ++value)
            values["0123456789abcdef"[value]] = values["0123456789ABCDEF"[value]] = value;
        return values;
    }();
    auto value = values[static_cast<std::uint8_t>(character)];
    return value < 16 ? std::optional(value) : std::nullopt;
}

// Two lower-case digits for each byte, the high half first.
std::string to_hex(ByteView);
// Accepts digits of either case and nothing between them.
std::optional<Bytes> parse_hex(std::string_view);
