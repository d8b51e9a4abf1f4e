/*
 * Builds a roster big enough for benchmarks.
 */
#pragma once

#include "support/RosterMaker.h"

// A large competition: 2,000 entries in 20 programs.
inline DesktopRoster make_large_roster()
{
    RosterSketch sketch;
    for (int program = 0; program < 20; ++program) {
        sketch.programs.push_back({ .name = "Программа " + std::to_string(program), .judges = { { JudgingPanel::C, "Орлова Вера" } } });
        // Riders repeat after 60, so the first 40 start twice in each program, while its 100
        // horses all differ.
        for (int start = 0; start < 100; ++start)
            sketch.programs.back().starts.push_back({ "Всадник " + std::to_string(start % 60), "Лошадь " + std::to_string(start) });
    }
    return make_roster(sketch);
}
