#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// A mark, score, percentage, coefficient, time or number of faults: a whole count of thousandths. 68.472 is 68472.
struct Decimal {
    std::int64_t thousandths { 0 };

    auto operator<=>(Decimal const&) const = default;

    // Accepts a comma for the point, a sign, white space around, and at most three digits behind the point.
    static std::optional<Decimal> parse(std::string_view text);

    // Always with three digits behind the point: 68.472, -0.500.
    std::string to_string() const;
};
