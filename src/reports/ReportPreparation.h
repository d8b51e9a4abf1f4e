#pragma once

#include "database/Connection.h"
#include "reports/Report.h"
#include "roster/RosterPackage.h"

// Documents are never stored. They are prepared for the preview, and once more when the preview is saved: its token then
// tells whether anything behind it has changed. Each function belongs into the caller's transaction.

// score_sync_pending or jumping_sync_pending when a document with results would rest on marks or protocols that the
// operator has yet to settle.
Result<DesktopReportPreview> build_desktop_report_document(Connection&, OpenRoster const&, DesktopReportSelection const&);

// report_stale when the document is no longer the one that the token names.
Result<> check_desktop_report_token(Connection&, OpenRoster const&, DesktopReportSelection const&, std::string_view token);
