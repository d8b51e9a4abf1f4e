#pragma once

#include <map>

#include "coordination/DrawMessages.h"
#include "reports/Report.h"
#include "results/Results.h"

// What the workspace holds for one program of a document.
struct ReportProgramInputs {
    DesktopRosterProgram const* program;
    DesktopProgramDraw draw;
    std::optional<LanDrawCursor> confirmed_as; // where the order is the coordinator's
    bool is_overruled { false }; // another one has been confirmed
    std::optional<ResultsOverview> results; // only in documents that show results, and where the program can have any
};

// The same, with everything that its sections look up. Refers to the roster and to the inputs.
struct ReportProgramContext {
    template<typename T>
    using ById = std::map<std::string_view, T const*>;

    // storage_unavailable when the starts or the results do not fit the entries.
    static Result<ReportProgramContext> create(DesktopRoster const&, ReportProgramInputs const&);

    // The latest result of the entry's ride, or null.
    DesktopSavedResult const* result_of(DesktopRosterEntry const&) const;
    // Where the entry starts; behind all others when that is not known.
    std::uint16_t position_of(DesktopRosterEntry const&) const;
    // The best first. None until all pairs of the class have confirmed results.
    std::vector<DesktopResultPlace const*> places_of(DesktopRosterClass const&) const;

    DesktopRosterProgram const& program;
    DesktopProgramDraw const& draw;
    std::optional<ResultsOverview> const& results;
    ById<DesktopRosterClass> classes;
    ById<DesktopRosterEntry> entries;
    ById<DesktopDrawRow> performances;
    ById<DesktopDrawRow> performances_of_entries;
    ById<DesktopResultRow> results_of_entries;
};

// What other data refer to must be there, or they are damaged: storage_unavailable.
template<typename T>
Result<T const*> look_up(std::map<std::string_view, T const*> const& map, std::string_view id)
{
    auto const found = map.find(id);
    if (found == map.end())
        return fail(ErrorCode::storage_unavailable);
    return found->second;
}
