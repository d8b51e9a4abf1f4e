/*
 * Replaces clock_gettime for the whole process, so that wall time and time since boot stand still
 * while a TestClock lives and move only when told to.
 */
#include "support/TestClock.h"

#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>

namespace {

// What the clocks show, in whole seconds, while they stand.
std::atomic<bool> stand { false };
std::atomic<std::int64_t> wall { 0 };
std::atomic<std::int64_t> running { 0 };

timespec read_system_clock(clockid_t clock)
{
    // The system call is made directly, because clock_gettime would lead back to the replacement
    // below.
    timespec time {};
    syscall(SYS_clock_gettime, clock, &time);
    return time;
}

}

// Takes the place of the function of the C library.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    if (stand && clock == CLOCK_REALTIME)
        *time = { wall, 0 };
    else if (stand && clock == CLOCK_BOOTTIME)
        *time = { running, 0 };
    else
        return static_cast<int>(syscall(SYS_clock_gettime, clock, time));
    return 0;
}

TestClock::TestClock()
{
    wall = read_system_clock(CLOCK_REALTIME).tv_sec;
    running = read_system_clock(CLOCK_BOOTTIME).tv_sec;
    // Set last, so that no reader sees the clocks stand at zero.
    stand = true;
}

TestClock::~TestClock()
{
    stand = false;
}

void TestClock::pass(std::chrono::seconds time)
{
    // From 1000 and 50, passing 90 seconds gives 1090 and 140.
    wall += time.count();
    running += time.count();
}

void TestClock::set_wall_clock_by(std::chrono::seconds time)
{
    wall += time.count();
}
