#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "core/RuleError.h"
#include "core/draw/Draw.h"

// How many other starts must stand between two starts of one rider, and of one horse.
struct DrawGaps {
    std::uint64_t rider { 0 };
    std::uint64_t horse { 0 };
};

// A gap between the starts of a horse needs to know the horse of every entry.
RuleResult<> check_draw_horses(std::vector<DrawEntry> const& entries, DrawGaps);

// Whether the start at this index stands too close to an earlier one, or to any other.
bool conflicts_with_earlier(std::vector<DrawEntry> const& order, std::size_t index, DrawGaps);
bool conflicts_with_any(std::vector<DrawEntry> const& order, std::size_t index, DrawGaps);

bool order_keeps_gaps(std::vector<DrawEntry> const& order, DrawGaps);
