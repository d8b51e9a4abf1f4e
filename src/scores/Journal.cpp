/*
 * Reads and writes the database tables of a journal, with table names built from the kind's name
 * so that the same functions serve different kinds. Each operation is sealed with associated data
 * made from the package digest and the operation's identifier, and is opened with the same. The
 * header's templates use the batch reader and the row opener to read a journal, and the appender
 * to record an operation.
 */
#include "scores/Journal.h"

#include <fmt/format.h>

#include "database/Query.h"
#include "platform/Random.h"

Result<Uuid> parse_journal_id(JournalKind const& kind, std::string_view text)
{
    auto id = Uuid::parse_canonical(text);
    // The identifier of all zeros parses like any other, so it needs a test of its own.
    if (!id || (*id == Uuid {} && !kind.takes_nil_id))
        return fail(kind.when_invalid);
    return *id;
}

Result<std::optional<Uuid>> read_replica(Connection& connection, JournalKind const& kind)
{
    auto text = TRY(query_optional_row(connection, fmt::format("SELECT replica_id FROM local_{}_replica WHERE workspace_id = 1", kind.name), {}, &Row::column_text));
    if (!text)
        return std::nullopt;
    return TRY(parse_journal_id(kind, *text));
}

Result<Uuid> ensure_replica(Connection& connection, JournalKind const& kind)
{
    // A stored identifier is always reused, so this computer's operations stay under one replica.
    // A random one is drawn and stored only when there is no row.
    if (auto known = TRY(read_replica(connection, kind)))
        return *known;
    auto replica_id = TRY(random_uuid());
    TRY(execute_statement_with_params(connection, fmt::format("INSERT INTO local_{}_replica (workspace_id, replica_id) VALUES (1, ?1)", kind.name), { replica_id.to_string() }));
    return replica_id;
}

Result<VersionVector> read_frontier(Connection& connection, JournalKind const& kind, Bytes32 const& package_digest)
{
    // A replica with counters 1, 2 and 3 gets the entry 3; one without rows for this package gets
    // no entry.
    return query_all_rows<VersionVector>(connection,
        fmt::format("SELECT replica_id, max(counter) FROM local_{}_operation WHERE workspace_id = 1 AND package_digest = ?1 GROUP BY replica_id", kind.name),
        { package_digest },
        [&](Row const& row) -> Result<std::pair<Uuid, std::uint64_t>> {
            auto const replica_id = TRY(parse_journal_id(kind, row.column_text(0)));
            return std::pair { replica_id, static_cast<std::uint64_t>(row.column_i64(1)) };
        });
}

Result<> detail::read_journal_rows(Connection& connection, JournalKind const& kind, Bytes32 const& package_digest, std::function<Result<>(std::vector<JournalRow>)> const& take)
{
    // The order makes no difference to the log, and the order of the index would cost a search for every row.
    auto statement = TRY(Statement::prepare(connection,
        fmt::format("SELECT replica_id, counter, sealed_record FROM local_{}_operation NOT INDEXED"
                    " WHERE workspace_id = 1 AND package_digest = ?1",
            kind.name)));
    TRY(statement.bind({ package_digest }));
    std::vector<JournalRow> batch;
    while (TRY(statement.step())) {
        auto const row = statement.row();
        batch.push_back({ row.column_text(0), row.column_i64(1), row.column_bytes(2) });
        // Tested before the batch can be handed on, so a row whose columns could not be read never
        // reaches the callback.
        if (row.failure())
            return fail(*row.failure());
        // The exchange leaves an empty vector behind for the next row, while the callback owns the
        // full one.
        if (batch.size() == batch_size)
            TRY(take(std::exchange(batch, {})));
    }
    // Runs even when nothing is left: 2500 rows give batches of 1000, 1000 and 500, while 2000
    // rows give two full ones and an empty one.
    return take(std::move(batch));
}

Result<std::pair<OperationId, Bytes>> detail::open_journal_row(OpenCompetition const& competition, JournalKind const& kind, Bytes32 const& package_digest, JournalRow const& row)
{
    // The identifier comes from the row's plain columns and enters the associated data, so a
    // record moved to another replica or counter does not open.
    OperationId const id { TRY(parse_journal_id(kind, row.replica_id)), static_cast<std::uint64_t>(row.counter) };
    auto text = TRY(competition.unseal(kind.associated_data(package_digest, id), row.sealed));
    if (text.size() > kind.greatest_text)
        return fail(kind.when_invalid);
    return std::pair { id, std::move(text) };
}

Result<> detail::append_journal_row(OpenCompetition& competition, JournalKind const& kind, OperationId id, std::string_view text)
{
    // The same limit as in open_journal_row, tested before sealing, so nothing is stored that
    // would be refused when read back.
    if (text.size() > kind.greatest_text)
        return fail(kind.when_invalid);
    auto const package_digest = TRY(competition.package_digest(kind.when_not_imported));
    auto const sealed = TRY(competition.seal(kind.associated_data(package_digest, id), bytes_of(text)));
    TRY(execute_statement_with_params(competition.database,
        fmt::format("INSERT INTO local_{}_operation (workspace_id, package_digest, replica_id, counter, sealed_record) VALUES (1, ?1, ?2, ?3, ?4)", kind.name),
        { package_digest, id.replica_id.to_string(), id.counter, sealed }));
    return {};
}
