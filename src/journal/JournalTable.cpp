/*
 * Reads and appends the sealed rows of a journal through SQL, and looks after the replica
 * identifier beside them. Appending seals a text under the package digest and the operation's
 * identity; opening a row unseals it under the same two, so both sides must agree. Rows are handed
 * on still sealed, so that a caller can open them elsewhere. The positions that come from reading
 * and appending are what holds looks for later.
 */
#include "journal/JournalTable.h"

#include <fmt/format.h>

#include "database/Query.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

Result<Uuid> parse_journal_id(JournalKind const& kind, std::string_view text)
{
    auto id = Uuid::parse_canonical(text);
    if (!id || (*id == Uuid {} && !kind.takes_nil_id))
        return fail(kind.when_invalid);
    return *id;
}

Result<std::optional<Uuid>> read_replica(Connection& connection, JournalKind const& kind)
{
    auto text = TRY(query_optional_row(connection, fmt::format("SELECT replica_id FROM local_{}_replica WHERE workspace_id = 1", kind.name), {}, &Row::column_text));
    if (!text)
        return std::nullopt;
    // A stored identifier that does not parse is a failure, not an absent one, so ensure_replica
    // does not go on to insert another.
    return TRY(parse_journal_id(kind, *text));
}

Result<Uuid> ensure_replica(Connection& connection, JournalKind const& kind)
{
    if (auto known = TRY(read_replica(connection, kind)))
        return *known;
    auto replica_id = TRY(random_uuid());
    TRY(execute_statement_with_params(connection, fmt::format("INSERT INTO local_{}_replica (workspace_id, replica_id) VALUES (1, ?1)", kind.name), { replica_id.to_string() }));
    return replica_id;
}

static JournalPosition position_of(std::int64_t row, Bytes const& sealed)
{
    return { row, { sealed.begin(), sealed.begin() + std::min(sealed.size(), seal_overhead) } };
}

Result<bool> JournalTable::holds(JournalPosition const& position) const
{
    // Row 0 stands before the first row, so even an empty table holds it.
    if (position.row == 0)
        return true;
    // The row number alone proves little, since SQLite may give it out again after a rollback; the
    // beginning of the sealed record has to match as well.
    return TRY(query_one_row(competition.database,
        fmt::format("SELECT EXISTS(SELECT 1 FROM local_{}_operation WHERE rowid = ?1 AND package_digest = ?2 AND substr(sealed_record, 1, ?3) = ?4)", kind.name),
        { position.row, package_digest, position.seal.size(), position.seal }, &Row::column_flag));
}

Result<> JournalTable::read_behind(JournalPosition const& position, std::function<Result<>(std::vector<JournalRow>)> const& take) const
{
    auto statement = TRY(Statement::prepare(competition.database,
        fmt::format("SELECT rowid, replica_id, counter, sealed_record FROM local_{}_operation NOT INDEXED"
                    " WHERE rowid > ?1 AND workspace_id = 1 AND package_digest = ?2 ORDER BY rowid",
            kind.name)));
    TRY(statement.bind({ position.row, package_digest }));
    std::vector<JournalRow> batch;
    while (TRY(statement.step())) {
        auto const row = statement.row();
        auto sealed = row.column_bytes(3);
        // Braces evaluate from left to right, so the position copies its bytes before the record
        // is moved away.
        batch.push_back({ position_of(row.column_i64(0), sealed), row.column_text(1), row.column_i64(2), std::move(sealed) });
        if (row.failure())
            return fail(*row.failure());
        // 2500 rows go out as 1000, 1000 and 500. After exactly 2000 nothing is left over, so take
        // never gets an empty batch.
        if (batch.size() == batch_size)
            TRY(take(std::exchange(batch, {})));
    }
    return batch.empty() ? Result<> {} : take(std::move(batch));
}

Result<std::pair<OperationId, Bytes>> JournalTable::open(JournalRow const& row) const
{
    OperationId const id { TRY(parse_journal_id(kind, row.replica_id)), static_cast<std::uint64_t>(row.counter) };
    auto text = TRY(competition.unseal(kind.associated_data(package_digest, id), row.sealed));
    if (text.size() > kind.greatest_text)
        return fail(kind.when_invalid);
    return std::pair { id, std::move(text) };
}

Result<std::size_t> JournalTable::text_size() const
{
    // A sealed record is longer than its text by seal_overhead, which is taken off per row. A sum
    // over no rows is NULL in SQL, hence the coalesce.
    auto const size = TRY(query_one_row(competition.database,
        fmt::format("SELECT coalesce(sum(length(sealed_record) - ?1), 0) FROM local_{}_operation NOT INDEXED WHERE workspace_id = 1 AND package_digest = ?2", kind.name),
        { seal_overhead, package_digest }, &Row::column_i64));
    return static_cast<std::size_t>(size);
}

Result<JournalPosition> JournalTable::append(OperationId id, std::string_view text)
{
    // The same limit as in open, or a row could be written that cannot be read back.
    if (text.size() > kind.greatest_text)
        return fail(kind.when_invalid);
    auto const sealed = TRY(competition.seal(kind.associated_data(package_digest, id), bytes_of(text)));
    if (!insertion) {
        insertion = TRY(Statement::prepare(competition.database,
            fmt::format("INSERT INTO local_{}_operation (workspace_id, package_digest, replica_id, counter, sealed_record) VALUES (1, ?1, ?2, ?3, ?4)", kind.name)));
    }
    auto const replica_id = id.replica_id.to_string();
    TRY(insertion->bind({ package_digest, replica_id, id.counter, sealed }));
    TRY(insertion->step());
    // Must follow the insertion directly, since another insert on this connection would change the
    // answer.
    return position_of(sqlite3_last_insert_rowid(competition.database.handle()), sealed);
}
