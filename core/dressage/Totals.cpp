/*
 * Turns the sheets and the official record of one performance into its result. The profile, the
 * panel and the record are checked first, then the record alone decides the outcome, and that
 * outcome decides how strict the sheets are taken. Only a finished performance goes on to the mean
 * score and the percentages. The totals are sorted by position once, and the judges of the
 * response keep that order.
 */
#include "core/dressage/Totals.h"

#include <algorithm>

#include "core/dressage/Percentages.h"
#include "core/dressage/Violation.h"

namespace dressage {

static constexpr std::uint32_t eliminating_scheme_errors = 3;

struct Outcome {
    Status status;
    std::optional<Elimination> reason;
};

// The disposition in the record goes before the count of scheme errors: a withdrawn rider with 3
// errors stays withdrawn. With no such disposition, 2 errors still give Finished and 3 give
// Eliminated, with the count as the reason.
static Outcome decide_outcome(OfficialRecord const& record)
{
    if (record.disposition == Disposition::Eliminated)
        return { Status::Eliminated, record.reason };
    if (record.disposition == Disposition::Withdrawn)
        return { Status::Withdrawn, record.reason };
    if (record.scheme_errors >= eliminating_scheme_errors)
        return { Status::Eliminated, SchemeErrors { record.scheme_errors } };
    return { Status::Finished, {} };
}

// The totals of the complete sheets, by position.
static RuleResult<std::vector<PanelTotal>> add_up_sheets(ComputeRequest const& request, bool all_must_be_complete)
{
    std::vector<PanelTotal> totals;
    for (auto sheet = request.sheets.begin(); sheet != request.sheets.end(); ++sheet) {
        auto position = name_of(sheet->position);
        // Judge and position must match as a pair; an assigned judge on another's position is
        // refused.
        if (std::ranges::find(request.assignments, JudgeAssignment { sheet->judge, sheet->position }) == request.assignments.end())
            return fail(score_judge_mismatch.at(position));
        if (std::ranges::find(request.sheets.begin(), sheet, sheet->position, &ScoreSheet::position) != sheet)
            return fail(duplicate_score_sheet.at(position));
        // Runs for every sheet, so a wrong mark fails the request even when gaps are allowed.
        auto check = TRY(check_score_sheet_marks(request.profile.elements, sheet->marks));
        if (check.complete)
            totals.push_back({ sheet->judge, check.raw_points, sheet->position });
        else if (all_must_be_complete)
            return fail(incomplete_score_sheet.at(position));
    }
    // Makes the result independent of the order in which the sheets were sent.
    std::ranges::sort(totals, {}, &PanelTotal::position);
    return totals;
}

RuleResult<ComputeResponse> compute_totals(ComputeRequest const& request)
{
    auto const& profile = request.profile;
    auto const& record = request.official_record;
    TRY(check_score_schema(profile));
    TRY(check_judge_panel(request.assignments));
    if (!record.paper_confirmed)
        return fail(incomplete_official_record.at("official_record"));
    TRY(check_official_record_request(record));

    auto [status, reason] = decide_outcome(record);
    bool is_ranked = status == Status::Finished;
    auto totals = TRY(add_up_sheets(request, is_ranked));

    ComputeResponse response {
        .profile_id = std::string(profile.profile_id),
        .profile_version = profile.profile_version,
        .status = status,
        .reason = reason,
        .max_mean_score = max_mean_score(profile),
    };
    // Judges of an unranked performance keep their raw points, but their percentages stay absent.
    for (auto const& total : totals)
        response.judges.push_back({ total.judge, total.position, total.raw_points });
    if (!is_ranked)
        return response;

    // Each total belongs to an assignment and no position occurs twice, so a different count means
    // that an assigned judge has no sheet.
    if (totals.size() != request.assignments.size())
        return fail(incomplete_judge_panel.at("sheets"));
    response.mean_score_before_penalties = mean_score(profile, totals);
    auto percentages = TRY(compute_judge_percentages({ totals, profile.max_score, record.scheme_errors, record.technical_errors }));
    response.final_percentage = percentages.final_percentage;
    response.median_percentage = percentages.median_percentage;
    response.total_penalty = percentages.total_penalty;
    // Joins by index: percentages.judges must be in the order of totals, as response.judges is.
    for (std::size_t i = 0; i < totals.size(); ++i) {
        response.judges[i].percentage_before_penalties = percentages.judges[i].percentage_before_penalties;
        response.judges[i].percentage = percentages.judges[i].percentage;
    }
    return response;
}

}
