#pragma once

#include "core/jumping/Setup.h"

// From what happened in a round to its faults, its eliminations and the time that ranks it.
namespace jumping {

struct RiddenPhase {
    // Absent when no time was taken.
    std::optional<Decimal> elapsed;
    std::uint32_t knockdowns { 0 };
    std::uint32_t water_faults { 0 };
    std::uint32_t disobediences { 0 };
    bool fallen { false };

    bool operator==(RiddenPhase const&) const = default;
};

// What the judges decided about a round: to score it as ridden, or that it ended otherwise.
struct Decision {
    enum class Kind : std::uint8_t {
        Score,
        Retired,
        Eliminated,
    };
    Kind kind {};
    // Only for Eliminated.
    std::string reason;

    bool operator==(Decision const&) const = default;
};

constexpr std::array<std::string_view, 3> spellings(Decision::Kind) { return { "score", "retired", "eliminated" }; }

// A protocol that can be scored; prepare_jumping_protocol makes it.
struct PreparedProtocol {
    std::uint32_t jumping_schema_version { schema_version };
    Route route {};
    Timing timing {};
    // Of every phase of the route.
    std::vector<Decimal> time_allowed;
    // Phases that were not ridden are left out at the end.
    std::vector<RiddenPhase> phases;
    Decision decision;

    bool operator==(PreparedProtocol const&) const = default;
};

enum class Status : std::uint8_t {
    Finished,
    Eliminated,
    Retired,
};
constexpr std::array<std::string_view, 3> spellings(Status) { return { "finished", "eliminated", "retired" }; }

// Why a competitor was eliminated; Manual is the judges' decision.
enum class Reason : std::uint8_t {
    Fall,
    Disobediences,
    TimeLimit,
    Manual,
};
constexpr std::array<std::string_view, 4> spellings(Reason) { return { "fall", "disobediences", "time_limit", "manual" }; }

struct PhaseOutcome {
    std::optional<Decimal> elapsed;
    Decimal time_allowed;
    Decimal time_limit;
    Decimal obstacle_faults;
    // Absent, like the total, when no time was taken.
    std::optional<Decimal> time_faults;
    std::optional<Decimal> total_faults;

    bool operator==(PhaseOutcome const&) const = default;
};

struct Elimination {
    // Counted from 1; absent for Manual.
    std::optional<std::uint64_t> phase;
    Reason reason {};

    bool operator==(Elimination const&) const = default;
};

struct Response {
    std::uint32_t schema_version { jumping::schema_version };
    std::string core_version { ::core_version };
    Table table {};
    Route route {};
    Timing timing {};
    Status status {};
    std::vector<PhaseOutcome> phases;
    // By phase, and within a phase in the order of Reason. A round that retired keeps those that it had met.
    std::vector<Elimination> eliminations;
    // Only for a finished round.
    std::optional<Decimal> total_faults;
    // Only for a finished round on a route with time: that of the last phase.
    std::optional<Decimal> ranking_time;

    bool operator==(Response const&) const = default;
};

// Fails with jumping_incomplete when the round is to be scored, nothing eliminates it, and a phase or its time is missing.
RuleResult<Response> score_jumping_protocol(PreparedProtocol const&);

}
