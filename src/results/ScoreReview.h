#pragma once

#include "scores/ScoreJournal.h"

// The marks that a person has to compare with the judges' sheets: where the computers have entered different ones, or the
// journal has another mark than this computer's saved result. Nothing that arrives becomes a result by itself.

// One mark of one judge for which the computers, or the journal and the saved result, hold different values.
struct DesktopScoreCell {
    std::string program_id;
    std::string program_label;
    std::string performance_id;
    std::string pair_label; // rider and horse
    std::string assignment_id;
    std::string judge_label;
    std::string element_id;
    std::string element_label;
    std::vector<std::optional<Decimal>> versions; // in the journal, each value once; an absent one is a mark that was deleted
    // In this computer's saved result: absent when it was never entered here, with nothing in it when it was deleted.
    std::optional<std::optional<Decimal>> local_mark;
    bool conflicted { false }; // the computers disagree, and a person has to decide
    std::string revision; // of exactly these values; a decision names it

    bool operator==(DesktopScoreCell const&) const = default;
    static json::Table const fields;
};

struct DesktopScoreSyncState {
    std::uint64_t operation_count { 0 }; // in the journal
    std::vector<DesktopScoreCell> cells; // those that need a look

    bool operator==(DesktopScoreSyncState const&) const = default;
    static json::Table const fields;
};

// What the judge's sheet says for a cell.
struct DesktopScoreSyncResolution {
    std::string program_id;
    std::string performance_id;
    std::string assignment_id;
    std::string element_id;
    std::string revision; // of the cell that the operator saw
    std::optional<std::string> mark; // absent: there is none

    static json::Table const fields;
};

Result<DesktopScoreSyncState> read_score_sync_status(OpenCompetition&);

// The same within the caller's transaction.
Result<DesktopScoreSyncState> build_score_sync_status(ScoreJournal const&);

// Writes the operator's decision into the journal, from where it ends the difference on every computer. score_sync_stale when
// the cell has changed since, or the mark is neither the saved one nor one of those that differ.
Result<DesktopScoreSyncState> resolve_score_sync_conflicts(OpenCompetition&, DesktopScoreSyncResolution const&);
