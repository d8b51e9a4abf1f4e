/*
 * Binds the members of four records to their JSON keys, one table for each record. Three of them
 * nest: ResultDocument holds a DesktopSavedResult under "saved", which in turn holds a
 * DesktopResultSummary under "summary". A change to an inner table therefore changes the stored
 * document as well.
 */
#include "results/SavedResult.h"

// The keys are spelled out apart from the members, so a member can be renamed freely, whereas a
// changed key would no longer match documents that are already stored.
static constexpr json::Field summary_fields[] {
    json::field<&DesktopResultSummary::status>("status"),
    json::field<&DesktopResultSummary::final_percentage>("finalPercentage"),
    json::field<&DesktopResultSummary::median_percentage>("medianPercentage"),
    json::field<&DesktopResultSummary::mean_score>("meanScore"),
    json::field<&DesktopResultSummary::max_mean_score>("maxMeanScore"),
    json::field<&DesktopResultSummary::total_faults>("totalFaults"),
    json::field<&DesktopResultSummary::ranking_time>("rankingTime"),
};
json::Table const DesktopResultSummary::fields { "DesktopResultSummary", json::closed, summary_fields };

static constexpr json::Field saved_fields[] {
    json::field<&DesktopSavedResult::revision>("revision"),
    json::field<&DesktopSavedResult::input>("input"),
    json::field<&DesktopSavedResult::paper_confirmed>("paperConfirmed"),
    json::field<&DesktopSavedResult::operator_name>("operatorName"),
    json::field<&DesktopSavedResult::reason>("reason"),
    json::field<&DesktopSavedResult::summary>("summary"),
};
json::Table const DesktopSavedResult::fields { "DesktopSavedResult", json::closed, saved_fields };

// A command carries neither a revision of its own nor a summary, only the revisions that it
// expects to find.
static constexpr json::Field save_command_fields[] {
    json::field<&DesktopResultSaveCommand::expected_revision>("expectedRevision"),
    json::field<&DesktopResultSaveCommand::expected_setup_revision>("expectedSetupRevision"),
    json::field<&DesktopResultSaveCommand::input>("input"),
    json::field<&DesktopResultSaveCommand::paper_confirmed>("paperConfirmed"),
    json::field<&DesktopResultSaveCommand::operator_name>("operatorName"),
    json::field<&DesktopResultSaveCommand::reason>("reason"),
};
json::Table const DesktopResultSaveCommand::fields { "DesktopResultSaveCommand", json::closed, save_command_fields };

// The calculation is a bare json::Value because its shape depends on the discipline, so this table
// says nothing about what is inside it.
static constexpr json::Field document_fields[] {
    json::field<&ResultDocument::schema_version>("schemaVersion"),
    json::field<&ResultDocument::profile_id>("profileId"),
    json::field<&ResultDocument::profile_version>("profileVersion"),
    json::field<&ResultDocument::judging_revision_id>("judgingRevisionId"),
    json::field<&ResultDocument::judging_revision>("judgingRevision"),
    json::field<&ResultDocument::decision_assignment_id>("decisionAssignmentId"),
    json::field<&ResultDocument::core_version>("coreVersion"),
    json::field<&ResultDocument::setup_revision>("setupRevision"),
    json::field<&ResultDocument::saved>("saved"),
    json::field<&ResultDocument::calculation>("calculation"),
};
json::Table const ResultDocument::fields { "ResultDocument", json::closed, document_fields };
