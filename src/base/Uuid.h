#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/Bytes.h"

// The 128-bit identifier of riders, horses, judges, entries, performances, classes and programs, ordered as an
// unsigned number.
struct Uuid {
    std::uint64_t high { 0 };
    std::uint64_t low { 0 };

    auto operator<=>(Uuid const&) const = default;

    // 32 hexadecimal digits of either case, hyphens anywhere.
    static std::optional<Uuid> parse(std::string_view text);
    // The hyphens where to_string writes them, digits of either case.
    static std::optional<Uuid> parse_hyphenated(std::string_view text);

    // As other programs write it: 32 digits of either case, plain or hyphenated, and then perhaps in braces or as a URN.
    static std::optional<Uuid> parse_any_form(std::string_view text);

    // Exactly the text that to_string writes. Identifiers in this form are the same when their texts are.
    static std::optional<Uuid> parse_canonical(std::string_view text);

    // Made of the first 16 bytes, which are random in version 4 and a digest in version 8.
    static Uuid from_bytes(ByteView, std::uint64_t version);

    // 01234567-89ab-cdef-0123-456789abcdef
    std::string to_string() const;
};
