/*
 * Keeps a present time that follows the wall clock forwards and goes on with the running time when
 * the wall clock lags. Both observe functions reject a negative wall time before changing
 * anything, and both end in advance, which updates reached. Of the two, only observe_signed_time
 * can lower reached or clear changed.
 */
#include "managed/TrustedClock.h"

#include <algorithm>

#include "platform/Clock.h"

static constexpr json::Field clock_fields[] {
    json::field<&ClockState::reached>("reached"),
    json::field<&ClockState::high_wall>("high_wall"),
    json::field<&ClockState::changed>("changed"),
    json::field<&ClockState::trusted>("trusted").or_default(),
};
json::Table const ClockState::fields { "ClockState", json::closed, clock_fields };

namespace {

// A clock that is corrected over the network steps back a little now and then.
constexpr std::uint64_t tolerated_step = 5;
// How far the computer's clock and the organiser's may differ and still count as the same time.
constexpr std::uint64_t tolerated_difference = 300;

Result<std::uint64_t> wall_time(ClockReading const& reading)
{
    if (reading.wall < 0)
        return fail(ErrorCode::managed_access_denied);
    return static_cast<std::uint64_t>(reading.wall);
}

std::uint64_t advance(ClockState& state, std::optional<ClockAnchor>& anchor, std::uint64_t running, std::uint64_t candidate)
{
    auto now = std::max(state.reached, candidate);
    // With an anchor of 1000 s at 50,000 ms, a reading at 53,500 ms projects 1003, even if the
    // wall clock shows 900. The anchor then stays, so the spare 500 ms are not lost.
    auto const projected = anchor ? later_by(anchor->time, (running - anchor->running) / 1000) : 0;
    if (!anchor || now > projected)
        anchor = { running, now };
    else
        now = projected;
    return state.reached = now;
}

}

ClockReading ClockReading::take()
{
    // Division rounds towards zero, so -500 ms would become 0 and pass as a valid time; hence the
    // fixed -1.
    auto milliseconds = static_cast<std::int64_t>(utc_milliseconds());
    return { milliseconds < 0 ? -1 : milliseconds / 1000, milliseconds_since_start() };
}

Result<std::uint64_t> observe_clock(ClockState& state, std::optional<ClockAnchor>& anchor, ClockReading const& reading)
{
    auto wall = TRY(wall_time(reading));
    // With high_wall at 1000, a wall time of 995 is tolerated and 994 marks a change. high_wall
    // keeps its maximum, so small steps back add up.
    if (wall + tolerated_step < state.high_wall)
        state.changed = true;
    state.high_wall = std::max(state.high_wall, wall);
    return advance(state, anchor, reading.running, wall);
}

Result<std::uint64_t> observe_signed_time(ClockState& state, std::optional<ClockAnchor>& anchor, ClockReading const& reading, std::uint64_t signed_at, Resynchronize resynchronize)
{
    auto wall = TRY(wall_time(reading));
    if (resynchronize == Resynchronize::Yes && signed_at >= state.trusted) {
        auto const [earlier, later] = std::minmax(signed_at, wall);
        // For signed_at 10,000 and wall 10,100, reached is lowered to 10,100 only if it was above
        // 10,400. The anchor must move too, or its projection would restore the later time.
        if (later - earlier <= tolerated_difference && state.reached > later_by(later, tolerated_difference)) {
            state.reached = later;
            anchor = { reading.running, later };
        }
        state.high_wall = wall;
        state.changed = false;
    }
    state.trusted = std::max(state.trusted, signed_at);
    return advance(state, anchor, reading.running, std::max(state.trusted, wall));
}
