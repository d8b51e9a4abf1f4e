/*
 * Builds one operation for each of the two journals, so that a typed test can run the same body
 * over both. The number alone decides what comes out.
 */
#pragma once

#include "jumping/ProtocolJournal.h"
#include "scores/ScoreJournal.h"

// An operation of each kind that sets one of five values.
template<typename Operation>
Operation sample_operation(std::uint64_t number);

template<>
inline ScoreOperation sample_operation(std::uint64_t number)
{
    // 6 and 1 both land in performance 1, but with different points.
    return { .performance_id = { 1, number % 5 }, .element_id = "exercise_01", .points_milli = number };
}

template<>
inline JumpingOperation sample_operation(std::uint64_t number)
{
    return {
        .key = { { 1, 1 }, { 1, 1 + number % 5 }, { 1, 1 } },
        .protocol = { .value = { .input = { DesktopResultInput::ShowJumping { { { .elapsed = std::to_string(number) } }, {} } } } },
    };
}
