#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// Every way in which a command can fail. The names are what pages and other computers see, and the order is fixed.
enum class ErrorCode : std::uint8_t {
    invalid_name,
    workspace_exists,
    workspace_busy,
    workspace_changed,
    managed_access_denied,
    managed_grant_expired,
    managed_grant_revision_changed,
    managed_access_unavailable,
    managed_exchange_upgrade_required,
    managed_operator_code_invalid,
    storage_unavailable,
    invalid_transfer_code,
    invalid_roster_package,
    unsupported_roster_version,
    roster_different_competition,
    roster_conflict,
    roster_not_imported,
    roster_platform_unavailable,
    draw_locked,
    draw_program_invalid,
    draw_unavailable,
    draw_input_invalid,
    draw_constraints_failed,
    draw_time_invalid,
    draw_stale,
    draw_confirmation_required,
    draw_revision_not_found,
    draw_export_unprepared,
    draw_lan_busy,
    draw_lan_lease_expired,
    draw_lan_conflict,
    results_unavailable,
    results_input_invalid,
    results_incomplete,
    results_stale,
    results_setup_required,
    results_setup_locked,
    results_correction_required,
    score_sync_invalid,
    score_sync_export_too_large,
    score_sync_pending,
    score_sync_stale,
    jumping_sync_invalid,
    jumping_sync_export_too_large,
    jumping_sync_pending,
    jumping_sync_stale,
    jumping_sync_setup_mismatch,
    report_invalid_selection,
    report_unavailable,
    report_stale,
    report_writing_failed,
    backup_invalid,
    backup_destination_not_empty,
    backup_writing_failed,
    end, // no code; new ones come before it
};

constexpr auto error_code_count = static_cast<std::size_t>(ErrorCode::end);

std::string_view error_code_name(ErrorCode);

// What a command answers when it fails: a code for the page's logic and a Russian text for the operator.
struct WorkspaceError {
    ErrorCode code;
    std::string message;

    // With the code's own text.
    WorkspaceError(ErrorCode code);
    WorkspaceError(ErrorCode code, std::string message);

    bool operator==(WorkspaceError const&) const = default;
};
