/*
 * Checks a course with its log of events and counts the faults of each phase. The course is
 * checked first, because the events are then matched to its obstacles and take their phase from
 * there. Walking the events in order keeps a set of obstacles not yet passed, from which
 * completeness is read at the end.
 */
#include "core/jumping/ObstacleLog.h"

#include <algorithm>
#include <set>

#include "base/Text.h"

namespace jumping {

static bool is_name(std::string_view text)
{
    // The limit of 200 is in bytes, so a text in a multi-byte encoding may hold fewer letters.
    return !trim(text).empty() && text.size() <= 200;
}

RuleResult<ObstacleSummary> check_obstacle_log(std::size_t phase_count, ObstacleLog const& log)
{
    auto violation = [](std::string_view path) {
        return fail(RuleError::field(path, "jumping_obstacle_log", "Некорректный маршрут или журнал препятствий"));
    };
    if (phase_count < 1 || phase_count > 2 || log.course.empty() || log.course.size() > 80 || log.events.size() > 2000)
        return violation("obstacle_log");

    // The views point into the ids of log.course, which must stay unchanged while the set is used.
    std::set<std::string_view> obstacle_ids;
    std::set<std::pair<std::uint32_t, std::string>> labels;
    for (auto const& [id, label, phase] : log.course) {
        // Ids are unique in the whole course, labels only within their phase. The range test of
        // phase also keeps the index into summary.phases valid below.
        if (!is_name(id) || !is_name(label) || phase < 1 || phase > phase_count
            || !obstacle_ids.insert(id).second || !labels.emplace(phase, to_lower(trim(label))).second)
            return violation("course");
    }

    ObstacleSummary summary { .phases = std::vector<PhaseTally>(phase_count) };
    // Every obstacle starts as unpassed. A disobedience followed by Clear leaves it passed; a
    // disobedience after it was passed puts it back. A knockdown or water fault counts as passing.
    auto unpassed = obstacle_ids;
    std::set<Uuid> event_ids;
    for (auto const& event : log.events) {
        // Duplicates are found by the parsed value, not by the text.
        auto id = Uuid::parse_hyphenated(event.id);
        if (!id || !event_ids.insert(*id).second)
            return violation("events.id");
        auto obstacle = std::ranges::find(log.course, event.obstacle_id, &CourseObstacle::id);
        if (obstacle == log.course.end())
            return violation("events.obstacle_id");

        auto& phase = summary.phases[obstacle->phase - 1];
        ++phase.events;
        phase.knockdowns += event.kind == ObstacleEvent::Kind::Knockdown;
        phase.water_faults += event.kind == ObstacleEvent::Kind::WaterFault;
        phase.disobediences += event.kind == ObstacleEvent::Kind::Disobedience;
        if (event.kind == ObstacleEvent::Kind::Disobedience)
            unpassed.insert(obstacle->id);
        else
            unpassed.erase(obstacle->id);
    }

    for (std::size_t i = 0; i < phase_count; ++i) {
        // A phase without obstacles is refused; otherwise none_of would call it complete.
        if (std::ranges::find(log.course, i + 1, &CourseObstacle::phase) == log.course.end())
            return violation("course.phase");
        summary.phases[i].complete = std::ranges::none_of(log.course, [&](CourseObstacle const& obstacle) {
            return obstacle.phase == i + 1 && unpassed.contains(obstacle.id);
        });
    }
    summary.complete = unpassed.empty();
    return summary;
}

}
