#pragma once

#include <chrono>

// Stops the clocks that this process reads, until the test lets time pass. Time-outs go by another clock, which runs on.
class TestClock {
public:
    TestClock();
    TestClock(TestClock const&) = delete;
    ~TestClock();

    // Asleep or not.
    void pass(std::chrono::seconds);
    // As if someone had set the computer's clock forward, or back.
    void set_wall_clock_by(std::chrono::seconds);
};
