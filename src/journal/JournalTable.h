#pragma once

#include <functional>

#include "database/Statement.h"
#include "journal/JournalKind.h"
#include "roster/OpenCompetition.h"

// A row of a journal: where it stands, and the beginning of its sealed record, which no other row has. Two logs that were read
// up to the same position are the same.
struct JournalPosition {
    std::int64_t row { 0 }; // before the first one
    Bytes seal;

    bool operator==(JournalPosition const&) const = default;
};

struct JournalRow {
    JournalPosition position;
    std::string replica_id;
    std::int64_t counter { 0 };
    Bytes sealed;
};

// The rows of the journal that belongs to one roster package.
struct JournalTable {
    static constexpr std::size_t batch_size = 1000;

    OpenCompetition& competition;
    JournalKind const& kind;
    Bytes32 package_digest;
    std::optional<Statement> insertion {};

    Result<bool> holds(JournalPosition const&) const;
    // Hands on all rows behind a position in batches, of which only the last is smaller, until one is refused.
    Result<> read_behind(JournalPosition const&, std::function<Result<>(std::vector<JournalRow>)> const& take) const;
    // The operation's text, and whose it must be. From any thread.
    Result<std::pair<OperationId, Bytes>> open(JournalRow const&) const;
    // In bytes, of all operations together.
    Result<std::size_t> text_size() const;
    Result<JournalPosition> append(OperationId, std::string_view text);
};

// Nothing before this computer wrote its first operation.
Result<std::optional<Uuid>> read_replica(Connection&, JournalKind const&);
Result<Uuid> ensure_replica(Connection&, JournalKind const&);
