#pragma once

#include <cstdint>
#include <optional>

#include "json/Record.h"

// The time by which access to a competition runs out. It follows the computer's clock forwards only, and goes on by the time
// that the computer runs: setting the clock back gains nobody anything. Only documents that the organiser has just signed can
// correct a clock that ran ahead.
//
// All times are whole seconds since 1970-01-01 UTC.

// The end of time, where the sum would go beyond it.
constexpr std::uint64_t later_by(std::uint64_t time, std::uint64_t seconds)
{
    return time > UINT64_MAX - seconds ? UINT64_MAX : time + seconds;
}

// What is stored. It never goes back but by such a correction.
struct ClockState {
    std::uint64_t reached { 0 }; // the latest time that was the present one
    std::uint64_t high_wall { 0 }; // the latest time that the computer's clock has shown
    bool changed { false }; // the clock was set back, and no document has confirmed it since
    std::uint64_t trusted { 0 }; // the latest time at which a document was signed

    bool operator==(ClockState const&) const = default;
    static json::Table const fields;
};

// What the computer's clocks show at one moment.
struct ClockReading {
    std::int64_t wall { 0 }; // since 1970, and negative before
    std::uint64_t running { 0 }; // milliseconds since the computer started

    static ClockReading take();
};

// What this process remembers beside the stored state: which time it was when the computer had run for so long.
struct ClockAnchor {
    std::uint64_t running { 0 };
    std::uint64_t time { 0 };

    bool operator==(ClockAnchor const&) const = default;
};

// Each answers the present time. A clock that shows a year before 1970 is managed_access_denied and changes nothing.

Result<std::uint64_t> observe_clock(ClockState&, std::optional<ClockAnchor>&, ClockReading const&);

enum class Resynchronize : bool {
    No,
    Yes, // for documents signed just now, on request of this computer
};

// The same once a document of the organiser was verified.
Result<std::uint64_t> observe_signed_time(ClockState&, std::optional<ClockAnchor>&, ClockReading const&, std::uint64_t signed_at, Resynchronize);
