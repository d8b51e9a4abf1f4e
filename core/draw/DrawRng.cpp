/*
 * Turns a hexadecimal seed into a repeatable stream of numbers: the bytes are folded into four
 * state words, and each number taken steps that state. Changing a constant, a shift or the order
 * of steps would make stored seeds give other orders.
 */
#include "core/draw/DrawRng.h"

#include <algorithm>
#include <bit>

#include "base/Hex.h"

RuleResult<DrawSeed> parse_draw_seed(std::string_view text)
{
    DrawSeed seed;
    auto bytes = parse_hex(text);
    if (!bytes || bytes->size() != seed.size())
        return fail(RuleError::invalid_seed(text));
    std::ranges::copy(*bytes, seed.begin());
    return seed;
}

DrawRng::DrawRng(DrawSeed const& seed)
{
    std::uint64_t sum = 0;
    // Byte 9 is shifted by 9 % 8 * 8 = 8 bits; carries beyond 64 bits are dropped.
    for (std::size_t i = 0; i < seed.size(); ++i)
        sum += std::uint64_t { seed[i] } << i % 8 * 8;

    for (auto& word : m_state) {
        sum += 0x9e3779b97f4a7c15;
        word = sum;
        word = (word ^ word >> 30) * 0xbf58476d1ce4e5b9;
        word = (word ^ word >> 27) * 0x94d049bb133111eb;
        word ^= word >> 31;
    }
}

std::uint64_t DrawRng::next_u64()
{
    auto& [s0, s1, s2, s3] = m_state;
    auto result = std::rotl(s1 * 5, 7) * 9;
    // Keeps the old s1, which is overwritten before this is used.
    auto shifted = s1 << 17;
    s2 ^= s0;
    s3 ^= s1;
    s1 ^= s2;
    s0 ^= s3;
    s2 ^= shifted;
    s3 = std::rotl(s3, 45);
    return result;
}

// Lemire's method: the high half of the product is the answer, and the few low halves that would favour some answers
// are thrown away.
std::uint64_t DrawRng::bounded_index(std::uint64_t bound)
{
    // This is 2^64 modulo the bound: for 6 it is 4, so low halves 0 to 3 are drawn again.
    auto threshold = -bound % bound;
    for (;;) {
        auto product = static_cast<unsigned __int128>(next_u64()) * bound;
        if (static_cast<std::uint64_t>(product) >= threshold)
            return static_cast<std::uint64_t>(product >> 64);
    }
}
