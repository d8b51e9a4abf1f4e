/*
 * Checks score_jumping_protocol by turning each answer into one line of text and comparing it with
 * the line expected. A table row holds the whole input of one round. The closing loop feeds the
 * rows to the scorer, and text_of renders either the judged round or the refusal, so accepted and
 * refused input share one row type. The rows do not depend on one another, but within the refusals
 * the order of the scorer's checks matters, since a row may break several rules and only one is
 * reported.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <limits>

#include "core/jumping/Scoring.h"

using namespace jumping;

namespace {

std::string text_of(std::optional<Decimal> value)
{
    // A missing value must look different from a zero, which prints as 0.000.
    return value ? value->to_string() : "-";
}

// "eliminated - in - | 4.000+15.250=19.250 1:time_limit": status, faults and ranking time of the round, then the obstacle,
// time and total faults of each phase, then what eliminated.
std::string text_of(RuleResult<Response> const& response)
{
    // A refusal carries no round, so it has to return before the response is dereferenced below.
    if (!response)
        return fmt::format("{} {}", response.error().code, response.error().message);
    auto text = fmt::format("{} {} in {}", name_of(response->status),
        text_of(response->total_faults), text_of(response->ranking_time));
    for (auto const& phase : response->phases)
        text += fmt::format(" | {}+{}={}", phase.obstacle_faults.to_string(), text_of(phase.time_faults), text_of(phase.total_faults));
    // Phases are numbered from 1 here but from 0 in the field paths of refusals: 1:time_limit and
    // phases.0.elapsed concern the same phase. A reason without a phase comes from the judges'
    // decision.
    for (auto const& [phase, reason] : response->eliminations)
        text += fmt::format(" {}:{}", phase ? fmt::to_string(*phase) : "judges", name_of(reason));
    return text;
}

constexpr auto score = Decision::Kind::Score;
// Retirement outranks the causes of elimination found in the phases: a retired round with a fall
// reads "retired" and still lists 1:fall.
constexpr auto retired = Decision::Kind::Retired;
constexpr auto eliminated = Decision::Kind::Eliminated;

}

TEST(JumpingScoring, JudgesRoundsAsTheRulesDo)
{
    constexpr auto electronic = Timing::Electronic;
    constexpr auto hand = Timing::Hand;
    // The time largest - 7 ends in 800 milliseconds, so it keeps to the hundredths that electronic
    // timing requires. The greatest counts give 2 * 4'294'967'295 * 4 + 9 = 34'359'738'369
    // obstacle faults, more than 32 bits can hold.
    constexpr auto largest = std::numeric_limits<std::int64_t>::max();
    Decimal const minute { 60'000 };
    struct Case {
        Route route;
        Timing timing;
        std::vector<Decimal> time_allowed;
        // Time, knock-downs, water faults, disobediences, fall.
        std::vector<RiddenPhase> phases;
        Decision decision;
        std::string_view answer;
    };
    // Each started second over the time allowed costs 0.250: 61.010 against 60.000 starts two,
    // hence 0.500. Knock-downs and water faults cost 4.000 each. The first disobedience costs
    // 3.000, the second 6.000 more, and the third eliminates without adding faults. Exactly twice
    // the time allowed is still within the limit, so 120.000 finishes with 15.000 while 120.010 is
    // eliminated.
    std::vector<Case> const one_phase {
        { Route::AgainstClock, electronic, { minute }, { { Decimal { 61'500 }, 1 } }, { score }, "finished 4.500 in 61.500 | 4.000+0.500=4.500" },
        { Route::AgainstClock, electronic, { minute }, { { Decimal { 61'000 }, 1, 2 } }, { score }, "finished 12.250 in 61.000 | 12.000+0.250=12.250" },
        { Route::AgainstClock, electronic, { minute }, { { Decimal { 61'010 }, 0, 0, 2 } }, { score }, "finished 9.500 in 61.010 | 9.000+0.500=9.500" },
        { Route::AgainstClock, electronic, { minute }, { { Decimal { 0 } } }, { score }, "finished 0.000 in 0.000 | 0.000+0.000=0.000" },
        { Route::AgainstClock, electronic, { minute }, { { Decimal { 120'000 } } }, { score }, "finished 15.000 in 120.000 | 0.000+15.000=15.000" },
        { Route::AgainstClock, electronic, { minute }, { { Decimal { 120'010 }, 0, 0, 3, true } }, { score }, "eliminated - in - | 9.000+15.250=24.250 1:fall 1:disobediences 1:time_limit" },
        { Route::WithoutTime, hand, { minute }, { { Decimal { 60'100 }, 0, 0, 1 } }, { score }, "finished 3.250 in - | 3.000+0.250=3.250" },
        { Route::WithoutTime, hand, { minute }, { { Decimal { 60'000 }, 1 } }, { eliminated, fmt::format("{:ж<1000}", "") }, "eliminated - in - | 4.000+0.000=4.000 judges:manual" },
        // The largest times and counts that can be entered.
        { Route::AgainstClock, electronic, { { 1 } }, { { Decimal { largest - 7 }, 4'294'967'295, 4'294'967'295, 4'294'967'295 } }, { retired },
            "retired - in - | 34359738369.000+2305843009213694.000=2305877368952063.000 1:disobediences 1:time_limit" },
    };
    // Disobediences are counted across both phases, so one in each costs 3.000 and then 6.000. The
    // first row thus totals 3.250 + 10.000 = 13.250, and it ranks by the time of the second phase
    // alone. Once the first phase has used up all three, a further one in the second adds neither
    // faults nor another reason.
    std::vector<Case> const two_phases {
        { Route::SpecialTwoPhase, electronic, { minute, { 30'000 } }, { { Decimal { 60'010 }, 0, 0, 1 }, { Decimal { 29'990 }, 1, 0, 1 } }, { score }, "finished 13.250 in 29.990 | 3.000+0.250=3.250 | 10.000+0.000=10.000" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { { minute, 0, 0, 2 }, { minute, 0, 0, 1 } }, { score }, "eliminated - in - | 9.000+0.000=9.000 | 0.000+0.000=0.000 2:disobediences" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { { minute, 0, 0, 3 }, { minute, 0, 0, 1 } }, { score }, "eliminated - in - | 9.000+0.000=9.000 | 0.000+0.000=0.000 1:disobediences" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { { {}, 1, 0, 0, true } }, { score }, "eliminated - in - | 4.000+-=- 1:fall" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { { {}, 0, 0, 0, true } }, { retired }, "retired - in - | 0.000+-=- 1:fall" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, {}, { retired }, "retired - in -" },
    };
    // The refusals pin the order of the checks: number of phases, times allowed, reason, negative
    // times, precision, completeness. That is why a row with an unusable time in one phase and
    // none in the other reports the precision.
    constexpr std::string_view incomplete = "jumping_incomplete Для законченного маршрута нужны все фазы и установленное время: phases";
    constexpr std::string_view wrong_count = "jumping_phase_count Число фаз не соответствует виду маршрута: phases";
    // Length is counted in characters, not bytes: ж takes two bytes in UTF-8, yet a width of 1000
    // passes and 1001 is refused. White space alone, a no-break space included, is no reason.
    constexpr std::string_view no_reason = "jumping_reason_required Для исключения нужна причина длиной от 1 до 1000 знаков: decision.reason";
    // Each case breaks a later rule as well, where there is one.
    std::vector<Case> const violations {
        { Route::AgainstClock, electronic, { {}, {}, {} }, {}, { score }, wrong_count },
        { Route::AgainstClock, electronic, { {} }, { {}, {} }, { score }, wrong_count },
        { Route::SpecialTwoPhase, electronic, { minute, { 0 } }, {}, { eliminated }, "jumping_time_allowed Норма времени должна быть положительной: time_allowed.1" },
        { Route::SpecialTwoPhase, electronic, { { largest / 2 + 1 }, { 0 } }, {}, { eliminated }, "jumping_time_allowed Двойная норма не помещается в допустимый диапазон: time_allowed.0" },
        { Route::AgainstClock, electronic, { { largest / 2 } }, { { Decimal { -1 } } }, { eliminated, " \u00a0\n" }, no_reason },
        { Route::AgainstClock, electronic, { minute }, {}, { eliminated, fmt::format("{:ж<1001}", "") }, no_reason },
        { Route::AgainstClock, hand, { minute }, { { Decimal { -50 } } }, { score }, "jumping_negative_time Время не может быть отрицательным: phases.0.elapsed" },
        { Route::AgainstClock, hand, { minute }, { { Decimal { 45'050 } } }, { score }, "jumping_time_precision Точность времени не соответствует способу хронометража: phases.0.elapsed" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { {}, { Decimal { 45'005 } } }, { score }, "jumping_time_precision Точность времени не соответствует способу хронометража: phases.1.elapsed" },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { { minute } }, { score }, incomplete },
        { Route::SpecialTwoPhase, electronic, { minute, minute }, { {}, { minute } }, { score }, incomplete },
    };
    for (auto const& cases : { one_phase, two_phases, violations }) {
        // The protocol is filled by position, so these values must stay in the order of its
        // fields.
        for (auto const& [route, timing, time_allowed, phases, decision, answer] : cases)
            EXPECT_EQ(text_of(score_jumping_protocol({ schema_version, route, timing, time_allowed, phases, decision })), answer);
    }
    // An unsupported version is refused without a field path, unlike the refusals in the table.
    EXPECT_EQ(text_of(score_jumping_protocol({ .jumping_schema_version = 2 })), "jumping_schema_version Поддерживается версия схемы конкура 1");
}
