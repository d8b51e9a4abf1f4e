#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "core/Decimal.h"
#include "core/RuleError.h"

// The judging sheets of dressage: which lines a judge marks, on which scale, and what each mark weighs. The program
// carries every sheet it supports; a class names its sheet by profile_id and profile_version.
namespace dressage {

// One marked line of a sheet.
struct ScoreElement {
    std::string_view id; // The key under which marks are stored and exchanged, for example exercise_01.
    std::string_view source_number; // As printed; two lines may share a number.
    std::string_view label;
    Decimal max_mark;
    Decimal coefficient;
    Decimal mark_step;

    bool operator==(ScoreElement const&) const = default;

    // What a mark adds to the total of its sheet, cut to whole thousandths line by line.
    constexpr Decimal points_for(Decimal mark) const { return { coefficient.thousandths * mark.thousandths / 1000 }; }
};

// One edition of a sheet. Its texts and lists are views of constant data.
struct ScoreProfile {
    std::string_view profile_id;
    std::string_view title;
    std::uint32_t schema_version { 0 };
    std::uint32_t profile_version { 0 };
    std::uint8_t score_scale { 0 }; // 1: mean scores are given per line of the sheet. 0 and 2: for the whole sheet.
    Decimal max_score; // Of one judge.
    std::span<ScoreElement const> elements; // In the order of the sheet, exercises before collective marks.
    std::array<std::string_view, 3> sources; // Papers from which the sheet was taken. None of them is here.

    bool operator==(ScoreProfile const&) const;
};

// All editions, always in the same order.
std::span<ScoreProfile const> get_score_profiles();

// Null when the program carries no such edition.
ScoreProfile const* find_score_profile(std::string_view profile_id, std::uint32_t profile_version);

// A profile must be equal in every field to the edition that it names.
RuleResult<> check_score_schema(ScoreProfile const&);

struct ScoreSchemaResponse {
    std::span<ScoreProfile const> profiles;
    std::string core_version { ::core_version };
};

// Refuses every schema version but 1.
RuleResult<ScoreSchemaResponse> get_score_schema(std::uint32_t schema_version);

}
