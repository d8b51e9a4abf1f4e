#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/Uuid.h"
#include "core/RuleError.h"

// The start order of one program: drawn from a seed, or given and checked. Both keep the starts of one rider, and of one
// horse, apart: a gap asks for at least that many other starts in between, and 0 asks for nothing.

struct DrawEntry {
    std::optional<Uuid> horse_id;
    Uuid performance_id;
    Uuid athlete_id;
};

struct DrawRequest {
    std::string seed; // 64 hexadecimal digits
    std::vector<DrawEntry> entries;
    std::uint64_t min_rider_gap { 0 };
    std::uint64_t min_horse_gap { 0 };
};

struct DrawItem {
    Uuid performance_id;
    std::uint16_t start_number { 0 }; // from 1

    bool operator==(DrawItem const&) const = default;
};

struct DrawResult {
    std::vector<DrawItem> order;
    std::string seed; // in lower case
    std::string core_version { ::core_version };
    bool uniform { false }; // every order that keeps the gaps had the same chance
};

// The same seed and entries give the same order on every computer, whatever the order of the entries.
RuleResult<DrawResult> run_start_order_draw_request(DrawRequest const&);

struct DrawCheckRequest {
    std::vector<DrawEntry> entries; // the first start first
    std::uint64_t min_rider_gap { 0 };
    std::uint64_t min_horse_gap { 0 };
};

// Whether the entries, in the order given, keep the gaps.
RuleResult<bool> check_draw_request(DrawCheckRequest const&);
