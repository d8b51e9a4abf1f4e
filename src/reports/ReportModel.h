#pragma once

#include "reports/ReportProgram.h"

// The programs that a document covers, in the order of the roster. report_invalid_selection when the selection does not
// name what its kind needs, or something that the roster does not have.
Result<std::vector<DesktopRosterProgram const*>> select_report_programs(DesktopRoster const&, DesktopReportSelection const&);

// The whole document of the selected programs. The same inputs always give the same document, to the letter.
// report_unavailable when there is nothing to print, storage_unavailable when the inputs contradict each other.
Result<DesktopReportDocument> build_report_model(DesktopRoster const&, DesktopReportSelection const&, std::vector<ReportProgramInputs> const&);
