/*
 * Builds the errors that the rules return, each factory filling the code, the message and the
 * details from its own arguments. Counts stay numbers in the details, other values become text.
 * The details are listed by hand in ascending order of their names and nothing here sorts them, so
 * a new one has to be put in its alphabetical place.
 */
#include "core/RuleError.h"

#include <fmt/format.h>

#include <algorithm>

// The path is both appended to the message and kept as the detail "field", so a program need not
// take the message apart.
RuleError RuleError::field(std::string_view path, std::string_view code, std::string_view message)
{
    return { std::string(code), fmt::format("{}: {}", message, path), { { "field", std::string(path) } } };
}

// Takes the code and the message as they are and adds no details, unlike field.
RuleError RuleError::unsupported_version(std::string_view code, std::string_view message)
{
    return { std::string(code), std::string(message), {} };
}

RuleError RuleError::invalid_decimal(std::string_view input)
{
    return { "invalid_decimal", fmt::format("не удалось разобрать десятичное число: {}", input), { { "input", std::string(input) } } };
}

RuleError RuleError::invalid_seed(std::string_view input)
{
    return {
        "invalid_seed",
        fmt::format("seed жеребьёвки должен быть 64 шестнадцатеричными символами, получено {}", input),
        { { "input", std::string(input) } },
    };
}

RuleError RuleError::invalid_max_score(Decimal max_score)
{
    return {
        "invalid_max_score",
        fmt::format("максимальный балл протокола должен быть положительным, получено {}", max_score.to_string()),
        { { "max_score", max_score.to_string() } },
    };
}

RuleError RuleError::score_exceeds_maximum(Decimal raw_points, Decimal max_score, JudgePosition position)
{
    // The message gives the position first and the maximum last, while the details keep to the
    // alphabet.
    return {
        "score_exceeds_maximum",
        fmt::format("судья {}: сумма баллов {} превышает максимум протокола {}", name_of(position), raw_points.to_string(), max_score.to_string()),
        {
            { "max_score", max_score.to_string() },
            { "position", std::string(name_of(position)) },
            { "raw_points", raw_points.to_string() },
        },
    };
}

RuleError RuleError::no_judge_sheets()
{
    return { "no_judge_sheets", "не передано ни одного судейского протокола", {} };
}

RuleError RuleError::duplicate_judge_position(JudgePosition position)
{
    return {
        "duplicate_judge_position",
        fmt::format("два протокола на позицию судьи {}", name_of(position)),
        { { "position", std::string(name_of(position)) } },
    };
}

// Writes the identifier as one 128-bit decimal number: high 1 and low 0 give 18446744073709551616.
// The loop runs at least once, so zero gives "0" and not an empty string. Digits come out lowest
// first and are reversed at the end.
static std::string to_decimal_digits(Uuid uuid)
{
    auto number = static_cast<unsigned __int128>(uuid.high) << 64 | uuid.low;
    std::string digits;
    do {
        digits += static_cast<char>('0' + static_cast<int>(number % 10));
        number /= 10;
    } while (number != 0);
    std::ranges::reverse(digits);
    return digits;
}

// Three starts at a gap of 2 need 7 places, so a total of 5 ends up here. The message shows the
// identifier in decimal digits and the details show it as to_string writes it, so the two texts
// differ.
RuleError RuleError::interval_impossible(Subject subject, Uuid id, std::uint64_t starts, std::uint64_t min_gap, std::uint64_t total)
{
    // Both "athlete" and "horse" sort before "min_gap", so the details stay in order for either
    // subject.
    bool is_rider = subject == Subject::Rider;
    std::vector<Detail> details {
        { is_rider ? "athlete" : "horse", id.to_string() },
        { "min_gap", min_gap },
        { "reason", is_rider ? "rider_interval_impossible" : "horse_interval_impossible" },
        { "starts", starts },
        { "total", total },
    };
    return {
        "draw_constraints_unsatisfiable",
        fmt::format("жеребьёвка невозможна: у {} {} стартов {} при интервале {} и всего {} стартов в тесте",
            is_rider ? "всадника" : "лошади", to_decimal_digits(id), starts, min_gap, total),
        std::move(details),
    };
}

RuleError RuleError::draw_search_exhausted(std::uint32_t attempts)
{
    return {
        "draw_search_exhausted",
        fmt::format("жеребьёвка не сошлась за {} попыток при заданных ограничениях", attempts),
        { { "attempts", std::uint64_t { attempts } } },
    };
}
