/*
 * Builds the rows of one class for a document with results. If the class has places, rows follow
 * them and each needs a confirmed result; otherwise all its pairs are listed by starting position
 * with whatever state they are in. Either way build_row writes six fixed cells and, for a result
 * with a summary, appends the figures that the dressage or jumping calculation yields. Data that
 * contradict each other end in storage_unavailable.
 */
#include "reports/ResultRows.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/Collect.h"
#include "reports/ReportTexts.h"
#include "results/Calculation.h"

static std::string_view outcome_of(ResultStatus status)
{
    switch (status) {
    case ResultStatus::Finished:
        return "Завершён";
    case ResultStatus::Eliminated:
        return "Исключён";
    case ResultStatus::Withdrawn:
        return "Снят";
    }
    __builtin_unreachable();
}

namespace {

// Called through std::visit on the reason of a dressage elimination. An alternative without an
// overload here does not compile, so a new reason cannot go unnamed.
struct DressageReason {
    std::string_view operator()(dressage::SchemeErrors const&) const { return "Ошибки схемы"; }
    std::string_view operator()(dressage::Retired const&) const { return "Снятие"; }
    std::string_view operator()(dressage::VeterinaryRejection const&) const { return "Ветеринарное решение"; }
    std::string_view operator()(dressage::Other const&) const { return "Решение коллегии"; }
};

}

static std::string_view reason_of(jumping::Elimination const& elimination)
{
    switch (elimination.reason) {
    case jumping::Reason::Fall:
        return "Падение";
    case jumping::Reason::Disobediences:
        return "Неповиновение";
    case jumping::Reason::TimeLimit:
        return "Превышение предела";
    case jumping::Reason::Manual:
        return "Решение коллегии";
    }
    __builtin_unreachable();
}

// format_judge compares this label with the position name in the calculation, so changing the text
// for the jury also affects which marks are found.
std::string_view label_of(JudgingPanel position)
{
    return position == JudgingPanel::Jury ? "Гранд-Жюри" : name_of(position);
}

// Empty both without a place and for a place that carries no number. A shared third place reads "3
// (разд.)".
static std::string format_place(DesktopResultPlace const* place)
{
    if (!place || !place->place)
        return "";
    return fmt::format("{}{}", *place->place, place->shared ? " (разд.)" : "");
}

// The order of the checks matters: without results for the program nothing can be awaited, so that
// comes first. A saved result without a summary is still a draft.
static std::string_view describe_outcome(ReportProgramContext const& context, DesktopSavedResult const* result)
{
    if (!context.results)
        return "Недоступен";
    if (!result)
        return "Ожидается";
    return result->summary ? outcome_of(result->summary->status) : "Черновик";
}

namespace {

// What a confirmed result adds to its row.
struct Figures {
    std::string_view reason; // of an elimination
    std::vector<std::string> cells;
};

}

// Position and person must both match, so marks are not shown under another judge. Without a match
// the cell stays empty but is still written, which keeps the cells of later judges in their
// columns.
static std::string format_judge(dressage::ComputeResponse const& answer, DesktopJudgeAssignment const& assignment)
{
    auto const judge = std::ranges::find_if(answer.judges, [&](dressage::JudgeResponse const& judge) {
        return name_of(judge.position) == label_of(assignment.position) && judge.judge.to_string() == assignment.judge_person_id;
    });
    return judge == answer.judges.end() ? "" : format_figure(judge->raw_points) + "\n" + format_figure(judge->percentage);
}

// Four fixed cells, then one for each assigned judge: with three judges there are seven. The
// caller must pass a result that has a summary, as it is dereferenced unchecked.
static Result<Figures> dressage_figures(DesktopSavedResult const& result, json::Value const& calculation, std::vector<DesktopJudgeAssignment> const& judges)
{
    auto const answer = TRY_OR(json::read<dressage::ComputeResponse>(calculation), ErrorCode::storage_unavailable);
    auto const* input = std::get_if<DesktopResultInput::Dressage>(&result.input.protocol);
    // The error counts come from the official record of the input, not from the calculation, so a
    // result without that record cannot be written.
    if (!input || !input->official_record)
        return fail(ErrorCode::storage_unavailable);

    auto const& summary = *result.summary;
    auto errors = fmt::format("{} / {}", input->official_record->scheme_errors, input->official_record->technical_errors);
    if (answer.total_penalty)
        errors.append("\n").append(format_figure(answer.total_penalty));
    Figures figures;
    figures.cells = {
        format_figure(summary.final_percentage),
        format_figure(summary.median_percentage),
        summary.mean_score && summary.max_mean_score ? format_figure(summary.mean_score) + " / " + format_figure(summary.max_mean_score) : "",
        errors,
    };
    // Follows the assignments of the profile, not the order in the answer, so a judge has the same
    // column in each row.
    for (auto const& judge : judges)
        figures.cells.push_back(format_judge(answer, judge));
    if (answer.reason)
        figures.reason = std::visit(DressageReason {}, *answer.reason);
    return figures;
}

