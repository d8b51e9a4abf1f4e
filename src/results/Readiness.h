#pragma once

#include "database/WorkspaceDatabase.h"
#include "json/Record.h"
#include "roster/OpenCompetition.h"

// How far the programs of a competition are prepared. One whose entries do not make starts is not ready at all.

struct DesktopProgramReadiness {
    std::string program_id;
    std::string name;
    std::uint32_t admitted_count { 0 };
    bool has_start_list { false }; // with every performance in it
    bool judging_ready { false };
    std::optional<bool> timing_ready; // start times, or norms of time in show jumping; other disciplines have neither
    std::uint32_t saved_result_count { 0 };

    static json::Table const fields;
};

struct DesktopReadiness {
    std::string app_version { "0.1.0" };
    std::uint32_t schema_version { workspace_schema_version };
    std::vector<DesktopProgramReadiness> programs;

    static json::Table const fields;
};

Result<DesktopReadiness> compute_desktop_readiness(OpenCompetition&);
