/*
 * Looks up zones in the date library's database and converts between UTC and a zone's local time.
 * The library has its own type for local seconds, so values pass between it and std::chrono as
 * plain counts since the epoch.
 */
#include "platform/TimeZone.h"

#include <date/tz.h>

#include <algorithm>

std::optional<TimeZone> TimeZone::find(std::string_view name)
{
    auto const& zones = date::get_tzdb().zones;
    auto zone = std::ranges::find(zones, name, &date::time_zone::name);
    // "localtime" is whatever zone the computer is set to.
    if (zone == zones.end() || name == "localtime")
        return {};
    return TimeZone(*zone);
}

std::chrono::local_seconds TimeZone::to_local(std::chrono::sys_seconds time) const
{
    return std::chrono::local_seconds(m_zone->to_local(time).time_since_epoch());
}

std::optional<std::chrono::sys_seconds> TimeZone::from_local(std::chrono::local_seconds time) const
{
    auto info = m_zone->get_info(date::local_seconds(time.time_since_epoch()));
    if (info.result != date::local_info::unique)
        return {};
    // Local time is UTC plus the offset: 12:00 in a zone three hours ahead is 09:00 UTC.
    return std::chrono::sys_seconds(time.time_since_epoch() - info.first.offset);
}

std::vector<TimeZone::ClockChange> TimeZone::clock_changes() const
{
    using namespace std::chrono;
    std::vector<ClockChange> changes;
    // Zones whose clocks change every year never end.
    for (sys_seconds time = sys_days(0y / 1 / 1); time < sys_days(2100y / 1 / 1);) {
        auto info = m_zone->get_info(time);
        // A zone may also change its name alone.
        if (changes.empty() || changes.back().offset != info.offset)
            changes.push_back({ time, info.offset });
        // The end of one period is the start of the next, so each round moves forward.
        time = info.end;
    }
    return changes;
}
