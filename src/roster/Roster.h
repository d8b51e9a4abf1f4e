#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json/Record.h"

// The roster of a competition as its organiser exported it: the programs, who rides in them, the judges, and the start
// orders that were drawn before. It is read once from its package, checked as a whole, and never changed.

enum class Discipline : std::uint8_t {
    Dressage,
    ShowJumping,
    Eventing,
};

constexpr std::array<std::string_view, 3> spellings(Discipline)
{
    return { "dressage", "show_jumping", "eventing" };
}

// By which rules programs are started, judged and ranked.
enum class JudgingRules : std::uint8_t {
    Dressage,
    ShowJumping,
};

constexpr std::array<std::string_view, 2> spellings(JudgingRules) { return { "dressage", "show_jumping" }; }

// Nothing for a discipline whose programs have no start orders and no results here.
constexpr std::optional<JudgingRules> rules_of(Discipline discipline)
{
    switch (discipline) {
    case Discipline::Dressage:
        return JudgingRules::Dressage;
    case Discipline::ShowJumping:
        return JudgingRules::ShowJumping;
    case Discipline::Eventing:
        return std::nullopt;
    }
    __builtin_unreachable();
}

// Where a judge of a program sits, or the ground jury as a whole.
enum class JudgingPanel : std::uint8_t {
    C,
    H,
    B,
    E,
    M,
    Jury,
};

constexpr std::array<std::string_view, 6> spellings(JudgingPanel)
{
    return { "C", "H", "B", "E", "M", "JURY" };
}

struct DesktopRosterCompetition {
    std::string id;
    std::string name;
    std::string timezone;
    std::string starts_on;
    std::string ends_on;
    // Decimal digits; a greater number is a newer roster.
    std::string roster_version;

    bool operator==(DesktopRosterCompetition const&) const = default;
    static json::Table const fields;
};

// A class is one ranking within a program.
struct DesktopRosterClass {
    std::string id;
    std::string name;
    bool is_team { false };

    bool operator==(DesktopRosterClass const&) const = default;
    static json::Table const fields;
};

// The judging sheet or course profile by which a program is marked.
struct DesktopRosterProfile {
    std::uint32_t schema_version { 0 };
    std::string profile_id;
    std::uint32_t profile_version { 0 };

    bool operator==(DesktopRosterProfile const&) const = default;
    static json::Table const fields;
};

struct DesktopJudgeAssignment {
    std::string id;
    JudgingPanel position { JudgingPanel::C };
    std::string judge_person_id;
    std::string judge_name;

    bool operator==(DesktopJudgeAssignment const&) const = default;
    static json::Table const fields;
};

struct DesktopRosterJudging {
    std::string id;
    std::uint32_t revision { 0 };
    std::string core_version;
    std::string profile_id;
    std::uint32_t profile_version { 0 };
    std::vector<DesktopJudgeAssignment> assignments;

    bool operator==(DesktopRosterJudging const&) const = default;
    static json::Table const fields;
};

struct DesktopRosterStart {
    std::string performance_id;
    std::uint32_t position { 0 };
    std::optional<std::string> start_number;
    std::optional<std::string> starts_at;

    bool operator==(DesktopRosterStart const&) const = default;
    static json::Table const fields;
};

// A start order that came with the roster.
struct DesktopRosterDraw {
    std::string id;
    std::uint32_t revision { 0 };
    std::string source_version;
    std::vector<DesktopRosterStart> items;

    bool operator==(DesktopRosterDraw const&) const = default;
    static json::Table const fields;
};

// A test or course of one discipline, ridden on one day.
struct DesktopRosterProgram {
    std::string id;
    std::string test_id;
    std::string name;
    Discipline discipline { Discipline::Dressage };
    std::string day;
    std::optional<std::string> arena;
    std::optional<std::string> starts_at;
    std::optional<std::uint16_t> order_in_day;
    std::optional<std::string> regulation_revision_id;
    std::vector<DesktopRosterClass> classes;
    std::optional<DesktopRosterProfile> profile;
    std::optional<DesktopRosterJudging> judging;
    std::optional<DesktopRosterDraw> draw;

    bool operator==(DesktopRosterProgram const&) const = default;
    static json::Table const fields;
};

// A rider and horse in one class of one program. Entries that share a performance share its ride and its result.
struct DesktopRosterEntry {
    std::string id;
    std::string program_id;
    std::string class_id;
    std::optional<std::string> performance_id;
    std::string athlete_id;
    std::string athlete_name;
    std::string horse_id;
    std::string horse_name;
    std::optional<std::string> team_name;

    bool operator==(DesktopRosterEntry const&) const = default;
    static json::Table const fields;
};

struct DesktopRoster {
    std::string export_id;
    std::string exported_at;
    std::string abi_version;
    std::string core_version;
    DesktopRosterCompetition competition;
    std::vector<DesktopRosterProgram> programs;
    std::vector<DesktopRosterEntry> entries;

    bool operator==(DesktopRoster const&) const = default;
    static json::Table const fields;

    // Nothing when the roster has no such program.
    DesktopRosterProgram const* find_program(std::string_view id) const;
};
