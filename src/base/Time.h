#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

using TimePoint = std::chrono::sys_time<std::chrono::nanoseconds>;

// 2026-05-01, exactly so, naming a day that exists.
std::optional<std::chrono::year_month_day> parse_date(std::string_view text);

// An RFC 3339 date and time: T, t or a blank between them, an optional fraction of a second, Z, z or a numeric offset.
std::optional<TimePoint> parse_time(std::string_view text);

// The same, in UTC with an upper-case Z.
std::optional<TimePoint> parse_utc_time(std::string_view text);
