#pragma once

#include "core/scores/ScoreOperation.h"
#include "journal/Journal.h"

// The journal of dressage marks. Every change of one judge's mark for one line of one performance is an operation, so
// that several computers may enter marks at once. What stands beside each other in the journal is for the operator to
// settle, never for the program.

template<>
struct json::TableOf<ScoreOperation> {
    static json::Table const fields;
};
bool is_sound(ScoreOperation const&);

template<>
struct JournalOf<ScoreOperation> {
    static Bytes associated_data(Bytes32 const& package_digest, OperationId);

    static constexpr JournalKind kind {
        .name = "score",
        .greatest_text = 1 << 20,
        .takes_nil_id = true,
        .takes_back_own = false,
        .associated_data = associated_data,
        .when_not_imported = ErrorCode::draw_locked,
        .when_invalid = ErrorCode::score_sync_invalid,
        .when_damaged = ErrorCode::storage_unavailable,
        .exchange_tag = "TREVALON-SCORE-SYNC",
        .exchange_context = "trevalon.desktop-score-sync:1",
        .when_too_large = ErrorCode::score_sync_export_too_large,
    };
};

using ScoreJournal = Journal<ScoreOperation>;

// Marks in thousandths. A line without a mark may be missing or stand there without one, which is the same.
using MarksByKey = std::map<MarkKey, std::optional<std::int64_t>>;

// Where this computer has ever entered a mark itself, whatever became of it. To decide for one that another had entered is no entry.
Result<std::set<MarkKey>> find_own_marks(ScoreJournal const&);

// Writes changes of this computer. Each replaces whatever the journal holds for its mark, conflicting marks included.
Result<> append_local_score_operations(ScoreJournal&, MarksByKey const& changes);
