/*
 * Trims, lowers, counts and checks UTF-8 text. White space and lower case follow ICU's Unicode
 * data, while the counts and the search for control characters look at single bytes.
 * normalize_typed_text combines these for typed input and trims first, so that outer white space,
 * line breaks included, neither counts nor is refused.
 */
#include "base/Text.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <utility>

std::string_view trim(std::string_view text)
{
    auto const* data = reinterpret_cast<std::uint8_t const*>(text.data());
    auto size = static_cast<std::int32_t>(text.size());
    std::int32_t start = 0;
    while (start < size) {
        std::int32_t next = start;
        UChar32 character;
        U8_NEXT(data, next, size, character);
        // U8_NEXT gives a negative value for malformed bytes; they end the trimming and stay in
        // the text.
        if (character < 0 || !u_isUWhiteSpace(character))
            break;
        start = next;
    }
    std::int32_t end = size;
    while (end > start) {
        std::int32_t previous = end;
        UChar32 character;
        U8_PREV(data, start, previous, character);
        if (character < 0 || !u_isUWhiteSpace(character))
            break;
        end = previous;
    }
    return text.substr(start, end - start);
}

std::string remove_white_space(std::string_view text)
{
    auto const* data = reinterpret_cast<std::uint8_t const*>(text.data());
    std::string left;
    for (std::size_t position = 0; position < text.size();) {
        auto const start = position;
        UChar32 character;
        U8_NEXT(data, position, text.size(), character);
        if (character < 0 || !u_isUWhiteSpace(character))
            left += text.substr(start, position - start);
    }
    return left;
}

std::string to_lower(std::string_view text)
{
    std::string lower;
    // The root locale gives the same result whatever the system's language; under Turkish rules
    // "I" would become a dotless i.
    icu::UnicodeString::fromUTF8({ text.data(), static_cast<std::int32_t>(text.size()) })
        .toLower(icu::Locale::getRoot())
        .toUTF8String(lower);
    return lower;
}

std::size_t count_characters(std::string_view text)
{
    // In valid UTF-8 each character has exactly one byte that is not of the form 10xxxxxx, so "é",
    // c3 a9, counts as 1.
    return static_cast<std::size_t>(std::ranges::count_if(text, [](char byte) { return (byte & 0xc0) != 0x80; }));
}

std::size_t count_utf16_units(std::string_view text)
{
    // Only characters of four bytes take two units.
    auto const pairs = std::ranges::count_if(text, [](char byte) { return (byte & 0xf8) == 0xf0; });
    // U+1F600 is f0 9f 98 80: 1 character and 1 pair make 2 units.
    return count_characters(text) + static_cast<std::size_t>(pairs);
}

bool has_control_character(std::string_view text, std::string_view allowed)
{
    auto previous = '\0';
    return std::ranges::any_of(text, [&](char byte) {
        // U+0080 to U+009F follow this byte.
        bool is_second_range = std::exchange(previous, byte) == '\xc2' && static_cast<unsigned char>(byte) < 0xa0;
        // The allowed characters count for this range only; U+0085, c2 85, is refused even when it
        // is listed.
        bool is_first_range = static_cast<unsigned char>(byte) < 0x20 || byte == 0x7f;
        return is_second_range || (is_first_range && allowed.find(byte) == std::string_view::npos);
    });
}

bool is_valid_utf8(std::string_view text)
{
    auto const* data = reinterpret_cast<std::uint8_t const*>(text.data());
    for (std::size_t position = 0; position < text.size();) {
        UChar32 character;
        U8_NEXT(data, position, text.size(), character);
        if (character < 0)
            return false;
    }
    return true;
}

Result<std::optional<std::string>> normalize_typed_text(std::optional<std::string> const& typed, std::size_t most_characters, std::string_view allowed, ErrorCode refusal)
{
    std::string text(trim(typed.value_or("")));
    if (count_characters(text) > most_characters || has_control_character(text, allowed))
        return fail(refusal);
    // Absent input, empty input and white space alone all come out as nothing, which is a success
    // and not the refusal.
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}
