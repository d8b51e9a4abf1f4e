#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "json/Record.h"

// The personal code of an operator: 16 symbols, none of which is taken for another on paper. People may type it in either
// case, in four groups with hyphens between them, and with white space around it.
struct OperatorCode {
    static constexpr std::string_view alphabet = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";

    std::array<char, 16> symbols {};

    static std::optional<OperatorCode> parse(std::string_view typed);

    std::string_view text() const { return { symbols.data(), symbols.size() }; }
    bool operator==(OperatorCode const&) const = default;
};

// How often in a row a wrong code was given on this computer, whoever gave it and for whatever. From the fifth time on
// everybody waits: 1, 2, 4 … and at last 64 seconds.
struct CodeAttempts {
    static constexpr std::uint32_t greatest_power = 6;

    std::uint32_t failures { 0 };
    std::uint64_t next_at { 0 }; // no code is looked at before

    // A wait that seems to be longer began before the clock was corrected.
    bool are_locked(std::uint64_t now) const { return now < next_at && next_at - now <= 1 << greatest_power; }
    void count_failure(std::uint64_t now);

    bool operator==(CodeAttempts const&) const = default;
    static json::Table const fields;
};
