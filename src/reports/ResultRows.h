#pragma once

#include "reports/ReportProgram.h"

// The pairs of a class with their results. The ranked ones stand in the order of their places; as long as the class has no
// places, all stand in the order of their starts. A pair without a confirmed result has no cells behind its outcome.
Result<std::vector<DesktopReportRow>> build_result_report_rows(ReportProgramContext const&, DesktopRosterClass const&);

// C, or Гранд-Жюри.
std::string_view label_of(JudgingPanel);
