#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Decimal.h"
#include "core/RuleError.h"

// Show jumping. Every time is a Decimal of seconds and every penalty a Decimal of faults. A request names the version of
// the jumping records that it was written for, and only the present one is served.
namespace jumping {

constexpr std::uint32_t schema_version = 1;

// The kind of course.
enum class Route : std::uint8_t {
    WithoutTime,
    AgainstClock,
    SpecialTwoPhase,
};
constexpr std::array<std::string_view, 3> spellings(Route) { return { "without_time", "against_clock", "special_two_phase" }; }
constexpr std::size_t phase_count_of(Route route) { return route == Route::SpecialTwoPhase ? 2 : 1; }

// How times are taken.
enum class Timing : std::uint8_t {
    Electronic,
    Hand,
};
constexpr std::array<std::string_view, 2> spellings(Timing) { return { "electronic", "hand" }; }
// The precision to which every time is entered.
constexpr Decimal elapsed_step_of(Timing timing) { return { timing == Timing::Hand ? 100 : 10 }; }

// The rules by which a round is judged.
enum class Table : std::uint8_t {
    National2026B2,
};
constexpr std::array<std::string_view, 1> spellings(Table) { return { "national_2026_b2" }; }

// A kind of class that can be judged. A program refers to it by id and version.
struct Profile {
    std::string_view id;
    std::string_view name;
    std::uint32_t version { 1 };
    Route route {};
    std::size_t phase_count { phase_count_of(route) };
    std::string_view discipline { "show_jumping" };
    Table table { Table::National2026B2 };

    bool operator==(Profile const&) const = default;
};

struct ProfileList {
    std::string_view core_version { ::core_version };
    std::vector<Profile> profiles;
    std::uint32_t jumping_schema_version { schema_version };
};

RuleResult<ProfileList> list_jumping_profiles(std::uint32_t jumping_schema_version = schema_version);

// Null when the program carries no such profile.
Profile const* find_jumping_profile(std::string_view id, std::uint32_t version);

// What the secretary has set for a program. The time allowed of a phase is absent until it is set.
struct SetupRequest {
    std::uint32_t jumping_schema_version { schema_version };
    std::string profile_id;
    std::uint32_t profile_version { 0 };
    Timing timing {};
    std::vector<std::optional<Decimal>> time_allowed;
};

struct Setup {
    std::string_view core_version { ::core_version };
    std::uint32_t jumping_schema_version { schema_version };
    Profile profile;
    Timing timing {};
    Decimal elapsed_step;
    std::vector<std::optional<Decimal>> time_allowed;
    // A longer time eliminates. Absent where the time allowed is.
    std::vector<std::optional<Decimal>> time_limits;
    // Every phase has its time allowed.
    bool complete { false };
};

RuleResult<Setup> resolve_jumping_setup(SetupRequest const&);

}
