/*
 * Answers the page's requests about results, the setup of jumping, the sync of jumping results and
 * the readiness of the competition. The commands hold no rules of their own: they hand the
 * competition of the held session and the arguments to the results code and return its answer or
 * its error. Saving, configuring and confirming answer with a whole results view, so the page need
 * not ask for it separately.
 */
#include "commands/CommandTable.h"
#include "results/JumpingReview.h"
#include "results/Readiness.h"

namespace commands {

namespace {

Result<DesktopResultsView> get_desktop_results(SessionCall& call, std::string const& program_id)
{
    return load_desktop_results(call.competition, program_id);
}

Result<DesktopResultsView> save_desktop_result(SessionCall& call, std::string const& program_id, std::string const& performance_id, DesktopResultSaveCommand const& command)
{
    return save_desktop_result_entry(call.competition, program_id, performance_id, command);
}

Result<std::vector<DesktopSavedResult>> get_desktop_result_history(SessionCall& call, std::string const& program_id, std::string const& performance_id)
{
    return load_result_history(call.competition, program_id, performance_id);
}

// The expected revision goes on unchanged, and so do the allowed times, still as text; neither is
// checked or converted at this level.
Result<DesktopResultsView> configure_desktop_jumping(SessionCall& call, std::string const& program_id, std::uint32_t expected_revision, jumping::Timing timing, std::vector<std::string> const& time_allowed)
{
    return configure_jumping_results_setup(call.competition, program_id, expected_revision, timing, time_allowed);
}

Result<DesktopJumpingSyncStatus> desktop_jumping_sync_status(SessionCall& call, std::string const& program_id)
{
    return read_jumping_sync_status(call.competition, program_id);
}

Result<DesktopResultsView> confirm_desktop_jumping_sync(SessionCall& call, std::string const& program_id, std::string const& performance_id, DesktopJumpingSyncConfirm const& command)
{
    return confirm_jumping_sync_selection(call.competition, program_id, performance_id, command);
}

Result<DesktopReadiness> get_desktop_readiness(SessionCall& call)
{
    return compute_desktop_readiness(call.competition);
}

// The names follow the order of the function's parameters. A program and a performance are both
// strings, so the compiler would not notice if the two were swapped. The sync status is listed
// with Work, like its confirmation, although other reads here have View.
constexpr Command result_commands[] {
    command<get_desktop_results>("get_desktop_results", { "programId" }, ManagedAccess::View),
    command<save_desktop_result>("save_desktop_result", { "programId", "performanceId", "command" }, ManagedAccess::Work),
    command<get_desktop_result_history>("get_desktop_result_history", { "programId", "performanceId" }, ManagedAccess::View),
    command<configure_desktop_jumping>("configure_desktop_jumping", { "programId", "expectedRevision", "timing", "timeAllowed" }, ManagedAccess::Work),
    command<desktop_jumping_sync_status>("desktop_jumping_sync_status", { "programId" }, ManagedAccess::Work),
    command<confirm_desktop_jumping_sync>("confirm_desktop_jumping_sync", { "programId", "performanceId", "command" }, ManagedAccess::Work),
    command<get_desktop_readiness>("get_desktop_readiness", ManagedAccess::View),
};

}

}

std::span<Command const> result_commands()
{
    return commands::result_commands;
}
