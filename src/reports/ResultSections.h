#pragma once

#include "reports/ReportProgram.h"

// The results of a program on paper: a section for each class, or for the given one alone. Places and figures stand there
// as the results have them; nothing is computed here. Results that contradict each other are storage_unavailable.
Result<std::vector<DesktopReportSection>> build_result_sections(ReportProgramContext const&, std::optional<std::string> const& class_id);
