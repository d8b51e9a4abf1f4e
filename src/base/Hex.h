#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/Bytes.h"

// The value of one digit of either case.
std::optional<std::uint8_t> parse_hex_digit(char);

// Two lower-case digits for each byte, the high half first.
std::string to_hex(ByteView);
// Accepts digits of either case and nothing between them.
std::optional<Bytes> parse_hex(std::string_view);
