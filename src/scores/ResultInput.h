#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "core/dressage/OfficialRecord.h"
#include "core/jumping/Scoring.h"
#include "json/Record.h"

// What an operator entered for one performance, exactly as entered. Marks and times are the typed texts; whether they
// are numbers, and whether everything fits the program, is the rules' matter. What was not entered is absent, never 0.

struct DesktopResultMark {
    std::string element_id;
    std::optional<std::string> mark;

    bool operator==(DesktopResultMark const&) const = default;
    static json::Table const fields;
};

// The marks of one judge.
struct DesktopResultSheet {
    std::string assignment_id;
    std::vector<DesktopResultMark> marks;

    bool operator==(DesktopResultSheet const&) const = default;
    static json::Table const fields;
};

// Why a dressage performance ended without a score.
enum class DesktopDressageReason : std::uint8_t {
    Retired,
    VeterinaryRejection,
    Other,
};
constexpr std::array<std::string_view, 3> spellings(DesktopDressageReason) { return { "retired", "veterinary_rejection", "other" }; }

// The judges' joint record of a dressage performance.
struct DesktopDressageRecord {
    dressage::Disposition disposition {};
    std::optional<DesktopDressageReason> reason;
    std::uint32_t scheme_errors { 0 };
    std::uint32_t technical_errors { 0 };

    bool operator==(DesktopDressageRecord const&) const = default;
    static json::Table const fields;
};

struct DesktopJumpPhase {
    std::optional<std::string> elapsed;
    std::optional<std::uint32_t> knockdowns;
    std::optional<std::uint32_t> water_faults;
    std::optional<std::uint32_t> disobediences;
    std::optional<bool> fallen;

    bool operator==(DesktopJumpPhase const&) const = default;
    static json::Table const fields;
};

struct DesktopJumpDecision {
    jumping::Decision::Kind disposition {};
    std::optional<std::string> reason;

    bool operator==(DesktopJumpDecision const&) const = default;
    static json::Table const fields;
};

struct DesktopResultInput {
    struct Dressage {
        std::vector<DesktopResultSheet> sheets;
        std::optional<DesktopDressageRecord> official_record;

        bool operator==(Dressage const&) const = default;
        static json::Table const fields;
    };
    struct ShowJumping {
        std::vector<DesktopJumpPhase> phases;
        std::optional<DesktopJumpDecision> decision;

        bool operator==(ShowJumping const&) const = default;
        static json::Table const fields;
    };

    std::variant<Dressage, ShowJumping> protocol;

    bool operator==(DesktopResultInput const&) const = default;
    static json::Variants const variants;
};
