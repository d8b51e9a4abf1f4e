#pragma once

#include "reports/ReportProgram.h"

// Gives the section its columns and the pairs of the class with their results. The ranked ones stand in the order of their
// places; as long as the class has no places, all stand in the order of their starts. A pair without a confirmed result has
// nothing behind its outcome.
Result<> add_result_table(DesktopReportSection&, ReportProgramContext const&, DesktopRosterClass const&);

// C, or Гранд-Жюри.
std::string_view label_of(JudgingPanel);
