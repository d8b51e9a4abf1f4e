/*
 * Turns what was entered for a performance into the input of the dressage or jumping rules, and
 * their answer into a result. The profile of the program decides which rules apply. Input that is
 * not confirmed on paper is checked and yields no result; confirmed input must be complete, and
 * yields a summary together with the whole answer as JSON. Errors of the rules pass through one
 * translation into the codes of the workspace. The same computation also serves as the test of
 * whether a saved protocol is whole.
 */
#include "results/ResultComputation.h"

#include <algorithm>
#include <map>

#include "base/Text.h"
#include "core/jumping/Preparation.h"
#include "results/Calculation.h"

// A violation listed here keeps the message of the rules; another one becomes a plain
// results_input_invalid. The split matters to callers: "incomplete_score_sheet" becomes
// results_incomplete, "invalid_mark_step" results_input_invalid.
static WorkspaceError describe_result_validation_error(RuleError const& violation)
{
    using enum ErrorCode;
    static std::map<std::string_view, ErrorCode> const told_to_the_operator {
        { "mark_out_of_range", results_input_invalid },
        { "invalid_mark_step", results_input_invalid },
        { "jumping_phase_count", results_input_invalid },
        { "jumping_time_allowed", results_input_invalid },
        { "jumping_negative_time", results_input_invalid },
        { "jumping_time_precision", results_input_invalid },
        { "invalid_official_record", results_input_invalid },
        { "jumping_reason_required", results_input_invalid },
        { "jumping_incomplete", results_incomplete },
        { "incomplete_judge_panel", results_incomplete },
        { "incomplete_score_sheet", results_incomplete },
        { "incomplete_official_record", results_incomplete },
    };
    auto const code = told_to_the_operator.find(violation.code);
    return code == told_to_the_operator.end() ? results_input_invalid : WorkspaceError(code->second, violation.message);
}

template<typename T>
static Result<T> accept(RuleResult<T> answer)
{
    if (!answer)
        return fail(describe_result_validation_error(answer.error()));
    // A check that returns nothing has no value to move out, so that branch must not even be
    // compiled for it.
    if constexpr (!std::is_void_v<T>)
        return std::move(*answer);
    else
        return {};
}

static Result<Decimal> parse_result_decimal_text(std::string const& text)
{
    auto const number = Decimal::parse(text);
    if (!number)
        return fail(ErrorCode::results_input_invalid);
    return *number;
}

// No text stays no value, but a text that is there must be a number.
static Result<std::optional<Decimal>> parse_result_decimal_text(std::optional<std::string> const& text)
{
    if (!text)
        return std::nullopt;
    return TRY(parse_result_decimal_text(*text));
}

// Each judge has one sheet at most, with every row, marked or not.
static Result<std::vector<dressage::ScoreSheet>> score_sheets(ProgramResultsProfile const& profile, ProgramResultsProfile::Dressage const& rules, std::vector<DesktopResultSheet> const& entered)
{
    std::vector<dressage::ScoreSheet> sheets;
    for (auto const& [assignment_id, marks] : entered) {
        auto const& assignments = profile.judging.assignments;
        auto const assignment = std::ranges::find(assignments, assignment_id, &DesktopJudgeAssignment::id);
        // A sheet of 20 elements needs 20 marks entered, those without a value included. The ids
        // of the elements are passed on as they came.
        if (assignment == assignments.end() || marks.size() != rules.sheet.elements.size())
            return fail(ErrorCode::results_input_invalid);
        // The panel is in the order of the assignments, so the index of one serves for the other.
        auto const& [judge, position] = rules.panel[assignment - assignments.begin()];
        // Compares the judge and not the assignment, which catches an assignment sent twice as
        // well as two assignments of one judge.
        if (std::ranges::find(sheets, judge, &dressage::ScoreSheet::judge) != sheets.end())
            return fail(ErrorCode::results_input_invalid);
        auto& sheet = sheets.emplace_back(judge, position);
        for (auto const& [element_id, text] : marks) {
            auto const mark = TRY(parse_result_decimal_text(text));
            sheet.marks.push_back({ element_id, mark });
        }
    }
    return sheets;
}

