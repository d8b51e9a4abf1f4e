#pragma once

#include <vector>

#include "core/RuleError.h"
#include "core/draw/Draw.h"
#include "core/draw/DrawGaps.h"
#include "core/draw/DrawRng.h"

struct DrawnOrder {
    std::vector<DrawEntry> entries;
    bool is_uniform { false };
};

// Looks for an order that keeps the gaps: first by plain shuffles, which give every such order the same chance, then by
// shuffles mended with swaps, and for a small program with a gap between the starts of a horse by trying orders one
// after the other. What it does in which order decides the answer, and so belongs to the rule.
RuleResult<DrawnOrder> draw_start_order(std::vector<DrawEntry> entries, DrawSeed const&, DrawGaps);
