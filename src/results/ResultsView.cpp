/*
 * Builds the view of a program's results from its rules, its draw and the latest stored documents,
 * and tables the JSON fields of the view's types. Each row of the draw becomes a row of the view
 * and takes its saved result along. The places are then computed from the confirmed summaries in
 * those rows, so the rows have to be finished first. Places are not read from the store but worked
 * out anew for each view.
 */
#include "results/ResultsView.h"

#include <limits>

#include "base/Collect.h"

// Pairs each member with its JSON key. Whoever reads the JSON depends on the keys, so a member can
// be renamed here without touching its key.
static constexpr json::Field element_fields[] {
    json::field<&DesktopResultElement::id>("id"),
    json::field<&DesktopResultElement::label>("label"),
    json::field<&DesktopResultElement::source_number>("sourceNumber"),
    json::field<&DesktopResultElement::max_mark>("maxMark"),
    json::field<&DesktopResultElement::mark_step>("markStep"),
    json::field<&DesktopResultElement::coefficient>("coefficient"),
};
json::Table const DesktopResultElement::fields { "DesktopResultElement", json::closed, element_fields };

// The member rules goes under the key discipline, the one pair here whose names differ.
static constexpr json::Field profile_fields[] {
    json::field<&DesktopResultProfile::rules>("discipline"),
    json::field<&DesktopResultProfile::label>("label"),
    json::field<&DesktopResultProfile::elements>("elements"),
    json::field<&DesktopResultProfile::phase_count>("phaseCount"),
    json::field<&DesktopResultProfile::assignments>("assignments"),
    json::field<&DesktopResultProfile::decision_assignment_id>("decisionAssignmentId"),
};
json::Table const DesktopResultProfile::fields { "DesktopResultProfile", json::closed, profile_fields };

static constexpr json::Field row_fields[] {
    json::field<&DesktopResultRow::performance_id>("performanceId"),
    json::field<&DesktopResultRow::entry_ids>("entryIds"),
    json::field<&DesktopResultRow::position>("position"),
    json::field<&DesktopResultRow::start_number>("startNumber"),
    json::field<&DesktopResultRow::current>("current"),
};
json::Table const DesktopResultRow::fields { "DesktopResultRow", json::closed, row_fields };

static constexpr json::Field place_fields[] {
    json::field<&DesktopResultPlace::class_id>("classId"),
    json::field<&DesktopResultPlace::entry_id>("entryId"),
    json::field<&DesktopResultPlace::place>("place"),
    json::field<&DesktopResultPlace::shared>("shared"),
};
json::Table const DesktopResultPlace::fields { "DesktopResultPlace", json::closed, place_fields };

static constexpr json::Field view_fields[] {
    json::field<&DesktopResultsView::profile>("profile"),
    json::field<&DesktopResultsView::jumping_setup>("jumpingSetup"),
    json::field<&DesktopResultsView::rows>("rows"),
    json::field<&DesktopResultsView::places>("places"),
    json::field<&DesktopResultsView::office>("office").left_out(),
};
json::Table const DesktopResultsView::fields { "DesktopResultsView", json::closed, view_fields };

static DesktopResultProfile describe(ProgramResultsProfile const& profile)
{
    // value() holds because resolve_program_results_profile has refused any program whose
    // discipline has no rules.
    DesktopResultProfile view {
        .rules = rules_of(profile.program.discipline).value(),
        .assignments = profile.judging.assignments,
        .decision_assignment_id = profile.decision_assignment_id,
    };
    // Show jumping is described by its phases and has no elements; dressage fills the elements and
    // leaves the phase count as it is.
    if (auto const* jumping = std::get_if<jumping::Profile>(&profile.rules)) {
        view.label = jumping->name;
        view.phase_count = static_cast<std::uint16_t>(jumping->phase_count);
        return view;
    }
    auto const& sheet = std::get<ProgramResultsProfile::Dressage>(profile.rules).sheet;
    view.label = sheet.title;
    // The names bind by position, and the view's element has another order: the label comes before
    // the source number and the step before the coefficient. A member added or moved on either
    // side must be followed here.
    for (auto const& [id, source_number, label, max_mark, coefficient, mark_step] : sheet.elements)
        view.elements.push_back({ std::string(id), std::string(label), std::string(source_number), max_mark, mark_step, coefficient });
    return view;
}