// Elimination for scheme errors has no case here, because the count of these errors goes to the
// rules separately.
static std::optional<dressage::Elimination> reason_of(DesktopDressageRecord const& record)
{
    if (!record.reason)
        return {};
    switch (*record.reason) {
    case DesktopDressageReason::Retired:
        return dressage::Retired {};
    case DesktopDressageReason::VeterinaryRejection:
        return dressage::VeterinaryRejection {};
    case DesktopDressageReason::Other:
        return dressage::Other {};
    }
    // Reaching this is undefined behaviour, so a new enumerator needs its own case above.
    __builtin_unreachable();
}

static ResultStatus status_of(dressage::Status status)
{
    switch (status) {
    case dressage::Status::Finished:
        return ResultStatus::Finished;
    case dressage::Status::Eliminated:
        return ResultStatus::Eliminated;
    case dressage::Status::Withdrawn:
        return ResultStatus::Withdrawn;
    }
    __builtin_unreachable();
}

static ResultStatus status_of(jumping::Status status)
{
    switch (status) {
    case jumping::Status::Finished:
        return ResultStatus::Finished;
    case jumping::Status::Eliminated:
        return ResultStatus::Eliminated;
    case jumping::Status::Retired:
        // A jumping rider who retires is shown as withdrawn in the summary; the calculation stored
        // beside it keeps the status of the rules.
        return ResultStatus::Withdrawn;
    }
    __builtin_unreachable();
}

static Result<std::optional<ComputedResult>> compute(ProgramResultsProfile const& profile, ProgramResultsProfile::Dressage const& rules, DesktopResultInput::Dressage const& input, bool paper_confirmed)
{
    // Done before the question of confirmation, so a mark that is no number is refused in a draft
    // too.
    auto sheets = TRY(score_sheets(profile, rules, input.sheets));
    std::optional<dressage::OfficialRecord> record;
    if (input.official_record) {
        // The skipped member is the reason, which reason_of translates. The names bind by position
        // and must follow the order of the record's members.
        auto const& [disposition, _, scheme_errors, technical_errors] = *input.official_record;
        record = { paper_confirmed, disposition, reason_of(*input.official_record), scheme_errors, technical_errors };
    }

    if (!paper_confirmed) {
        // Every mark that is saved goes to the other computers, and they accept none that breaks the rules.
        for (auto const& sheet : sheets)
            TRY(accept(dressage::check_score_sheet_marks(rules.sheet.elements, sheet.marks)));
        if (record)
            TRY(accept(dressage::check_official_record_request(*record)));
        // Success without a result: the draft may be saved, but has no totals.
        return std::nullopt;
    }

    // All marks may be there and the result still be incomplete, as the totals need the official
    // record too.
    if (!record)
        return fail(ErrorCode::results_incomplete);
    auto const response = TRY(accept(dressage::compute_totals({ rules.sheet, rules.panel, std::move(sheets), *record })));
    return ComputedResult {
        {
            .status = status_of(response.status),
            .final_percentage = response.final_percentage,
            .median_percentage = response.median_percentage,
            .mean_score = response.mean_score_before_penalties,
            .max_mean_score = response.max_mean_score,
        },
        json::to_value(response),
    };
}

static Result<std::optional<jumping::Decision>> decision_of(DesktopResultInput::ShowJumping const& input)
{
    if (!input.decision)
        return std::nullopt;
    auto const& [disposition, reason] = *input.decision;
    // A reason must be there exactly when the decision is an elimination: one without a reason
    // fails, and so does any other decision with one. A reason of blanks passes here and reaches
    // the rules as an empty text.
    if (reason.has_value() != (disposition == jumping::Decision::Kind::Eliminated))
        return fail(ErrorCode::results_input_invalid);
    return jumping::Decision { disposition, std::string(trim(reason.value_or(""))) };
}

