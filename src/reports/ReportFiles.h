#pragma once

#include "reports/Report.h"
#include "roster/OpenCompetition.h"
#include "workspace/SavedFiles.h"

// Documents as files in the workspace's folder of reports. The page builds workbooks itself, and the window prints what the
// page shows; both are checked before they come to stand there. What does not pass is report_writing_failed.

// A new file for a document of this kind. The extension begins with a point.
Result<NewSavedFile> create_report_file(std::filesystem::path const& workspace_folder, DesktopReportKind, std::string_view extension);

// At most 16 MiB in standard base64 that are a whole ZIP archive.
Result<Bytes> decode_workbook(std::string_view base64);

// At most 64 MiB from the first mark of a PDF to the last.
Result<> check_printed_document(ByteView);

// Publishes the file if the token still names the document. The database's write lock is held meanwhile, so nobody changes
// what stands behind the document before the file is there.
Result<SavedFileLocation> write_report_if_current(OpenCompetition&, DesktopReportSelection const&, std::string_view token, NewSavedFile);
