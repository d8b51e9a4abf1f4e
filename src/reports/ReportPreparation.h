#pragma once

#include "reports/Report.h"
#include "roster/OpenCompetition.h"

// Documents are never stored. They are prepared for the preview, and once more when the preview is saved: its token then
// tells whether anything behind it has changed. Each function belongs into the caller's transaction.

// score_sync_pending or jumping_sync_pending when a document with results would rest on marks or protocols that the
// operator has yet to settle.
Result<DesktopReportPreview> build_desktop_report_document(OpenCompetition&, DesktopReportSelection const&);

// report_stale when the document is no longer the one that the token names.
Result<> check_desktop_report_token(OpenCompetition&, DesktopReportSelection const&, std::string_view token);
