/*
 * Indexes the roster entries, draw rows and results of one program by id and checks on the way
 * that they fit together. Entries come first, draw rows are checked against them, and results
 * against the draw rows. Sections can then look things up without repeating these checks.
 */
#include "reports/ReportProgram.h"

Result<ReportProgramContext> ReportProgramContext::create(DesktopRoster const& roster, ReportProgramInputs const& inputs)
{
    // Only references and pointers are stored, and the map keys view the ids in place, so roster
    // and inputs must outlive the context.
    ReportProgramContext context { *inputs.program, inputs.draw, inputs.results };
    for (auto const& ranking : context.program.classes)
        context.classes.emplace(ranking.id, &ranking);
    for (auto const& entry : roster.entries) {
        if (entry.program_id == context.program.id)
            context.entries.emplace(entry.id, &entry);
    }
    for (auto const& performance : context.draw.rows) {
        // emplace reports false for an id already present, so a repeated performance fails, as
        // does one without entries.
        if (performance.entry_ids.empty() || !context.performances.emplace(performance.performance_id, &performance).second)
            return fail(ErrorCode::storage_unavailable);
        for (auto const& entry_id : performance.entry_ids) {
            // An entry of another program is not in the map and fails; so does an entry that
            // stands in two performances.
            if (!context.entries.contains(entry_id) || !context.performances_of_entries.emplace(entry_id, &performance).second)
                return fail(ErrorCode::storage_unavailable);
        }
    }
    if (!context.results)
        return context;
    for (auto const& result : context.results->view.rows) {
        for (auto const& entry_id : result.entry_ids) {
            auto const* performance = TRY(look_up(context.performances_of_entries, entry_id));
            // The result must name the same performance as the draw does for this entry, and an
            // entry may have one result row at most.
            if (performance->performance_id != result.performance_id || !context.results_of_entries.emplace(entry_id, &result).second)
                return fail(ErrorCode::storage_unavailable);
        }
    }
    return context;
}

DesktopSavedResult const* ReportProgramContext::result_of(DesktopRosterEntry const& entry) const
{
    auto const result = results_of_entries.find(entry.id);
    // The pointer leads into the results that the context refers to. A result row without a
    // current result also gives null.
    return result != results_of_entries.end() && result->second->current ? &*result->second->current : nullptr;
}

std::uint16_t ReportProgramContext::position_of(DesktopRosterEntry const& entry) const
{
    auto const result = results_of_entries.find(entry.id);
    // 65535 stands both for an entry without a result row and for a row without a position, so
    // such pairs sort last.
    return result == results_of_entries.end() ? UINT16_MAX : result->second->position.value_or(UINT16_MAX);
}

std::vector<DesktopResultPlace const*> ReportProgramContext::places_of(DesktopRosterClass const& ranking) const
{
    std::vector<DesktopResultPlace const*> places;
    if (results) {
        for (auto const& place : results->view.places) {
            if (place.class_id == ranking.id)
                places.push_back(&place);
        }
    }
    return places;
}
