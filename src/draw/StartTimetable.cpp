/*
 * Turns a schedule with a local start time, a duration per start and breaks into UTC texts for
 * every start and for the finish. The discipline decides first whether a schedule is due; then it
 * is checked, the first start is placed in the competition's time zone, and the rest is computed
 * in seconds since 1970. All refusals carry the same code.
 */
#include "draw/StartTimetable.h"

#include <algorithm>
#include <set>

#include "base/Collect.h"
#include "base/Time.h"
#include "core/draw/StartTimes.h"
#include "platform/TimeZone.h"

static bool is_duration(std::uint32_t seconds)
{
    // From one second to one whole day, both included.
    return seconds >= 1 && seconds <= 86400;
}

static bool is_sound(DesktopDrawSchedule const& schedule, std::size_t starts)
{
    std::set<std::uint16_t> positions;
    return is_duration(schedule.duration_seconds) && std::ranges::all_of(schedule.breaks, [&](auto const& pause) {
        // A break lies between two starts: with 5 starts it may follow 1 to 4, and with a single
        // start no break is possible. The insertion fails for a second break after the same start.
        return pause.after_position >= 1 && pause.after_position < starts && is_duration(pause.duration_seconds)
            && positions.insert(pause.after_position).second;
    });
}

static std::optional<std::chrono::sys_seconds> find_first_start(DesktopRosterCompetition const& competition, DesktopRosterProgram const& program, std::string_view start_time)
{
    auto day = parse_date(program.day);
    auto time = parse_clock_time(start_time);
    auto zone = TimeZone::find(competition.timezone);
    // The first and the last day of the competition both count as within it.
    if (!day || !time || !zone || program.day < competition.starts_on || program.day > competition.ends_on)
        return {};
    // Gives nothing for a local time that is not unique: when the clocks jump from 02:00 to 03:00,
    // 02:30 never happens, and when they go back it may happen twice.
    return zone->from_local(std::chrono::local_days(*day) + *time);
}

Result<std::optional<StartTimetable>> make_start_timetable(DesktopRosterCompetition const& competition, DesktopRosterProgram const& program, std::optional<DesktopDrawSchedule> const& schedule, std::size_t starts)
{
    auto const rules = rules_of(program.discipline);
    // The one case in which no timetable is a success. Jumping with a schedule, dressage without
    // one and other rules all fail below.
    if (rules == JudgingRules::ShowJumping && !schedule)
        return std::nullopt;
    if (rules != JudgingRules::Dressage || !schedule || !is_sound(*schedule, starts))
        return fail(ErrorCode::draw_time_invalid);
    auto first_start = find_first_start(competition, program, schedule->start_time);
    if (!first_start)
        return fail(ErrorCode::draw_time_invalid);

    StartSchedule request { first_start->time_since_epoch().count(), schedule->duration_seconds, static_cast<std::uint16_t>(starts) };
    for (auto const& pause : schedule->breaks)
        request.breaks.push_back({ pause.after_position, pause.duration_seconds });
    auto times = compute_start_times(request);

    StartTimetable timetable;
    auto write = [](std::int64_t seconds) -> Result<std::string> {
        if (auto text = format_utc_time(std::chrono::sys_seconds(std::chrono::seconds(seconds))))
            return std::move(*text);
        return fail(ErrorCode::draw_time_invalid);
    };
    timetable.starts_at = TRY(collect_all_or_first_failure(times.times, [&](StartTime const& time) { return write(time.starts_at); }));
    timetable.finishes_at = TRY(write(times.finishes_at.value()));
    return timetable;
}
