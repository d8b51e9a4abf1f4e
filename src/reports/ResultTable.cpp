/*
 * Turns the pairs of one class into the columns and rows of a results table. The columns are built
 * once from the judging profile, each joining its heading to a function that writes its cell.
 * Every pair is then read into one Pair, which ties the roster entry to its start, its place, its
 * saved result and the calculation parsed from JSON, and each column writes a cell from it. Stored
 * data that does not fit together ends the whole table with storage_unavailable, so no partial
 * list of pairs is passed on as complete.
 */
#include "reports/ResultTable.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <variant>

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
    // There is no default case, so a status without its own case would get here, which is
    // undefined behaviour. A new status needs a case above.
    __builtin_unreachable();
}

namespace {

// Used with std::visit, which demands an overload for every alternative: a new kind of reason does
// not compile until it has its text here.
struct DressageReason {
    std::string_view operator()(dressage::SchemeErrors const&) const { return "Ошибки схемы"; }
    std::string_view operator()(dressage::Retired const&) const { return "Снятие"; }
    std::string_view operator()(dressage::VeterinaryRejection const&) const { return "Ветеринарное решение"; }
    std::string_view operator()(dressage::Other const&) const { return "Решение коллегии"; }
};

}

// As in outcome_of, a new reason needs its own case, because running past the switch is undefined
// behaviour.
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

// The note about the judges and the judge columns both take their wording from here, and so name a
// position alike.
std::string_view label_of(JudgingPanel position)
{
    return position == JudgingPanel::Jury ? "Гранд-Жюри" : name_of(position);
}

// A shared third place gives "3 (разд.)", an unshared one "3". A missing place and a place without
// a number both give an empty cell.
static std::string format_place(DesktopResultPlace const* place)
{
    if (!place || !place->place)
        return "";
    return fmt::format("{}{}", *place->place, place->shared ? " (разд.)" : "");
}

namespace {

// A confirmed result, with what the rules have computed.
struct DressageResult {
    // The summary and the record are borrowed from the saved result, which must outlive this
    // object. Only the computed part is owned, since it is parsed anew from JSON.
    DesktopResultSummary const& summary;
    DesktopDressageRecord const& record;
    dressage::ComputeResponse computed;
};
struct JumpingResult {
    DesktopResultSummary const& summary;
    jumping::Response computed;
};

// All that a row is written from.
struct Pair {
    DesktopRosterEntry const& entry;
    DesktopDrawRow const& performance;
    // Null when the class has no places yet.
    DesktopResultPlace const* place;
    // Null when nothing is saved for the pair. One that is saved but has no summary is still a
    // draft.
    DesktopSavedResult const* saved;
    // Stays monostate until the saved result has a summary. After that the alternative follows the
    // rules of the profile, and it decides which columns have something to write.
    std::variant<std::monostate, DressageResult, JumpingResult> confirmed;
};

// Heading and writer are kept together, so the cells of a row cannot differ from the headings in
// number or order.
struct Column {
    DesktopReportColumn head;
    std::function<std::string(Pair const&)> write_cell;
};

struct EliminationReason {
    std::string_view operator()(std::monostate) const { return ""; }
    std::string_view operator()(DressageResult const& result) const { return result.computed.reason ? std::visit(DressageReason {}, *result.computed.reason) : ""; }
    // Of several eliminations only the first in the calculation is printed.
    std::string_view operator()(JumpingResult const& result) const { return result.computed.eliminations.empty() ? "" : reason_of(result.computed.eliminations.front()); }
};

}

// Goes from the least known to the most: nothing saved, then a draft, then the confirmed status
// with its reason on a second line. An eliminated jumping pair that fell gives "Исключён" above
// "Падение"; a result without a reason keeps one line.
static std::string describe_outcome(Pair const& pair)
{
    if (!pair.saved)
        return "Ожидается";
    if (!pair.saved->summary)
        return "Черновик";
    std::string outcome { outcome_of(pair.saved->summary->status) };
    if (auto const reason = std::visit(EliminationReason {}, pair.confirmed); !reason.empty())
        outcome.append("\n").append(reason);
    return outcome;
}

// The score means little without its maximum, so the cell stays empty unless both are there.
static std::string format_mean_score(DressageResult const& result)
{
    auto const& summary = result.summary;
    return summary.mean_score && summary.max_mean_score ? format_figure(summary.mean_score) + " / " + format_figure(summary.max_mean_score) : "";
}

// One scheme error and no technical error give "1 / 0". The penalty goes on a second line, and
// only if one was computed.
static std::string format_errors(DressageResult const& result)
{
    auto errors = fmt::format("{} / {}", result.record.scheme_errors, result.record.technical_errors);
    if (result.computed.total_penalty)
        errors.append("\n").append(format_figure(result.computed.total_penalty));
    return errors;
}

