/*
 * Scores a prepared protocol in whole thousandths. The time limits are worked out first, then
 * score_phases gives the faults and eliminations of each phase, and last the judges' decision sets
 * the status. Disobediences are counted through the whole round, so the phases must be scored in
 * order. Totals and ranking time are filled only when nothing eliminated the round.
 */
#include "core/jumping/Scoring.h"

#include <algorithm>

#include "core/jumping/Checks.h"

namespace jumping {

// The table national_2026_b2, in thousandths of a fault.
static constexpr std::int64_t faults_per_obstacle = 4'000; // knocked down, or a foot in the water
static constexpr std::int64_t faults_per_started_second = 250;
// Indexed by the number of disobediences so far, as a running sum and not as the price of each:
// the second adds 6'000.
static constexpr std::array<std::int64_t, 3> faults_of_disobediences { 0, 3'000, 9'000 }; // none, one, two in the whole round
static constexpr std::uint64_t eliminating_disobediences = 3;

static std::int64_t faults_of(std::uint64_t disobediences)
{
    // From the third on the sum stays at 9'000; that round is eliminated anyway.
    return faults_of_disobediences[std::min<std::uint64_t>(disobediences, 2)];
}

static Decimal time_faults_of(Decimal elapsed, Decimal time_allowed)
{
    // The wider type keeps the difference of two 64-bit values from overflowing. Time under the
    // allowance counts as 0, not as a credit.
    auto excess = std::max<__int128>(0, __int128 { elapsed.thousandths } - time_allowed.thousandths);
    // Rounds up to started seconds: an excess of 10 gives 1009 / 1000 = 1 and so 250 thousandths,
    // 1000 still gives 1, and 1001 gives 2.
    auto started_seconds = (excess + 999) / 1000;
    return { static_cast<std::int64_t>(started_seconds * faults_per_started_second) };
}

// Scores the phases and lists what eliminates in them; the status and the totals are still open.
static RuleResult<Response> score_phases(PreparedProtocol const& protocol, std::vector<Decimal> const& time_limits)
{
    Response response { .route = protocol.route, .timing = protocol.timing };
    std::uint64_t disobediences = 0;
    for (std::size_t i = 0; i < protocol.phases.size(); ++i) {
        auto const& phase = protocol.phases[i];
        TRY(check_elapsed(i, phase.elapsed, protocol.timing));

        auto disobediences_before = disobediences;
        disobediences += phase.disobediences;
        if (phase.fallen)
            response.eliminations.push_back({ i + 1, Reason::Fall });
        // True only in the phase where the count reaches 3, so the reason is listed once even if
        // more follow later.
        if (disobediences_before < eliminating_disobediences && disobediences >= eliminating_disobediences)
            response.eliminations.push_back({ i + 1, Reason::Disobediences });
        // An absent time compares as less than any value, so it never exceeds the limit. A time
        // equal to the limit is still within it.
        if (phase.elapsed > time_limits[i])
            response.eliminations.push_back({ i + 1, Reason::TimeLimit });

        PhaseOutcome outcome { .elapsed = phase.elapsed, .time_allowed = protocol.time_allowed[i], .time_limit = time_limits[i] };
        // A phase is charged only with what its own disobediences add. One in each of two phases
        // gives 3'000 and then 9'000 - 3'000 = 6'000. Widening knockdowns first keeps the sum from
        // wrapping at 32 bits.
        outcome.obstacle_faults.thousandths = faults_per_obstacle * (std::int64_t { phase.knockdowns } + phase.water_faults)
            + faults_of(disobediences) - faults_of(disobediences_before);
        if (phase.elapsed) {
            outcome.time_faults = time_faults_of(*phase.elapsed, outcome.time_allowed);
            outcome.total_faults = Decimal { outcome.time_faults->thousandths + outcome.obstacle_faults.thousandths };
        }
        response.phases.push_back(outcome);
    }
    return response;
}

static RuleResult<Decimal> total_faults_of(std::vector<PhaseOutcome> const& phases, std::size_t phase_count)
{
    // Also guards the loop below: total_faults is set exactly when a time was taken, so it can be
    // read there without a test.
    if (phases.size() != phase_count || !std::ranges::all_of(phases, &std::optional<Decimal>::has_value, &PhaseOutcome::elapsed))
        return fail(RuleError::field("phases", "jumping_incomplete", "Для законченного маршрута нужны все фазы и установленное время"));
    Decimal total;
    for (auto const& phase : phases) {
        if (__builtin_add_overflow(total.thousandths, phase.total_faults->thousandths, &total.thousandths))
            return fail(RuleError::field("phases", "jumping_overflow", "Сумма штрафов превышает допустимый диапазон"));
    }
    return total;
}

RuleResult<Response> score_jumping_protocol(PreparedProtocol const& protocol)
{
    TRY(check_schema_version(protocol.jumping_schema_version));
    auto phase_count = phase_count_of(protocol.route);
    if (protocol.time_allowed.size() != phase_count || protocol.phases.size() > phase_count)
        return fail(RuleError::field("phases", "jumping_phase_count", "Число фаз не соответствует виду маршрута"));
    std::vector<Decimal> time_limits;
    // Limits are made for all phases of the route, ridden or not, so score_phases can index them
    // by any ridden phase.
    for (std::size_t i = 0; i < phase_count; ++i)
        time_limits.push_back(TRY(time_limit_of_phase(i, protocol.time_allowed[i])));
    TRY(check_decision(protocol.decision));

    auto response = TRY(score_phases(protocol, time_limits));
    switch (protocol.decision.kind) {
    case Decision::Kind::Eliminated:
        // Added after the reasons found in the phases, which stay listed.
        response.eliminations.push_back({ {}, Reason::Manual });
        response.status = Status::Eliminated;
        break;
    case Decision::Kind::Retired:
        response.status = Status::Retired;
        break;
    case Decision::Kind::Score:
        // Must come before the totals: a round eliminated in its first phase has no later ones,
        // and total_faults_of would refuse it as incomplete.
        if (!response.eliminations.empty()) {
            response.status = Status::Eliminated;
            break;
        }
        response.status = Status::Finished;
        response.total_faults = TRY(total_faults_of(response.phases, phase_count));
        if (protocol.route != Route::WithoutTime)
            response.ranking_time = response.phases.back().elapsed;
        break;
    }
    return response;
}

}
