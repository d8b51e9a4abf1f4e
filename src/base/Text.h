#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "base/Result.h"

// The text without the Unicode white space at both ends.
std::string_view trim(std::string_view);

// The text without any Unicode white space: a code, into which a message may have put lines and blanks.
std::string remove_white_space(std::string_view);

// Full Unicode lower case, independent of the locale.
std::string to_lower(std::string_view);

// The number of Unicode characters (scalar values) in valid UTF-8.
std::size_t count_characters(std::string_view);

// The length of valid UTF-8 in UTF-16, by which pages limit their fields.
std::size_t count_utf16_units(std::string_view);

// Whether valid UTF-8 has a character below U+0020 or from U+007F to U+009F, other than the allowed ones.
bool has_control_character(std::string_view, std::string_view allowed = {});

// What a text of several lines may have.
constexpr std::string_view line_characters = "\t\n\r";

// No overlong forms, surrogates or values above U+10FFFF.
bool is_valid_utf8(std::string_view);

// What a person typed into a field that may stay empty: trimmed, or nothing. Fails with the refusal for more characters,
// and for control characters other than the allowed ones.
Result<std::optional<std::string>> normalize_typed_text(std::optional<std::string> const&, std::size_t most_characters, std::string_view allowed, ErrorCode refusal);
