/*
 * Turns one saved revision of a program's start order into the JSON text of the export. The
 * program is looked up first, then the revision is read from the store, and its list is compared
 * with the performances named by the roster. Only after that comparison are the parts described,
 * because the schedule part reads the first item of the list and relies on there being one. The
 * helpers keep no state and hand their JSON values back to the exporting function, which writes
 * them as one object.
 */
#include "draw/DrawExport.h"

#include <algorithm>
#include <set>

using Object = json::Value::Object;

// Whether the list has exactly the performances that the roster names for the program.
static bool is_prepared(DesktopRoster const& roster, std::string_view program_id, DesktopDrawList const& list)
{
    // The views point into the roster's own strings, so the roster must stay unchanged while the
    // set is in use.
    std::set<std::string_view> prepared;
    for (auto const& entry : roster.entries) {
        if (entry.program_id != program_id)
            continue;
        // One entry of the program without a performance is enough to refuse the whole export.
        if (!entry.performance_id)
            return false;
        // Entries that share a performance count once here.
        prepared.insert(*entry.performance_id);
    }
    // With equal sizes, the two sides match when each item removes one name from the set. For
    // prepared a, b and a list a, a the sizes agree, but the second a removes nothing and the
    // answer is false.
    return !list.items.empty() && list.items.size() == prepared.size()
        && std::ranges::all_of(list.items, [&](auto const& item) { return prepared.erase(item.performance_id) == 1; });
}

static json::Value describe_base(std::optional<DesktopRosterDraw> const& draw)
{
    if (!draw)
        return {};
    return Object { { "id", draw->id }, { "revision", draw->revision }, { "sourceVersion", draw->source_version } };
}

static Result<json::Value> describe_schedule(DesktopSavedDraw const& draw)
{
    auto const& schedule = draw.proposal.schedule;
    if (!schedule)
        return json::Value {};
    // Needs a list with at least one item; is_prepared has refused an empty one before this is
    // reached.
    auto const& first_start = draw.list.items.front().starts_at;
    // The proposal has only a wall clock time, so the start in UTC must come from the list. A
    // schedule whose first item has no time is treated as an unreadable record.
    if (!first_start)
        return fail(ErrorCode::storage_unavailable);
    return Object { { "breaks", json::to_value(schedule->breaks) }, { "durationSeconds", schedule->duration_seconds }, { "startsAt", *first_start } };
}

static Result<json::Value> describe_proposal(DesktopSavedDraw const& draw)
{
    auto const& proposal = draw.proposal;
    // Equal answers mean that both are present or neither is. A preview leaves exactly one of them
    // in its proposal, so anything else cannot be a draw that was saved from one.
    if (proposal.order.has_value() == proposal.seed.has_value())
        return fail(ErrorCode::storage_unavailable);
    auto schedule = TRY(describe_schedule(draw));
    Object description {
        { "constraints", Object { { "minHorseGap", proposal.min_horse_gap }, { "minRiderGap", proposal.min_rider_gap } } },
        { "kind", proposal.order ? "manual" : "generated" },
        { "schedule", schedule },
    };
    if (proposal.order)
        description.emplace("performanceIds", json::to_value(*proposal.order));
    else
        description.emplace("seed", *proposal.seed);
    return description;
}

static json::Value describe_items(DesktopDrawList const& list)
{
    json::Value::Array items;
    for (auto const& item : list.items)
        items.push_back(Object { { "performanceId", item.performance_id }, { "startsAt", json::to_value(item.starts_at) } });
    return items;
}

Result<std::string> export_desktop_draw_package(OpenCompetition& competition, std::string_view program_id, std::uint32_t revision)
{
    auto const& roster = competition.roster;
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    // With a number given, the store looks for this revision alone and does not fall back to a
    // newer one.
    auto draw = TRY(read_latest_draw_revision(scope, revision));
    if (!draw)
        return fail(ErrorCode::draw_revision_not_found);
    if (!is_prepared(roster, program_id, draw->list))
        return fail(ErrorCode::draw_export_unprepared);
    auto proposal = TRY(describe_proposal(*draw));
    return json::write(json::Value(Object {
        { "base", describe_base(scope.program.draw) },
        { "commandId", derive_draw_command_id(scope, "trevalon.desktop-draw.command:1", *draw) },
        { "competitionId", roster.competition.id },
        { "coreVersion", roster.core_version },
        { "exportId", roster.export_id },
        { "format", "trevalon.desktop-draw" },
        { "items", describe_items(draw->list) },
        { "localRevision", draw->revision },
        { "programId", scope.program.id },
        { "proposal", proposal },
        { "rosterVersion", roster.competition.roster_version },
        { "schemaVersion", 1 },
    }));
}
