#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "core/RuleError.h"

using DrawSeed = std::array<std::uint8_t, 32>;

// A seed is written as 64 hexadecimal digits of either case.
RuleResult<DrawSeed> parse_draw_seed(std::string_view text);

// The random choices of one draw. A seed gives the same choices on every computer, so an order can be drawn again from
// the seed that is stored with it. Every number taken moves all later choices: take them in the order that the draw
// fixes, and no more.
class DrawRng {
public:
    // Fills the state of xoshiro256** by SplitMix64 from the sum of the seed's four little-endian words.
    explicit DrawRng(DrawSeed const&);

    std::uint64_t next_u64();

    // A number below the bound, each as likely as the others. The bound is at least 1.
    std::uint64_t bounded_index(std::uint64_t bound);

    template<typename T>
    void shuffle(std::vector<T>& list)
    {
        for (auto remaining = list.size(); remaining > 1; --remaining)
            std::swap(list[remaining - 1], list[bounded_index(remaining)]);
    }

private:
    std::array<std::uint64_t, 4> m_state;
};
