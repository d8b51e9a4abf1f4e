/*
 * Reads system clocks as whole milliseconds; CLOCK_BOOTTIME counts on through sleep and ignores
 * changes to the wall clock.
 */
#include "platform/Clock.h"

#include <ctime>

static std::uint64_t read_clock(clockid_t clock)
{
    timespec time {};
    clock_gettime(clock, &time);
    return static_cast<std::uint64_t>(time.tv_sec) * 1000 + static_cast<std::uint64_t>(time.tv_nsec) / 1'000'000;
}

std::uint64_t utc_milliseconds()
{
    return read_clock(CLOCK_REALTIME);
}

std::uint64_t milliseconds_since_start()
{
    return read_clock(CLOCK_BOOTTIME);
}
