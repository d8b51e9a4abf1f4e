#pragma once

#include "core/RuleError.h"

// The course of a round and what happened at its obstacles, from which the faults of each phase are counted.
namespace jumping {

struct CourseObstacle {
    std::string id;
    // As on the course plan. Unique within a phase, whatever its case and the blanks around it.
    std::string label;
    // Counted from 1.
    std::uint32_t phase { 0 };
};

struct ObstacleEvent {
    enum class Kind : std::uint8_t {
        Clear,
        Knockdown,
        WaterFault,
        Disobedience,
    };
    // A hyphenated UUID.
    std::string id;
    std::string obstacle_id;
    Kind kind {};
};

struct ObstacleLog {
    std::vector<CourseObstacle> course;
    // In the order in which they happened.
    std::vector<ObstacleEvent> events;
};

// The events at the obstacles of one phase.
struct PhaseTally {
    std::uint32_t knockdowns { 0 };
    std::uint32_t water_faults { 0 };
    std::uint32_t disobediences { 0 };
    std::uint32_t events { 0 };
    // Every obstacle has been passed: the last event at it is no disobedience.
    bool complete { false };

    bool operator==(PhaseTally const&) const = default;
};

struct ObstacleSummary {
    std::vector<PhaseTally> phases;
    bool complete { false };
};

RuleResult<ObstacleSummary> check_obstacle_log(std::size_t phase_count, ObstacleLog const&);

}
