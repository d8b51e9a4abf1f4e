/*
 * Answers and changes the results of one program. The commands open a transaction, gather the
 * program's rules, draw and scope into one context, and work on the stored revisions through that
 * scope. A save runs in a fixed order: revision and set-up checks, the rules' computation, the
 * journal, the stored revision, the new view and last the commit, so an error on the way ends it
 * uncommitted. compute_results_overview opens no transaction and relies on that of its caller.
 */
#include "results/Results.h"

#include <algorithm>

#include "base/Text.h"
#include "coordination/OrderInForce.h"
#include "results/ResultComputation.h"
#include "scores/ResultMarks.h"

namespace {

// A program with all that its results depend on, as the workspace has it within one transaction.
struct ProgramResultsContext {
    // Refers into the open roster, so a context must not outlive the competition it was loaded
    // from.
    ProgramResultsProfile profile;
    DesktopProgramDraw draw;
    ProgramScope scope;

    // The draw's rows decide which performances may have results, whether or not they have a
    // position in the current order.
    bool has_performance(std::string_view id) const { return std::ranges::find(draw.rows, id, &DesktopDrawRow::performance_id) != draw.rows.end(); }
};

}

static Result<ProgramResultsContext> load_program_results_context(OpenCompetition& competition, std::string_view program_id)
{
    // Comes first, so a program without supported judging fails as results_unavailable before its
    // draw is read.
    auto profile = TRY(resolve_program_results_profile(competition.roster, program_id));
    auto order = TRY(read_order_in_force(competition, program_id));
    // build_results_view copies the office's part out of the draw, so it has to be filled in here.
    order.draw.office = TRY(describe_office_draw(competition, order));
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::results_input_invalid));
    return ProgramResultsContext { std::move(profile), std::move(order.draw), scope };
}

// Reads the store afresh, so within a transaction it also shows what was written just before;
// configure_jumping_results_setup relies on that.
static Result<DesktopResultsView> read_results_view(ProgramResultsContext const& context)
{
    return build_results_view(context.scope.competition.roster, context.profile, context.draw, TRY(read_latest_result_revisions(context.scope)));
}

Result<DesktopResultsView> load_desktop_results(OpenCompetition& competition, std::string_view program_id)
{
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    return read_results_view(TRY(load_program_results_context(competition, program_id)));
}

Result<std::vector<DesktopSavedResult>> load_result_history(OpenCompetition& competition, std::string_view program_id, std::string_view performance_id)
{
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    auto const context = TRY(load_program_results_context(competition, program_id));
    // A performance outside the draw is an error, while one in the draw without results gives an
    // empty history.
    if (!context.has_performance(performance_id))
        return fail(ErrorCode::results_input_invalid);
    std::vector<DesktopSavedResult> history;
    for (auto& document : TRY(read_result_revision_history(context.scope, performance_id)))
        history.push_back(std::move(document.saved));
    return history;
}

Result<DesktopResultsView> configure_jumping_results_setup(OpenCompetition& competition, std::string_view program_id, std::uint32_t expected_revision, jumping::Timing timing, std::vector<std::string> const& time_allowed)
{
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const context = TRY(load_program_results_context(competition, program_id));
    // The next revision is one more than the seen one, and UINT32_MAX + 1 would wrap to 0.
    if (expected_revision == UINT32_MAX)
        return fail(ErrorCode::results_stale);
    // Seen revision 0 makes revision 1. If 1 is stored already, save_result_setup takes the same
    // content as a repeat and refuses any other.
    auto const setup = TRY(build_jumping_results_setup(context.profile, expected_revision + 1, timing, time_allowed));
    TRY(save_result_setup(context.scope, setup));
    // Read before the commit, so a view that cannot be built also keeps the set-up from being
    // committed.
    auto view = TRY(read_results_view(context));
    TRY(transaction.commit());
    return view;
}

