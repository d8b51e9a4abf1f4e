#pragma once

#include <chrono>
#include <optional>
#include <string_view>
#include <vector>

namespace date {
class time_zone;
}

// A time zone of the computer's database. Rosters name the zone of their competition, and its times are read and shown
// in that zone wherever the computer stands.
class TimeZone {
public:
    // Only names that the database lists, such as Europe/Moscow.
    static std::optional<TimeZone> find(std::string_view name);

    std::chrono::local_seconds to_local(std::chrono::sys_seconds) const;
    // Nothing for a local time that the zone skips or repeats when its clocks are changed.
    std::optional<std::chrono::sys_seconds> from_local(std::chrono::local_seconds) const;

    // From this time on, the zone's clocks are so far ahead of UTC.
    struct ClockChange {
        std::chrono::sys_seconds time;
        std::chrono::seconds offset;
    };
    // How the zone's clocks stood in the year 0, and every change after that.
    std::vector<ClockChange> clock_changes() const;

private:
    explicit TimeZone(date::time_zone const& zone)
        : m_zone(&zone)
    {
    }

    date::time_zone const* m_zone;
};
