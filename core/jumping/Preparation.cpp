/*
 * Decides whether a protocol under entry can be scored yet. Wrong values fail, while gaps give a
 * ProtocolCheck without prepared. Counts from an obstacle log are put into a copy of the phases,
 * the values are checked, and the ridden phases are then scored as a trial. The score itself is
 * dropped; only its success matters here.
 */
#include "core/jumping/Preparation.h"

#include <algorithm>

#include "core/jumping/Checks.h"

namespace jumping {

static void take_counts_from_log(std::vector<PhaseEntry>& phases, std::vector<PhaseTally> const& tallies)
{
    // The number of entered phases is checked only after this call, so the shorter list sets the
    // bound.
    for (std::size_t i = 0; i < std::min(phases.size(), tallies.size()); ++i) {
        auto const& tally = tallies[i];
        auto& phase = phases[i];
        // A phase with no events, no time and no word on a fall becomes empty and may count as not
        // ridden. If fallen was entered, even as false, the phase stays and gets counts of 0.
        if (tally.events == 0 && !phase.elapsed && !phase.fallen)
            phase = {};
        else
            phase = { phase.elapsed, tally.knockdowns, tally.water_faults, tally.disobediences, phase.fallen };
    }
}

// The phases that were ridden, or nothing when one of them lacks more than its time.
static std::optional<std::vector<RiddenPhase>> ridden_phases(std::vector<PhaseEntry> entries)
{
    // Only empty phases at the end are dropped. An empty one before a filled one stays and makes
    // the result nothing, since its counts are missing.
    while (!entries.empty() && entries.back() == PhaseEntry {})
        entries.pop_back();
    std::vector<RiddenPhase> phases;
    for (auto const& [elapsed, knockdowns, water_faults, disobediences, fallen] : entries) {
        if (!knockdowns || !water_faults || !disobediences || !fallen)
            return {};
        phases.push_back({ elapsed, *knockdowns, *water_faults, *disobediences, *fallen });
    }
    return phases;
}

RuleResult<ProtocolCheck> prepare_jumping_protocol(Protocol const& protocol)
{
    TRY(check_schema_version(protocol.jumping_schema_version));
    auto phase_count = phase_count_of(protocol.route);
    auto entries = protocol.phases;
    bool obstacles_passed = true;
    if (protocol.obstacle_log) {
        auto summary = TRY(check_obstacle_log(phase_count, *protocol.obstacle_log));
        take_counts_from_log(entries, summary.phases);
        obstacles_passed = summary.complete;
    }

    // Must come before the loops below, which index both lists up to phase_count.
    if (entries.size() != phase_count || protocol.time_allowed.size() != phase_count)
        return fail(RuleError::field("phases", "jumping_phase_count", "Число фаз и норм не соответствует виду маршрута"));
    for (std::size_t i = 0; i < phase_count; ++i)
        TRY(time_limit_of_phase(i, protocol.time_allowed[i]));
    if (protocol.decision)
        TRY(check_decision(*protocol.decision));
    // Scoring checks this too, but a protocol with gaps returns before it gets there.
    for (std::size_t i = 0; i < phase_count; ++i)
        TRY(check_elapsed(i, entries[i].elapsed, protocol.timing));

    auto phases = ridden_phases(std::move(entries));
    if (!phases || !protocol.decision)
        return ProtocolCheck {};
    PreparedProtocol prepared {
        .route = protocol.route,
        .timing = protocol.timing,
        .time_allowed = protocol.time_allowed,
        .phases = std::move(*phases),
        .decision = *protocol.decision,
    };
    auto response = score_jumping_protocol(prepared);
    // A missing phase or time is a gap and leads to the empty answer below; any other error is
    // passed on.
    if (!response && response.error().code != "jumping_incomplete")
        return fail(response.error());
    // Obstacles left unpassed hold back only a finished round; one that was eliminated or retired
    // may end before them.
    if (!response || (response->status == Status::Finished && !obstacles_passed))
        return ProtocolCheck {};
    return ProtocolCheck { .prepared = std::move(prepared) };
}

}
