#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/Result.h"
#include "base/Spelling.h"
#include "base/Uuid.h"
#include "core/Decimal.h"

// Where a judge sits. Positions sort in this order.
enum class JudgePosition : std::uint8_t {
    C,
    E,
    H,
    M,
    B,
};

constexpr std::array<std::string_view, 5> spellings(JudgePosition)
{
    return { "C", "E", "H", "M", "B" };
}

// The first violation that the rules met: a snake_case code for programs, a Russian message for people, and the data
// that the message names.
struct RuleError {
    // A name and its value, in ascending order of the names.
    using Detail = std::pair<std::string, std::variant<std::uint64_t, std::string>>;

    std::string code;
    std::string message;
    std::vector<Detail> details;

    bool operator==(RuleError const&) const = default;

    // Most checks: what is wrong, and the path of the item that is (entries.3.horse).
    static RuleError field(std::string_view path, std::string_view code, std::string_view message);
    static RuleError unsupported_version(std::string_view code, std::string_view message);

    static RuleError invalid_decimal(std::string_view input);
    static RuleError invalid_seed(std::string_view input);
    static RuleError invalid_max_score(Decimal max_score);
    static RuleError score_exceeds_maximum(Decimal raw_points, Decimal max_score, JudgePosition);
    static RuleError no_judge_sheets();
    static RuleError duplicate_judge_position(JudgePosition);

    enum class Subject {
        Rider,
        Horse,
    };
    static RuleError interval_impossible(Subject, Uuid, std::uint64_t starts, std::uint64_t min_gap, std::uint64_t total);
    static RuleError draw_search_exhausted(std::uint32_t attempts);
};

template<typename T = void>
using RuleResult = Result<T, RuleError>;

// The version of the rules, which every answer carries and stored answers are checked against.
constexpr std::string_view core_version = "0.1.17";