static Result<std::optional<ComputedResult>> compute(jumping::Profile const& rules, DesktopResultInput::ShowJumping const& input, DesktopJumpingSetup const* setup, bool paper_confirmed)
{
    // The norms of time are needed even for a draft, since its check runs against them.
    if (!setup)
        return fail(ErrorCode::results_setup_required);
    jumping::Protocol protocol { .route = rules.route, .timing = setup->timing };
    for (auto const& norm : setup->time_allowed)
        protocol.time_allowed.push_back(TRY(parse_result_decimal_text(norm)));
    for (auto const& [elapsed, knockdowns, water_faults, disobediences, fallen] : input.phases)
        protocol.phases.push_back({ TRY(parse_result_decimal_text(elapsed)), knockdowns, water_faults, disobediences, fallen });
    protocol.decision = TRY(decision_of(input));

    auto const check = TRY(accept(jumping::prepare_jumping_protocol(protocol)));
    // The preparation above has already refused a draft that breaks the rules. One that is merely
    // not ready passes here, while a confirmed one fails in the next step.
    if (!paper_confirmed)
        return std::nullopt;
    if (!check.ready())
        return fail(ErrorCode::results_incomplete);
    auto const response = TRY(accept(jumping::score_jumping_protocol(*check.prepared)));
    return ComputedResult {
        {
            .status = status_of(response.status),
            .total_faults = response.total_faults,
            .ranking_time = response.ranking_time,
        },
        json::to_value(response),
    };
}

// Input for the other discipline than the profile's is results_input_invalid. The setup matters to
// jumping alone and may be null for dressage.
Result<std::optional<ComputedResult>> compute_result_from_input(ProgramResultsProfile const& profile, DesktopResultInput const& input, DesktopJumpingSetup const* setup, bool paper_confirmed)
{
    auto const* dressage = std::get_if<DesktopResultInput::Dressage>(&input.protocol);
    if (auto const* rules = std::get_if<ProgramResultsProfile::Dressage>(&profile.rules))
        return dressage ? compute(profile, *rules, *dressage, paper_confirmed) : fail(ErrorCode::results_input_invalid);
    auto const* jumping = std::get_if<DesktopResultInput::ShowJumping>(&input.protocol);
    return jumping ? compute(std::get<jumping::Profile>(profile.rules), *jumping, setup, paper_confirmed) : fail(ErrorCode::results_input_invalid);
}

// The answer points into `saved`, which must outlive it, and is null for a protocol that is not
// whole.
DesktopResultInput const* find_whole_protocol(ProgramResultsProfile const& profile, DesktopJumpingSetup const* setup, DesktopSavedResult const& saved)
{
    // A confirmed protocol is taken without computing it again. Another is computed as if it were
    // confirmed, and any error, be it a missing phase or missing norms, means that it is not
    // whole.
    return saved.paper_confirmed || compute_result_from_input(profile, saved.input, setup, true) ? &saved.input : nullptr;
}

Result<DesktopJumpingSetup> build_jumping_results_setup(ProgramResultsProfile const& profile, std::uint32_t revision, jumping::Timing timing, std::vector<std::string> const& time_allowed)
{
    auto const* rules = std::get_if<jumping::Profile>(&profile.rules);
    if (!rules)
        return fail(ErrorCode::results_unavailable);
    jumping::SetupRequest request { .profile_id = std::string(rules->id), .profile_version = rules->version, .timing = timing };
    for (auto const& norm : time_allowed)
        request.time_allowed.push_back(TRY(parse_result_decimal_text(norm)));
    // Checks the norms against the profile and derives the limits and the step of the time from
    // them.
    auto const resolved = TRY(accept(jumping::resolve_jumping_setup(request)));

    DesktopJumpingSetup setup { .revision = revision, .timing = timing, .elapsed_step = resolved.elapsed_step.to_string() };
    // Runs over the norms as entered, and relies on the resolved setup having a value for each of
    // them: two norms give two allowed times and two limits. The texts come from the resolved
    // numbers and not from the input, so they may be written differently than they were entered.
    for (std::size_t phase = 0; phase < time_allowed.size(); ++phase) {
        setup.time_allowed.push_back(resolved.time_allowed[phase]->to_string());
        setup.time_limits.push_back(resolved.time_limits[phase]->to_string());
    }
    return setup;
}