// What is stored when the rules accept the save. It follows the latest result, or is the latest one sent once more.
static Result<ResultDocument> build_result_document(ProgramResultsProfile const& profile, DesktopJumpingSetup const* setup, DesktopSavedResult const* latest, DesktopResultSaveCommand const& command)
{
    auto const latest_revision = latest ? latest->revision : 0;
    // With revision 3 as the latest, expecting 3 makes a new revision 4, expecting 2 is revision 3
    // sent again, and 1 or 4 is stale.
    bool const is_new = command.expected_revision == latest_revision;
    // UINT32_MAX is tested first: plus 1 it would wrap to 0 and pass as a repeat where nothing is
    // saved yet.
    if (command.expected_revision == UINT32_MAX || (!is_new && command.expected_revision + 1 != latest_revision))
        return fail(ErrorCode::results_stale);

    auto operator_name = TRY(normalize_typed_text(command.operator_name, 120, "", ErrorCode::results_input_invalid));
    auto reason = TRY(normalize_typed_text(command.reason, 500, line_characters, ErrorCode::results_input_invalid));
    DesktopSavedResult saved {
        .revision = command.expected_revision + 1,
        .input = command.input,
        .paper_confirmed = command.paper_confirmed,
        .operator_name = std::move(operator_name),
        .reason = std::move(reason),
    };
    if (saved.paper_confirmed && !saved.operator_name)
        return fail(ErrorCode::results_incomplete);
    // A reason is due when a new revision follows a confirmed one, even if the new one is a draft.
    // A repeat is exempt, because the caller compares it as a whole with what is stored.
    if (is_new && latest && latest->paper_confirmed && !saved.reason)
        return fail(ErrorCode::results_correction_required);

    // A draft gives nothing here, so its summary and calculation stay absent together.
    // read_document later refuses a row where either of them disagrees with paper_confirmed.
    auto computed = TRY(compute_result_from_input(profile, saved.input, setup, saved.paper_confirmed));
    if (computed)
        saved.summary = computed->summary;
    auto const& judging = profile.judging;
    // The identifiers of the rules and the judging are stored with the entry, because
    // read_document accepts it only while they match the roster. The set-up's revision is compared
    // in the same way when the latest results are read.
    return ResultDocument {
        .profile_id = judging.profile_id,
        .profile_version = judging.profile_version,
        .judging_revision_id = judging.id,
        .judging_revision = judging.revision,
        .decision_assignment_id = profile.decision_assignment_id,
        .core_version = std::string(core_version),
        .setup_revision = setup ? std::optional(setup->revision) : std::nullopt,
        .saved = std::move(saved),
        .calculation = computed ? std::optional(std::move(computed->calculation)) : std::nullopt,
    };
}

Result<DesktopResultsView> save_desktop_result_entry(OpenCompetition& competition, std::string_view program_id, std::string_view performance_id, DesktopResultSaveCommand const& command, std::optional<ConfirmedVariant> confirmation)
{
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const context = TRY(load_program_results_context(competition, program_id));
    if (!context.has_performance(performance_id))
        return fail(ErrorCode::results_input_invalid);
    auto results = TRY(read_latest_result_revisions(context.scope));
    auto const* setup = results.setup ? &*results.setup : nullptr;
    // No set-up counts as a value too: where the program has none, the command must expect none.
    if (command.expected_setup_revision != (setup ? std::optional(setup->revision) : std::nullopt))
        return fail(ErrorCode::results_stale);

    auto const latest = results.latest.find(performance_id);
    // Points into results.latest, so it describes the earlier result only until that map is
    // changed or given away below.
    auto const* previous = latest == results.latest.end() ? nullptr : &latest->second.saved;
    auto document = TRY(build_result_document(context.profile, setup, previous, command));
    // Equal revisions mean that the command was sent again. The rebuilt document must then equal
    // the stored one in full, operator and reason included. Nothing is written, so there is
    // nothing to commit.
    if (previous && previous->revision == document.saved.revision) {
        if (latest->second != document)
            return fail(ErrorCode::results_stale);
        return build_results_view(competition.roster, context.profile, context.draw, std::move(results)); // its answer was lost
    }

    auto const& input = document.saved.input;
    // Show jumping without a set-up has already failed in build_result_document, so the other
    // branch is left with marks.
    if (setup) {
        // An earlier draft that could not be confirmed is passed on as no earlier protocol at all.
        auto const* saved = previous ? find_whole_protocol(context.profile, setup, *previous) : nullptr;
        TRY(record_jumping_protocol(competition, context.profile.program, { performance_id, input, setup, saved, command.paper_confirmed, confirmation }));
    } else {
        TRY(record_result_marks(competition, context.profile.program, { performance_id, input, previous ? &previous->input : nullptr, command.paper_confirmed }));
    }
    TRY(append_result_revision(context.scope, performance_id, document));

    // The view is built from the map with the new document put in, without a second read. The
    // journal calls must stand above this, since input and previous refer to what is moved or
    // overwritten here.
    results.latest.insert_or_assign(std::string(performance_id), std::move(document));
    auto view = TRY(build_results_view(competition.roster, context.profile, context.draw, std::move(results)));
    TRY(transaction.commit());
    return view;
}

Result<std::optional<ResultsOverview>> compute_results_overview(OpenCompetition& competition, DesktopRosterProgram const& program, DesktopProgramDraw const& draw)
{
    // Failing to find rules is no error here: the caller gets an empty answer.
    auto const profile = resolve_program_results_profile(competition.roster, program.id);
    if (!profile)
        return std::nullopt;
    auto results = TRY(read_latest_result_revisions(TRY(competition.find_program(program.id, ErrorCode::results_input_invalid))));
    ResultsOverview overview;
    // The calculations are moved out first, because the view takes over the results and keeps just
    // the saved part of each document. Drafts have none to move.
    for (auto& [performance_id, document] : results.latest) {
        if (document.calculation)
            overview.calculations.emplace(performance_id, std::move(*document.calculation));
    }
    overview.view = TRY(build_results_view(competition.roster, *profile, draw, std::move(results)));
    return overview;
}
