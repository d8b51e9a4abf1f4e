/*
 * Gathers what each selected program needs, has the document built from it and names the result
 * with a hash. The order in force is read first, since results are computed from its draw and
 * confirmed starts depend on its confirmation. Checking a token repeats the whole preparation and
 * compares the hashes, so nothing has to be remembered between preview and saving.
 */
#include "reports/ReportPreparation.h"

#include <fmt/format.h>

#include "base/Collect.h"
#include "base/Hex.h"
#include "coordination/OrderInForce.h"
#include "draw/DrawStore.h"
#include "draw/ProgramStarts.h"
#include "platform/Sealing.h"
#include "reports/ReportModel.h"
#include "results/SettledResults.h"

// Part of the hashed text, so changing it makes all tokens given out before stale.
static constexpr std::string_view version_tag = "trevalon.desktop-report.v1";

using Content = ReportForm::Content;

// The journal and the protocol log are opened once for all programs; programs without computed
// results are passed over.
static Result<> ensure_results_settled(OpenCompetition& competition, std::vector<ReportProgramInputs> const& programs)
{
    auto const marks = TRY(ScoreJournal::open(competition));
    auto const protocols = TRY(read_jumping_log_state(competition));
    for (auto const& [program, draw, confirmed_as, is_overruled, results] : programs) {
        if (results)
            TRY(ensure_results_settled(marks, protocols, *program, results->view));
    }
    return {};
}

static Result<ReportProgramInputs> gather_inputs(OpenCompetition& competition, Content content, DesktopRosterProgram const& program)
{
    ReportProgramInputs inputs { .program = &program };
    auto order = read_order_in_force(competition, program.id);
    // The inputs then keep an empty draw without rows, and build_master_list falls back to the
    // performance id that the entry itself carries.
    if (!order && content == Content::Entries && order.error() == ErrorCode::draw_input_invalid)
        return inputs; // it needs no starts
    if (!order)
        return fail(order.error());
    switch (content) {
    case Content::Entries:
        break;
    // Prints the saved draw even where another order is in force, and only notes that it was
    // overruled. Returning here keeps the moves below from replacing that draw with the order in
    // force.
    case Content::SavedStarts:
        inputs.draw = TRY(load_roster_program(competition, program.id));
        inputs.is_overruled = order->overrules_saved;
        return inputs;
    case Content::ConfirmedStarts:
        if (!order->confirmed_as)
            return fail(ErrorCode::report_unavailable);
        break;
    case Content::Results:
        // Must run before order->draw is moved into the inputs below.
        inputs.results = TRY(compute_results_overview(competition, program, order->draw));
        break;
    }
    inputs.draw = std::move(order->draw);
    inputs.confirmed_as = std::move(order->confirmed_as);
    return inputs;
}

// Over the document and over what it was made from, also where the document does not show it.
static std::string compute_token(DesktopRoster const& roster, DesktopReportSelection const& selection, std::vector<ReportProgramInputs> const& programs, DesktopReportDocument const& document)
{
    std::vector<std::tuple<std::string, std::uint32_t, std::optional<LanDrawCursor>>> draws;
    for (auto const& inputs : programs)
        draws.emplace_back(inputs.program->id, inputs.draw.revision, inputs.confirmed_as);
    // The text is a JSON array whose parts are written as JSON, so their borders stay unambiguous.
    // Its SHA-256 in hex has 64 characters.
    auto const text = fmt::format(R"(["{}",{},{},{},{}])", version_tag, json::write(roster.export_id), json::write(selection), json::write(draws), json::write(document));
    return to_hex(sha256(bytes_of(text)));
}

// The inputs point to programs inside competition.roster, which must therefore stay unchanged
// until the document is built and hashed.
Result<DesktopReportPreview> build_desktop_report_document(OpenCompetition& competition, DesktopReportSelection const& selection)
{
    auto const content = form_of(selection.kind).holds;
    auto const programs = TRY(select_report_programs(competition.roster, selection));
    auto const inputs = TRY(collect_all_or_first_failure(programs, [&](DesktopRosterProgram const* program) {
        return gather_inputs(competition, content, *program);
    }));
    if (content == Content::Results)
        TRY(ensure_results_settled(competition, inputs));
    auto document = TRY(build_report_model(competition.roster, selection, inputs));
    // The token has to be computed before the document is moved into the preview.
    auto token = compute_token(competition.roster, selection, inputs, document);
    return DesktopReportPreview { std::move(token), std::move(document) };
}

Result<> check_desktop_report_token(OpenCompetition& competition, DesktopReportSelection const& selection, std::string_view token)
{
    // A token that is not 64 characters long is refused before the costly rebuild. If the rebuild
    // itself fails, its own error is returned, not report_stale.
    if (token.size() != 2 * std::tuple_size_v<Bytes32> || TRY(build_desktop_report_document(competition, selection)).token != token)
        return fail(ErrorCode::report_stale);
    return {};
}