// Both the position and the person must match, so points computed for somebody else at the same
// position are not shown under this judge. Without a match the cell is empty.
static std::string format_judge(DressageResult const& result, DesktopJudgeAssignment const& assignment)
{
    auto const& judges = result.computed.judges;
    auto const judge = std::ranges::find_if(judges, [&](dressage::JudgeResponse const& judge) {
        return name_of(judge.position) == label_of(assignment.position) && judge.judge.to_string() == assignment.judge_person_id;
    });
    return judge == judges.end() ? "" : format_figure(judge->raw_points) + "\n" + format_figure(judge->percentage);
}

static std::string format_faults(jumping::PhaseOutcome const& phase)
{
    return fmt::format("{} / {}\n{}", format_figure(phase.obstacle_faults), format_figure(phase.time_faults), format_figure(phase.total_faults));
}

// A column that has something to say once the result of a pair is confirmed.
template<typename Confirmed, typename Write>
static Column column_of(DesktopReportColumn head, Write write)
{
    // The writer is copied into the closure, because the column is used long after the call that
    // made it. A pair holding monostate, or a result of the other kind, gets an empty cell.
    auto write_cell = [write](Pair const& pair) -> std::string {
        auto const* result = std::get_if<Confirmed>(&pair.confirmed);
        return result ? write(*result) : "";
    };
    return { std::move(head), write_cell };
}

static void add_dressage_columns(std::vector<Column>& columns, std::vector<DesktopJudgeAssignment> const& judges)
{
    auto add = [&](DesktopReportColumn head, auto write) { columns.push_back(column_of<DressageResult>(std::move(head), write)); };
    add({ "Итог, %", {}, 9 }, [](auto& result) { return format_figure(result.summary.final_percentage); });
    add({ "Медиана, %", {}, 12 }, [](auto& result) { return format_figure(result.summary.median_percentage); });
    add({ "Ср. балл / макс.", {}, 10 }, format_mean_score);
    add({ "Ошибки / штраф", {}, 13 }, format_errors);
    // The closure keeps a reference to the assignment, so the columns must not outlive the profile
    // they are built from.
    for (auto const& judge : judges)
        add({ "Баллы / %", std::string(label_of(judge.position)), 11 }, [&judge](auto& result) { return format_judge(result, judge); });
}

static void add_jumping_columns(std::vector<Column>& columns, std::size_t phase_count)
{
    auto add = [&](DesktopReportColumn head, auto write) { columns.push_back(column_of<JumpingResult>(std::move(head), write)); };
    for (std::size_t i = 0; i < phase_count; ++i) {
        auto const group = fmt::format("Фаза {}", i + 1);
        // The number of columns comes from the profile, the phases from the calculation of the
        // pair. With two phases in the profile and one computed, the cells of phase 2 stay empty
        // instead of reading past the end.
        add({ "Время, с", group, 9 }, [i](auto& result) { return i < result.computed.phases.size() ? format_figure(result.computed.phases[i].elapsed) : ""; });
        add({ "Штрафы", group, 12 }, [i](auto& result) { return i < result.computed.phases.size() ? format_faults(result.computed.phases[i]) : ""; });
    }
    add({ "Время зачёта, с", {}, 10 }, [](auto& result) { return format_figure(result.summary.ranking_time); });
    add({ "Сумма штрафов", {}, 11 }, [](auto& result) { return format_figure(result.summary.total_faults); });
}

// The columns about the pair itself are there in any case; those with figures need results, since
// the profile decides which they are. The returned closures refer to the given results, which must
// outlive them.
static std::vector<Column> build_columns(std::optional<ResultsOverview> const& results)
{
    std::vector<Column> columns {
        { { "Место", {}, 10 }, [](Pair const& pair) { return format_place(pair.place); } },
        { { "№", {}, 5 }, [](Pair const& pair) { return pair.performance.start_number.value_or(""); } },
        { { "Спортсмен", {}, 22 }, [](Pair const& pair) { return pair.entry.athlete_name; } },
        { { "Лошадь", {}, 15 }, [](Pair const& pair) { return pair.entry.horse_name; } },
        { { "Команда", {}, 13 }, [](Pair const& pair) { return pair.entry.team_name.value_or(""); } },
        { { "Исход", {}, 14 }, [&](Pair const& pair) { return results ? describe_outcome(pair) : "Недоступен"; } },
    };
    if (!results)
        return columns;
    auto const& profile = results->view.profile;
    if (profile.rules == JudgingRules::Dressage)
        add_dressage_columns(columns, profile.assignments);
    else
        add_jumping_columns(columns, profile.phase_count);
    return columns;
}

