/*
 * Prepares a report for preview and saves it as a workbook or a PDF. Both ways of saving take the
 * selection and the token, check them before any work, fill a new file, and check again through
 * write_report_if_current when the file is complete. The workbook arrives from the page as Base64,
 * whereas the PDF is printed here with the session released meanwhile.
 */
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "reports/ReportFiles.h"
#include "reports/ReportPreparation.h"

namespace commands {

namespace {

Result<DesktopReportPreview> prepare_desktop_report(SessionCall& call, DesktopReportSelection const& selection)
{
    // Held until the document is built, so that its reads see one state of the database.
    auto const transaction = TRY(Transaction::begin_reading(call.database));
    return build_desktop_report_document(call.competition, selection);
}

// Before any work on a file. Whether it may appear is decided when it is whole.
Result<> check_preview(SessionCall& call, DesktopReportSelection const& selection, std::string const& token)
{
    auto const transaction = TRY(Transaction::begin_reading(call.database));
    return check_desktop_report_token(call.competition, selection, token);
}

Result<SavedFileLocation> save_desktop_report_xlsx(SessionCall& call, DesktopReportSelection const& selection, std::string const& token, std::string const& workbook_in_base64)
{
    TRY(check_preview(call, selection, token));
    auto const workbook = TRY(decode_workbook(workbook_in_base64));
    auto file = TRY(create_report_file(call.folder(), selection.kind, ".xlsx"));
    TRY(file.append(workbook));
    return write_report_if_current(call.competition, selection, token, std::move(file));
}

// While the window prints, others may work with the roster, and their changes make the print stale.
Result<SavedFileLocation> save_desktop_report_pdf(SessionCall& call, DesktopReportSelection const& selection, std::string const& token, ShownReport const& report)
{
    TRY(check_preview(call, selection, token));
    auto file = TRY(create_report_file(call.folder(), selection.kind, ".pdf"));
    // From here until the session is held again, call.competition must not be relied on.
    call.session.release();
    auto const document = TRY(report.print());
    // The printed bytes are checked before they reach the file.
    TRY(check_printed_document(document));
    TRY(file.append(document));
    auto const session = TRY(call.state.session.hold());
    // Built anew from the session now held, so that the last check compares the token with the
    // roster as it is after printing.
    auto competition = session.competition_in(call.database);
    return write_report_if_current(competition, selection, token, std::move(file));
}

Result<> open_desktop_report_folder(ScopedCall& call)
{
    return show_saved_files(call, report_files);
}

constexpr Command report_commands[] {
    command<prepare_desktop_report>("prepare_desktop_report", { "selection" }, ManagedAccess::Work),
    command<save_desktop_report_xlsx>("save_desktop_report_xlsx", { "selection", "token", "bytesBase64" }, ManagedAccess::Work),
    command<save_desktop_report_pdf>("save_desktop_report_pdf", { "selection", "token" }, ManagedAccess::Work),
    command<open_desktop_report_folder>("open_desktop_report_folder", ManagedAccess::Work),
};

}

}

std::span<Command const> report_commands()
{
    return commands::report_commands;
}
