/*
 * Lists the show-jumping protocols of a program on which computers differ, and saves the variant
 * that the operator picks. The list is built from the latest saved results and the log of
 * protocols. A choice is looked up in a list built anew, not in the one the operator saw, and then
 * takes the ordinary way of saving a result.
 */
#include "results/JumpingReview.h"

#include <algorithm>

#include "results/ResultComputation.h"

static constexpr json::Field status_fields[] {
    json::field<&DesktopJumpingSyncStatus::rows>("rows"),
};
json::Table const DesktopJumpingSyncStatus::fields { "DesktopJumpingSyncStatus", json::closed, status_fields };

static constexpr json::Field confirm_fields[] {
    json::field<&DesktopJumpingSyncConfirm::token>("token"),
    json::field<&DesktopJumpingSyncConfirm::operation_id>("operationId"),
    json::field<&DesktopJumpingSyncConfirm::expected_revision>("expectedRevision"),
    json::field<&DesktopJumpingSyncConfirm::expected_setup_revision>("expectedSetupRevision"),
    json::field<&DesktopJumpingSyncConfirm::operator_name>("operatorName"),
    json::field<&DesktopJumpingSyncConfirm::reason>("reason"),
};
json::Table const DesktopJumpingSyncConfirm::fields { "DesktopJumpingSyncConfirm", json::closed, confirm_fields };

Result<DesktopJumpingSyncStatus> read_jumping_sync_status(OpenCompetition& competition, std::string_view program_id)
{
    // Held until the function returns, so that the saved results and the log are read from one
    // state of the database.
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    auto const profile = TRY(resolve_program_results_profile(competition.roster, program_id));
    if (rules_of(profile.program.discipline) != JudgingRules::ShowJumping)
        return fail(ErrorCode::results_unavailable);
    auto const results = TRY(read_latest_result_revisions(TRY(competition.find_program(program_id, ErrorCode::results_input_invalid))));
    // Null while the program has no norms of time. A protocol that is not confirmed cannot then
    // count as whole, because its computation needs them.
    auto const* setup = results.setup ? &*results.setup : nullptr;
    SavedProtocols saved;
    for (auto const& [performance_id, document] : results.latest) {
        // A protocol of this computer that is still incomplete stays out of the comparison: it
        // counts when it is confirmed or could be confirmed as it stands.
        if (auto const* protocol = find_whole_protocol(profile, setup, document.saved))
            saved.emplace(performance_id, protocol);
    }
    auto const protocols = TRY(read_jumping_log_state(competition));
    return DesktopJumpingSyncStatus { TRY(list_jumping_review_items(protocols, program_id, setup, saved)) };
}

Result<DesktopResultsView> confirm_jumping_sync_selection(OpenCompetition& competition, std::string_view program_id, std::string_view performance_id, DesktopJumpingSyncConfirm const& command)
{
    auto const [rows] = TRY(read_jumping_sync_status(competition, program_id));
    // The token must match as well as the performance. If the row has changed since it was shown,
    // nothing is found, and the lookup of the variant gets null and answers with the error.
    auto const row = std::ranges::find_if(rows, [&](auto const& row) { return row.performance_id == performance_id && row.token == command.token; });
    ConfirmedVariant const confirmed { command.token, command.operation_id };
    auto const* variant = TRY(find_jumping_variant(row == rows.end() ? nullptr : &*row, confirmed));
    // The reading transaction ended with the call above, so the results may change before this
    // save. The revisions that the operator saw go along for that reason.
    DesktopResultSaveCommand const save {
        .expected_revision = command.expected_revision,
        .expected_setup_revision = command.expected_setup_revision,
        .input = variant->input,
        .paper_confirmed = true,
        .operator_name = command.operator_name,
        .reason = command.reason,
    };
    return save_desktop_result_entry(competition, program_id, performance_id, save, confirmed);
}
