#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

// In nanoseconds, which in 64 bits would begin in 1677 and end in 2262.
using TimePoint = std::chrono::sys_time<std::chrono::duration<__int128, std::nano>>;

// 2026-05-01, exactly so, naming a day that exists.
std::optional<std::chrono::year_month_day> parse_date(std::string_view text);

// 09:30 or 09:30:00, as the time since midnight.
std::optional<std::chrono::seconds> parse_clock_time(std::string_view text);

// An RFC 3339 date and time: T, t or a blank between them, an optional fraction of a second, Z, z or a numeric offset.
std::optional<TimePoint> parse_time(std::string_view text);

// The same, in UTC with an upper-case Z.
std::optional<TimePoint> parse_utc_time(std::string_view text);

// 01.05.2026, as documents for people have it.
std::string format_date(std::chrono::year_month_day);

// 09:30:00, the time of day.
std::string format_clock_time(std::chrono::seconds since_midnight);

// 2026-05-01T06:30:00Z. Nothing for a year that has not four digits.
std::optional<std::string> format_utc_time(std::chrono::sys_seconds);
