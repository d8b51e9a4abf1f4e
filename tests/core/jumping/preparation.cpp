/*
 * Checks how a jumping protocol is made ready for scoring. Preparation has three outcomes, which
 * outcome_of condenses into a text: a violation, a protocol that is merely unfinished, or one that
 * is ready with a number of ridden phases. When there is an obstacle log, the faults come from it
 * and not from the typed counts. check_obstacle_log is tested separately for its limits and for
 * the part of the log that it names in an error.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "core/jumping/Preparation.h"

using namespace jumping;

namespace {

using Kind = ObstacleEvent::Kind;

// Decimal holds thousandths, so this is 60 seconds.
Decimal const minute { 60'000 };

// "ready: " and the number of ridden phases, "unfinished", or the code of the violation and the path that it names.
std::string outcome_of(Protocol const& protocol)
{
    auto check = prepare_jumping_protocol(protocol);
    // Both at and std::get throw unless the first detail of the error is a string.
    if (!check)
        return fmt::format("{} {}", check.error().code, std::get<std::string>(check.error().details.at(0).second));
    return check->ready() ? fmt::format("ready: {}", check->prepared->phases.size()) : "unfinished";
}

// One event after the other, each named by its place in the log.
ObstacleLog log_of(std::vector<CourseObstacle> course, std::vector<std::pair<std::string, Kind>> const& events)
{
    ObstacleLog log { std::move(course), {} };
    for (auto const& [obstacle, kind] : events)
        log.events.push_back({ Uuid { 0, log.events.size() }.to_string(), obstacle, kind });
    return log;
}

}

TEST(JumpingPreparation, TellsUnfinishedFromWrong)
{
    PhaseEntry const clear { minute, 0, 0, 0, false };
    PhaseEntry const fall { {}, 0, 0, 0, true };
    PhaseEntry const no_knockdowns { minute, {}, 0, 0, false };
    // Everything else stays empty. Even "no fall" makes an entry that is not blank.
    PhaseEntry const only_no_fall { .fallen = false };
    PhaseEntry const negative { .elapsed = Decimal { -10 } };
    Decision const score { Decision::Kind::Score };
    Decision const retired { Decision::Kind::Retired };
    Decision const blank_reason { Decision::Kind::Eliminated, " " };
    struct Case {
        std::vector<PhaseEntry> phases;
        std::optional<Decision> decision;
        std::string_view outcome;
        std::vector<Decimal> time_allowed { minute, minute };
    };
    // A fall ends the ride, so the phase after it must be blank, and a phase begun but not filled
    // in blocks even a retired rider. Violations come before "unfinished", in this order: number
    // of phases, time allowed, reason, negative time. A reason made of spaces counts as missing.
    for (auto const& [phases, decision, outcome, time_allowed] : {
             Case { { clear, clear }, score, "ready: 2" },
             { { clear, clear }, {}, "unfinished" },
             { { clear, {} }, score, "unfinished" },
             { { fall, {} }, score, "ready: 1" },
             { { {}, fall }, score, "unfinished" },
             { { no_knockdowns, {} }, retired, "unfinished" },
             { { fall, only_no_fall }, score, "unfinished" },
             { { {}, {} }, retired, "ready: 0" },
             { { {}, {} }, score, "unfinished" },
             { { clear }, score, "jumping_phase_count phases" },
             { { clear, clear }, score, "jumping_phase_count phases", { {} } },
             { { {}, negative }, blank_reason, "jumping_time_allowed time_allowed.1", { minute, {} } },
             { { {}, negative }, blank_reason, "jumping_reason_required decision.reason" },
             { { {}, negative }, {}, "jumping_negative_time phases.1.elapsed" },
         })
        EXPECT_EQ(outcome_of({ .route = Route::SpecialTwoPhase, .time_allowed = time_allowed, .phases = phases, .decision = decision }), outcome);
}

TEST(JumpingPreparation, CountsFaultsFromTheObstacleLog)
{
    // a and c carry the same number, which is allowed because they stand in different phases.
    std::vector<CourseObstacle> const course { { "a", "1", 1 }, { "b", "2", 1 }, { "c", "1", 2 } };
    Protocol protocol {
        .route = Route::SpecialTwoPhase,
        .time_allowed = { minute, minute },
        .phases = { { minute, 7, 7, {}, false }, { minute, {}, {}, 7, false } },
        .obstacle_log = log_of(course, { { "a", Kind::Disobedience }, { "a", Kind::Knockdown }, { "b", Kind::WaterFault }, { "c", Kind::Clear } }),
        .decision = Decision {},
    };
    auto check = prepare_jumping_protocol(protocol);
    ASSERT_TRUE(check && check->ready());
    // Each typed 7 is ignored: the log has one disobedience, one knockdown and one water fault in
    // the first phase and no fault in the second.
    EXPECT_EQ(check->prepared->phases, (std::vector<RiddenPhase> { { minute, 1, 1, 1 }, { minute } }));

    // The last event at c is now a disobedience with nothing after it. The default decision cannot
    // be completed like that, but a retirement can.
    protocol.obstacle_log->events.back().kind = Kind::Disobedience;
    EXPECT_EQ(outcome_of(protocol), "unfinished");
    protocol.decision->kind = Decision::Kind::Retired;
    EXPECT_EQ(outcome_of(protocol), "ready: 2");

    // Nothing happened in the second phase: it was not ridden, whatever counts were typed.
    protocol.obstacle_log->events.pop_back();
    // Replaces the whole entry, so the time is gone as well as the event.
    protocol.phases[1] = { .knockdowns = 7 };
    EXPECT_EQ(outcome_of(protocol), "ready: 1");
}

TEST(JumpingObstacleLog, NamesTheOffendingPart)
{
    std::vector<CourseObstacle> many;
    // Runs from 0 to 80, which is 81 obstacles, one more than allowed. The list without the last
    // has exactly the 80 that pass.
    for (int i = 0; i <= 80; ++i)
        many.push_back({ fmt::to_string(i), fmt::to_string(i), 1 });
    auto const most = std::vector(many.begin(), many.end() - 1);
    // Round brackets are needed to get 2000 copies, the largest number of events that passes.
    std::vector<std::pair<std::string, Kind>> const clears(2000, { "1", Kind::Clear });
    auto too_many_clears = clears;
    too_many_clears.push_back(clears.front());
    std::string const id = "0123abcd-0123-abcd-0123-0123456789ab";
    // The same identifier with some letters in capitals, which must still count as a repetition.
    std::string const same_id = "0123ABCD-0123-abcd-0123-0123456789AB";

    struct Case {
        std::size_t phase_count;
        ObstacleLog log;
        std::string_view path;
    };
    // An empty path means that the log is accepted. Numbers are compared within a phase, without
    // outer spaces, the no-break space included, and without regard to case, also in Cyrillic;
    // obstacle identifiers are compared exactly, so "a" and "A" differ. The length of a number is
    // judged with its spaces. A repeated event identifier is reported before an unknown obstacle,
    // and that before a phase without obstacles.
    for (auto const& [phase_count, log, path] : {
             Case { 1, log_of(most, clears), "" },
             { 1, log_of(many, {}), "obstacle_log" },
             { 1, log_of(most, too_many_clears), "obstacle_log" },
             { 1, {}, "obstacle_log" },
             { 3, log_of(most, {}), "obstacle_log" },
             { 2, { { { "a", "5", 1 }, { "A", " 5", 2 } } }, "" },
             { 1, { { { "a", "5", 1 }, { "b", "\u00a05 ", 1 } } }, "course" },
             { 1, { { { "a", "5Я", 1 }, { "b", "5я", 1 } } }, "course" },
             { 1, { { { "a", "5", 1 }, { "a", "6", 1 } } }, "course" },
             { 1, { { { "a", "5", 2 } } }, "course" },
             { 1, { { { " ", "5", 1 } } }, "course" },
             { 1, { { { "a", "5" + std::string(200, ' '), 1 } } }, "course" },
             { 1, { { { "a", "5", 1 } }, { { id, "a" }, { same_id, "b" } } }, "events.id" },
             { 1, { { { "a", "5", 1 } }, { { "0123abcd0123abcd01230123456789ab", "a" } } }, "events.id" },
             { 2, { { { "a", "5", 1 } }, { { id, "a " } } }, "events.obstacle_id" },
             { 2, { { { "a", "5", 1 } }, { { id, "a" } } }, "course.phase" },
         }) {
        auto summary = check_obstacle_log(phase_count, log);
        EXPECT_EQ(summary ? "" : summary.error().message, path.empty() ? "" : fmt::format("Некорректный маршрут или журнал препятствий: {}", path));
    }
}
