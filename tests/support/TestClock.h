#pragma once

#include <chrono>

// Sets the clocks that this process reads, and puts them right again at the end. Time-outs go by another clock, which stays.
class TestClock {
public:
    ~TestClock();

    // As if so much time had passed, asleep or not.
    void pass(std::chrono::seconds);
    // As if someone had set the computer's clock forward, or back.
    void set_wall_clock_by(std::chrono::seconds);
};
