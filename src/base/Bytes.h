/*
 * Views text as bytes and back without copying, and builds byte strings from texts, bytes and
 * numbers through overloads of append_to and size_of.
 */
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<std::uint8_t const>;

// A key, a digest or a salt.
using Bytes32 = std::array<std::uint8_t, 32>;

// The view points into the text's own buffer, so the text must outlive it and stay unchanged in
// size.
inline ByteView bytes_of(std::string_view text)
{
    return { reinterpret_cast<std::uint8_t const*>(text.data()), text.size() };
}

inline std::string_view text_of(ByteView bytes)
{
    return { reinterpret_cast<char const*>(bytes.data()), bytes.size() };
}

inline void append_to(Bytes& bytes, ByteView part) { bytes.insert(bytes.end(), part.begin(), part.end()); }
inline void append_to(Bytes& bytes, std::string_view part) { append_to(bytes, bytes_of(part)); }
// Writes the full width of the type, so the caller's type decides the layout: 1 as std::uint16_t
// gives 00 01, as std::uint32_t 00 00 00 01.
void append_to(Bytes& bytes, std::unsigned_integral auto number)
{
    for (int shift = 8 * (sizeof(number) - 1); shift >= 0; shift -= 8)
        bytes.push_back(static_cast<std::uint8_t>(number >> shift));
}

inline std::size_t size_of(ByteView part) { return part.size(); }
inline std::size_t size_of(std::string_view part) { return part.size(); }
std::size_t size_of(std::unsigned_integral auto number) { return sizeof(number); }

// Texts, bytes and whole numbers (most significant byte first), one behind the other with nothing between them.
template<typename... Parts>
Bytes join_bytes(Parts const&... parts)
{
    Bytes bytes;
    // Each size_of must match its append_to, so that one reservation covers all parts.
    bytes.reserve((0 + ... + size_of(parts)));
    (append_to(bytes, parts), ...);
    return bytes;
}
