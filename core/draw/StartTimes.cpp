/*
 * Walks the starts once with a running time that the duration and the breaks after each place move
 * on, stopping at the highest value.
 */
#include "core/draw/StartTimes.h"

#include <limits>

static std::int64_t later(std::int64_t time, std::uint64_t seconds)
{
    std::int64_t result;
    return __builtin_add_overflow(time, seconds, &result) ? std::numeric_limits<std::int64_t>::max() : result;
}

StartTimes compute_start_times(StartSchedule const& schedule)
{
    // One slot more than the starts lets a position index it directly; slot 0 is never read.
    std::vector<std::uint64_t> break_after(schedule.starts + 1);
    for (auto const& pause : schedule.breaks) {
        if (pause.after_position <= schedule.starts)
            break_after[pause.after_position] += pause.duration_seconds;
    }

    StartTimes answer;
    auto time = schedule.start_time;
    for (std::size_t position = 1; position <= schedule.starts; ++position) {
        answer.times.push_back({ static_cast<std::uint16_t>(position), time });
        auto end = later(time, schedule.duration_seconds);
        // Taken before the break is added, so a break after the last start delays nothing.
        answer.finishes_at = end;
        time = later(end, break_after[position]);
    }
    return answer;
}
