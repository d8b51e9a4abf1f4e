#include "support/TestClock.h"

#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>

static std::atomic<std::int64_t> wall_offset { 0 };
static std::atomic<std::int64_t> running_offset { 0 };

// Takes the place of the function of the C library.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    auto const result = syscall(SYS_clock_gettime, clock, time);
    if (clock == CLOCK_REALTIME)
        time->tv_sec += wall_offset;
    if (clock == CLOCK_BOOTTIME)
        time->tv_sec += running_offset;
    return static_cast<int>(result);
}

TestClock::~TestClock()
{
    wall_offset = running_offset = 0;
}

void TestClock::pass(std::chrono::seconds time)
{
    wall_offset += time.count();
    running_offset += time.count();
}

void TestClock::set_wall_clock_by(std::chrono::seconds time)
{
    wall_offset += time.count();
}
