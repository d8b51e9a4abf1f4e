#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/RuleError.h"

struct StartBreak {
    std::uint16_t after_position { 0 };
    std::uint32_t duration_seconds { 0 };
};

// Times are whole seconds, counted from wherever the first start is.
struct StartSchedule {
    std::int64_t start_time { 0 };
    std::uint32_t duration_seconds { 0 }; // from one start to the next
    std::uint16_t starts { 0 };
    std::vector<StartBreak> breaks;
};

struct StartTime {
    std::uint16_t position { 0 }; // from 1
    std::int64_t starts_at { 0 };

    bool operator==(StartTime const&) const = default;
};

struct StartTimes {
    std::vector<StartTime> times;
    std::optional<std::int64_t> finishes_at; // when the last start is over; none without starts
    std::string core_version { ::core_version };
};

// Breaks after one position add up; a break after the last start, or after a position that there is not, moves nothing.
// A time that would pass the last second that can be counted stays there.
StartTimes compute_start_times(StartSchedule const&);