// Takes the results by value, because it empties the map while it hands them out to the rows.
static Result<std::vector<DesktopResultRow>> list_performances(DesktopProgramDraw const& draw, std::map<std::string, ResultDocument, std::less<>> results)
{
    std::map<std::string_view, std::uint16_t> positions;
    // Without a current order the rows stay without positions, but they are still listed.
    if (draw.current) {
        for (auto const& start : draw.current->items)
            positions.emplace(start.performance_id, start.position);
    }
    std::vector<DesktopResultRow> rows;
    for (auto const& [performance_id, entry_ids, start_number] : draw.rows) {
        auto& row = rows.emplace_back(performance_id, entry_ids, std::nullopt, start_number);
        if (auto const position = positions.find(performance_id); position != positions.end())
            row.position = position->second;
        // Taking the result out of the map, instead of copying it, leaves behind just those that
        // no row has claimed.
        if (auto result = results.extract(performance_id))
            row.current = std::move(result.mapped().saved);
    }
    // Whatever is left belongs to a performance that the draw does not have, and that fails the
    // whole view instead of dropping a result silently.
    if (!results.empty())
        return fail(ErrorCode::storage_unavailable);
    // A row without a position sorts as 65535, so positions 1 and 2 come before it.
    sort_by(rows, [](DesktopResultRow const& row) { return row.position.value_or(std::numeric_limits<std::uint16_t>::max()); });
    return rows;
}

static Result<RankingEntry> ranking_key_of_result(std::string const& entry_id, RankingRequest::Discipline discipline, DesktopResultSummary const& summary)
{
    RankingEntry entry { .entry_id = Uuid::parse(entry_id).value(), .status = summary.status };
    // Any other status goes into the ranking without a score or a tie-break.
    if (summary.status != ResultStatus::Finished)
        return entry;
    bool const is_dressage = discipline == RankingRequest::Discipline::Dressage;
    // Dressage ranks by the final percentage with the median percentage as tie-break, show jumping
    // by total faults with the ranking time.
    auto const& score = is_dressage ? summary.final_percentage : summary.total_faults;
    // A finished result without its score cannot be ranked, so the stored summary is treated as
    // damaged. The tie-break is passed on without such a test.
    if (!score)
        return fail(ErrorCode::storage_unavailable);
    entry.score = *score;
    entry.tie_break = is_dressage ? summary.median_percentage : summary.ranking_time;
    return entry;
}

static Result<std::vector<DesktopResultPlace>> place_entries(DesktopRoster const& roster, DesktopRosterProgram const& program, std::vector<DesktopResultRow> const& rows)
{
    // Holds views of the ids and pointers to the summaries inside rows, so rows must not change
    // while this is in use.
    std::map<std::string_view, DesktopResultSummary const*> confirmed;
    for (auto const& row : rows) {
        for (auto const& entry_id : row.entry_ids) {
            // A draft has no summary, so its entries count as not yet confirmed.
            if (row.current && row.current->summary)
                confirmed.emplace(entry_id, &*row.current->summary);
        }
    }

    std::vector<DesktopResultPlace> places;
    // Each class is ranked by itself, and only once all its entries in the roster have a confirmed
    // result. With 11 of 12 confirmed it gets no places at all, while the other classes still get
    // theirs.
    for (auto const& ranking : program.classes) {
        RankingRequest request { .discipline = rules_of(program.discipline) == JudgingRules::Dressage ? RankingRequest::Discipline::Dressage : RankingRequest::Discipline::Jumping };
        bool is_complete = true;
        for (auto const& entry : roster.entries) {
            if (entry.class_id != ranking.id)
                continue;
            auto const summary = confirmed.find(entry.id);
            // One missing entry settles it, so the loop ends there and the request built so far is
            // dropped.
            is_complete = summary != confirmed.end();
            if (!is_complete)
                break;
            request.entries.push_back(TRY(ranking_key_of_result(entry.id, request.discipline, *summary->second)));
        }
        if (!is_complete)
            continue;
        for (auto const& [entry_id, place, shared] : rank_entries(request).places)
            places.push_back({ ranking.id, entry_id.to_string(), place, shared });
    }
    return places;
}

Result<DesktopResultsView> build_results_view(DesktopRoster const& roster, ProgramResultsProfile const& profile, DesktopProgramDraw const& draw, StoredResults results)
{
    // Moves just the set-up out of the results; the documents are still whole for the rows below.
    DesktopResultsView view { .profile = describe(profile), .jumping_setup = std::move(results.setup) };
    view.rows = TRY(list_performances(draw, std::move(results.latest)));
    view.places = TRY(place_entries(roster, profile.program, view.rows));
    view.office = draw.office;
    return view;
}
