#include "reports/ReportPreparation.h"

#include <fmt/format.h>

#include "base/Collect.h"
#include "base/Hex.h"
#include "draw/DrawStore.h"
#include "draw/ProgramStarts.h"
#include "jumping/ProtocolReview.h"
#include "platform/Sealing.h"
#include "reports/ReportModel.h"
#include "results/SavedMarks.h"

static constexpr std::string_view version_tag = "trevalon.desktop-report.v1";

// Nothing is printed that other computers have entered differently.
static Result<> ensure_results_settled(Connection& connection, OpenRoster const& open, DesktopRosterProgram const& program, DesktopResultsView const& results)
{
    TRY(ensure_score_journal_settled(connection, open, program, saved_inputs(results)));
    if (program.discipline != Discipline::ShowJumping)
        return {};
    auto const& setup = results.jumping_setup;
    if (!TRY(list_jumping_review_items(connection, open, program.id, setup ? &*setup : nullptr)).empty())
        return fail(ErrorCode::jumping_sync_pending);
    return {};
}

static Result<ReportProgramInputs> gather_inputs(Connection& connection, OpenRoster const& open, DesktopReportKind kind, DesktopRosterProgram const& program)
{
    // No start order comes from a coordinator yet.
    if (kind == DesktopReportKind::CoordinatorStartList)
        return fail(ErrorCode::report_unavailable);

    auto const saved_draw = TRY(load_desktop_draw(connection, open, program.id));
    ReportProgramInputs inputs { .program = &program };
    inputs.draw = TRY(load_roster_program(open.roster, program.id, saved_draw));
    if (kind == DesktopReportKind::TechnicalResults || kind == DesktopReportKind::FinalProtocol) {
        inputs.results = TRY(compute_results_overview(connection, open, program, inputs.draw));
        if (inputs.results)
            TRY(ensure_results_settled(connection, open, program, inputs.results->view));
    }
    return inputs;
}

// Over the document and over what it was made from, also where the document does not show it.
static std::string compute_token(DesktopRoster const& roster, DesktopReportSelection const& selection, std::vector<ReportProgramInputs> const& programs, DesktopReportDocument const& document)
{
    std::vector<std::tuple<std::string, std::uint32_t, json::Value>> draws; // the last is the coordinator's cursor
    for (auto const& inputs : programs)
        draws.emplace_back(inputs.program->id, inputs.draw.revision, json::Value());
    auto const text = fmt::format(R"(["{}",{},{},{},{}])", version_tag, json::write(roster.export_id), json::write(selection), json::write(draws), json::write(document));
    return to_hex(sha256(bytes_of(text)));
}

Result<DesktopReportPreview> build_desktop_report_document(Connection& connection, OpenRoster const& open, DesktopReportSelection const& selection)
{
    auto const programs = TRY(select_report_programs(open.roster, selection));
    auto const inputs = TRY(collect_all_or_first_failure(programs, [&](DesktopRosterProgram const* program) {
        return gather_inputs(connection, open, selection.kind, *program);
    }));
    auto document = TRY(build_report_model(open.roster, selection, inputs));
    auto token = compute_token(open.roster, selection, inputs, document);
    return DesktopReportPreview { std::move(token), std::move(document) };
}

Result<> check_desktop_report_token(Connection& connection, OpenRoster const& open, DesktopReportSelection const& selection, std::string_view token)
{
    if (token.size() != 2 * std::tuple_size_v<Bytes32> || TRY(build_desktop_report_document(connection, open, selection)).token != token)
        return fail(ErrorCode::report_stale);
    return {};
}