// Writes two cells per phase and two for the whole ride, so two phases give six. Like
// dressage_figures, it relies on the summary being there.
static Result<Figures> jumping_figures(DesktopSavedResult const& result, json::Value const& calculation, std::size_t phase_count)
{
    auto const answer = TRY_OR(json::read<jumping::Response>(calculation), ErrorCode::storage_unavailable);
    Figures figures;
    for (std::size_t i = 0; i < phase_count; ++i) {
        // A pair may have fewer phases than the profile, for instance after an elimination in the
        // first. The missing ones get empty cells, or the totals would slide to the left.
        auto const* phase = i < answer.phases.size() ? &answer.phases[i] : nullptr;
        figures.cells.push_back(phase ? format_figure(phase->elapsed) : "");
        figures.cells.push_back(phase ? fmt::format("{} / {}\n{}", format_figure(phase->obstacle_faults), format_figure(phase->time_faults), format_figure(phase->total_faults)) : "");
    }
    figures.cells.push_back(format_figure(result.summary->ranking_time));
    figures.cells.push_back(format_figure(result.summary->total_faults));
    // With several eliminations only the first in the answer is named.
    if (!answer.eliminations.empty())
        figures.reason = reason_of(answer.eliminations.front());
    return figures;
}

static Result<Figures> read_figures(ResultsOverview const& results, std::string_view performance_id, DesktopSavedResult const& result)
{
    auto const calculation = results.calculations.find(performance_id);
    // This is reached only for a result with a summary, and such a result must have its
    // calculation; without one the data are damaged.
    if (calculation == results.calculations.end())
        return fail(ErrorCode::storage_unavailable);
    auto const& profile = results.view.profile;
    if (profile.rules == JudgingRules::Dressage)
        return dressage_figures(result, calculation->second, profile.assignments);
    return jumping_figures(result, calculation->second, profile.phase_count);
}

static Result<DesktopReportRow> build_row(ReportProgramContext const& context, DesktopRosterEntry const& entry, DesktopResultPlace const* place)
{
    auto const* performance = TRY(look_up(context.performances_of_entries, entry.id));
    auto const* result = context.result_of(entry);
    DesktopReportRow row {
        .cells = {
            format_place(place),
            performance->start_number.value_or(""),
            entry.athlete_name,
            entry.horse_name,
            entry.team_name.value_or(""),
            std::string(describe_outcome(context, result)),
        },
        .entry_ids = { entry.id },
        .performance_id = performance->performance_id,
        .result_revision = result ? std::optional(result->revision) : std::nullopt,
    };
    // A draft or an awaited result leaves the row at six cells. context.results can be
    // dereferenced here, because result_of finds something only where results were indexed.
    if (result && result->summary) {
        auto const figures = TRY(read_figures(*context.results, performance->performance_id, *result));
        // back() is still the outcome cell at this point, so the reason must be added before the
        // figures are appended.
        if (!figures.reason.empty())
            row.cells.back().append("\n").append(figures.reason);
        row.cells.insert(row.cells.end(), figures.cells.begin(), figures.cells.end());
    }
    return row;
}

// Keeps the order of the places and demands that they and the pairs match one to one.
static Result<std::vector<DesktopReportRow>> build_ranked_rows(ReportProgramContext const& context, std::vector<DesktopRosterEntry const*> const& pairs, std::vector<DesktopResultPlace const*> const& places)
{
    std::map<std::string_view, DesktopRosterEntry const*> waiting;
    for (auto const* pair : pairs)
        waiting.emplace(pair->id, pair);
    // Equal counts alone do not prove a match, but as each place below must also take out a pair
    // of its own, no pair can be left over.
    if (places.size() != waiting.size())
        return fail(ErrorCode::storage_unavailable);
    return collect_all_or_first_failure(places, [&](DesktopResultPlace const* place) -> Result<DesktopReportRow> {
        // The handle is empty if the place names an entry outside the class or one already taken,
        // and result then stays null.
        auto const pair = waiting.extract(place->entry_id);
        auto const* result = pair ? context.result_of(*pair.mapped()) : nullptr;
        if (!result || !result->summary)
            return fail(ErrorCode::storage_unavailable);
        return build_row(context, *pair.mapped(), place);
    });
}

Result<std::vector<DesktopReportRow>> build_result_report_rows(ReportProgramContext const& context, DesktopRosterClass const& ranking)
{
    std::vector<DesktopRosterEntry const*> pairs;
    for (auto const& [_, entry] : context.entries) {
        if (entry->class_id == ranking.id)
            pairs.push_back(entry);
    }
    // Places decide the order as soon as there are any; from then on a pair without a confirmed
    // result is an error, not a row that waits.
    if (auto const places = context.places_of(ranking); !places.empty())
        return build_ranked_rows(context, pairs, places);

    // Pairs with unknown position come last with 65535. They tie there, so names and finally the
    // entry id settle their order and keep the document the same each time.
    sort_by(
        pairs, [&](DesktopRosterEntry const* pair) { return context.position_of(*pair); },
        &DesktopRosterEntry::athlete_name, &DesktopRosterEntry::horse_name, &DesktopRosterEntry::id);
    return collect_all_or_first_failure(pairs, [&](DesktopRosterEntry const* pair) { return build_row(context, *pair, nullptr); });
}
