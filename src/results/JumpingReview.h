#pragma once

#include "results/Results.h"

// The show-jumping protocols of a program that other computers have entered differently than this one, and the operator's choice.

struct DesktopJumpingSyncStatus {
    std::vector<DesktopJumpingSyncRow> rows;

    static json::Table const fields;
};

// Chooses one variant of a row as the result of its performance. It is saved as a confirmed result.
struct DesktopJumpingSyncConfirm {
    std::string token; // of the row
    std::optional<std::string> operation_id; // of the variant
    std::uint32_t expected_revision { 0 };
    std::uint32_t expected_setup_revision { 0 };
    std::string operator_name;
    std::optional<std::string> reason;

    static json::Table const fields;
};

Result<DesktopJumpingSyncStatus> read_jumping_sync_status(OpenCompetition&, std::string_view program_id);

// Answers jumping_sync_stale when the row has changed since, and jumping_sync_setup_mismatch for a variant that was entered
// under other norms of time.
Result<DesktopResultsView> confirm_jumping_sync_selection(OpenCompetition&, std::string_view program_id, std::string_view performance_id, DesktopJumpingSyncConfirm const&);