// Expects a saved result that has a summary, which read_pair has checked. A protocol of another
// kind, or one without the official record, contradicts a confirmed dressage result and counts as
// broken storage.
static Result<DressageResult> read_dressage_result(DesktopSavedResult const& saved, json::Value const& calculation)
{
    auto const* input = std::get_if<DesktopResultInput::Dressage>(&saved.input.protocol);
    if (!input || !input->official_record)
        return fail(ErrorCode::storage_unavailable);
    return DressageResult { *saved.summary, *input->official_record, TRY_OR(json::read<dressage::ComputeResponse>(calculation), ErrorCode::storage_unavailable) };
}

static Result<Pair> read_pair(ReportProgramContext const& context, DesktopRosterEntry const& entry, DesktopResultPlace const* place)
{
    auto const* performance = TRY(look_up(context.performances_of_entries, entry.id));
    Pair pair { entry, *performance, place, context.result_of(entry), {} };
    // A pair that is awaited or still a draft is complete as it is: no calculation is looked for.
    if (!pair.saved || !pair.saved->summary)
        return pair;
    // Relies on results being present whenever a saved result was found. A confirmed result must
    // have a calculation under the id of its performance; a missing one is a failure, not an empty
    // cell.
    auto const calculation = context.results->calculations.find(performance->performance_id);
    if (calculation == context.results->calculations.end())
        return fail(ErrorCode::storage_unavailable);
    if (context.results->view.profile.rules == JudgingRules::Dressage)
        pair.confirmed.emplace<DressageResult>(TRY(read_dressage_result(*pair.saved, calculation->second)));
    else
        pair.confirmed.emplace<JumpingResult>(JumpingResult { *pair.saved->summary, TRY_OR(json::read<jumping::Response>(calculation->second), ErrorCode::storage_unavailable) });
    return pair;
}

// Demands that places and pairs match one to one. With pairs A and B, a single place fails on the
// count; places for A and A pass the count but fail on the second A, as the first has already
// taken it out. The rows keep the order of the places.
static Result<std::vector<Pair>> read_ranked_pairs(ReportProgramContext const& context, std::vector<DesktopRosterEntry const*> const& pairs, std::vector<DesktopResultPlace const*> const& places)
{
    std::map<std::string_view, DesktopRosterEntry const*> waiting;
    for (auto const* pair : pairs)
        waiting.emplace(pair->id, pair);
    if (places.size() != waiting.size())
        return fail(ErrorCode::storage_unavailable);
    return collect_all_or_first_failure(places, [&](DesktopResultPlace const* place) -> Result<Pair> {
        // Taking the pair out of the map is what catches a repeated place. An unknown entry id
        // gives the same empty handle.
        auto const pair = waiting.extract(place->entry_id);
        auto const* result = pair ? context.result_of(*pair.mapped()) : nullptr;
        // A place may only belong to a confirmed result, so a draft with a place is a
        // contradiction.
        if (!result || !result->summary)
            return fail(ErrorCode::storage_unavailable);
        return read_pair(context, *pair.mapped(), place);
    });
}

// Once the class has any place, all its pairs must have one; there is no mixed list.
static Result<std::vector<Pair>> read_pairs(ReportProgramContext const& context, DesktopRosterClass const& ranking)
{
    std::vector<DesktopRosterEntry const*> pairs;
    for (auto const& [_, entry] : context.entries) {
        if (entry->class_id == ranking.id)
            pairs.push_back(entry);
    }
    if (auto const places = context.places_of(ranking); !places.empty())
        return read_ranked_pairs(context, pairs, places);

    // The names and finally the id settle equal positions, so that the order does not change from
    // one report to the next.
    sort_by(
        pairs, [&](DesktopRosterEntry const* pair) { return context.position_of(*pair); },
        &DesktopRosterEntry::athlete_name, &DesktopRosterEntry::horse_name, &DesktopRosterEntry::id);
    return collect_all_or_first_failure(pairs, [&](DesktopRosterEntry const* pair) { return read_pair(context, *pair, nullptr); });
}

// The headings are added before the pairs are read, so after a failure the section already has
// columns and should be dropped, as build_result_section does by passing the failure on.
Result<> add_result_table(DesktopReportSection& section, ReportProgramContext const& context, DesktopRosterClass const& ranking)
{
    auto const columns = build_columns(context.results);
    for (auto const& column : columns)
        section.columns.push_back(column.head);
    for (auto const& pair : TRY(read_pairs(context, ranking))) {
        DesktopReportRow row { .entry_ids = { pair.entry.id }, .performance_id = pair.performance.performance_id };
        for (auto const& column : columns)
            row.cells.push_back(column.write_cell(pair));
        // Set for a draft too, since it tells which saved state the row was written from.
        if (pair.saved)
            row.result_revision = pair.saved->revision;
        section.rows.push_back(std::move(row));
    }
    return {};
}
