/*
 * Reads the draw of a program, previews a proposal for it, saves a proposal as a revision and
 * exports a revision to a file. Preview and save start from the same two reads, the saved draw and
 * the order in force, whose draw settings they pass on. Each step wrapped in TRY ends the command
 * with its error, so nothing after it runs.
 */
#include <fmt/format.h>

#include "commands/CommandTable.h"
#include "coordination/OrderInForce.h"
#include "draw/DrawExport.h"
#include "draw/DrawPreview.h"
#include "draw/ProgramStarts.h"
#include "workspace/SavedFiles.h"

namespace commands {

namespace {

Result<DesktopProgramDraw> get_desktop_draw(SessionCall& call, std::string const& program_id)
{
    return load_program_draw(call.competition, program_id);
}

Result<DesktopDrawPreview> preview_desktop_draw(SessionCall& call, std::string const& program_id, DesktopDrawProposal const& proposal)
{
    auto saved = TRY(load_desktop_draw(call.competition, program_id));
    auto const order = TRY(read_order_in_force(call.competition, program_id));
    return build_draw_preview(call.competition.roster, program_id, saved, proposal, order.draw.settings);
}

Result<DesktopProgramDraw> save_desktop_draw(SessionCall& call, std::string const& program_id, DesktopDrawProposal const& proposal, std::string const& token, std::optional<std::string> const& reason, bool replace_confirmed)
{
    auto saved = TRY(load_desktop_draw(call.competition, program_id));
    auto const order = TRY(read_order_in_force(call.competition, program_id));
    auto next = TRY(preview_draw_for_save(call.competition.roster, program_id, saved, { proposal, token, reason, replace_confirmed }, order.draw.settings));
    // Reached only when the check of the proposal, token, reason and confirmation against the
    // saved draw has succeeded.
    TRY(save_desktop_draw_revision(call.competition, program_id, next));
    // Read anew after saving, so the page gets the same form of answer as from get_desktop_draw.
    return load_program_draw(call.competition, program_id);
}

Result<SavedFileLocation> export_desktop_draw(SessionCall& call, std::string const& program_id, std::uint32_t revision)
{
    auto document = TRY(export_desktop_draw_package(call.competition, program_id, revision));
    // The document is complete and nothing below reads the competition, so the session is released
    // before the file is written.
    call.session.release();
    // For revision 7 the name begins with "trevalon-draw-7-".
    auto file = TRY(report_files.create_file(call.folder(), fmt::format("trevalon-draw-{}-", revision), ".json"));
    TRY(file.append(bytes_of(document)));
    // A failed append has returned before this, so a partly written file is not published.
    return file.publish();
}

// The names in braces stand in the order of the function's parameters after the call.
constexpr Command draw_commands[] {
    command<get_desktop_draw>("get_desktop_draw", { "programId" }, ManagedAccess::View),
    command<preview_desktop_draw>("preview_desktop_draw", { "programId", "proposal" }, ManagedAccess::Work),
    command<save_desktop_draw>("save_desktop_draw", { "programId", "proposal", "token", "reason", "replaceConfirmed" }, ManagedAccess::Work),
    command<export_desktop_draw>("export_desktop_draw", { "programId", "revision" }, ManagedAccess::Work),
};

}

}

std::span<Command const> draw_commands()
{
    return commands::draw_commands;
}
