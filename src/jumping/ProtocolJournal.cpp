/*
 * Gives journal operations their JSON form and checks, and keeps the record of which operation
 * this computer has adopted for a performance. Reading opens the journal and then loads the
 * reviews from local_jumping_review. Appending numbers an operation, adds it to the journal and
 * points the review at it, both in the state and in the table.
 */
#include "jumping/ProtocolJournal.h"

#include <algorithm>

#include "database/Query.h"

namespace {

// An entry of the clock, written as an array of its two values.
struct ClockPair {
    Uuid replica_id;
    std::uint64_t counter { 0 };
};

// Used for the clock's field and again before an append, so that both go by one limit.
constexpr std::uint32_t greatest_clock = 5461;

}

template<>
struct json::Type<ClockPair> {
    static Result<> read(Node const& node, ClockPair& pair)
    {
        // The order of the two elements has to be the one that write() uses: first the id, then
        // the counter.
        return read_tuple(node, std::array { TupleElement { read_as<Uuid, CanonicalUuid>, &pair.replica_id }, TupleElement { read_as<std::uint64_t>, &pair.counter } });
    }
    static void write(std::string& out, ClockPair const& pair)
    {
        Type<std::pair<Uuid, std::uint64_t>>::write(out, { pair.replica_id, pair.counter });
    }
};

static constexpr json::Field operation_fields[] {
    json::field<&JumpingOperation::competition_id, json::CanonicalUuid>("competitionId"),
    json::field<&JumpingOperation::replica_id, json::CanonicalUuid>("replicaId"),
    json::field<&JumpingOperation::counter>("counter"),
    json::field<&JumpingOperation::clock, ClockOf<ClockPair>>("clock").at_most(greatest_clock),
    json::field<&JumpingOperation::key>("key"),
    json::field<&JumpingOperation::protocol>("protocol"),
};
json::Table const JumpingOperation::fields { "WireOperation", json::closed, operation_fields };

// Refuses an operation when one of its five ids is nil or its clock has an entry for the nil id.
bool is_sound(JumpingOperation const& operation)
{
    auto const& key = operation.key;
    return std::ranges::none_of(std::array { operation.competition_id, operation.replica_id, key.program_id, key.performance_id, key.judging_revision_id },
               [](Uuid id) { return id == Uuid {}; })
        && !operation.clock.contains({});
}

Bytes JournalOf<JumpingOperation>::associated_data(Bytes32 const& package_digest, OperationId id)
{
    // The bytes differ with the package and with the operation's id. Changing the text or the
    // order changes them for operations already written, too.
    return join_bytes("trevalon.desktop-jumping-operation:1", package_digest, id.replica_id.high, id.replica_id.low, id.counter);
}

Result<JumpingSyncState> read_jumping_log_state(OpenCompetition& competition)
{
    JumpingSyncState state { TRY(ProtocolJournal::open(competition)), {} };
    // Only the reviews of the opened package are taken, which is why the journal has to be opened
    // first. One replica id that does not parse fails the whole read.
    state.reviews = TRY(query_all_rows<decltype(state.reviews)>(competition.database,
        "SELECT program_id, performance_id, replica_id, counter FROM local_jumping_review WHERE workspace_id = 1 AND package_digest = ?1",
        { state.journal.package_digest() },
        [](Row const& row) -> Result<std::pair<std::pair<std::string, std::string>, OperationId>> {
            auto const replica_id = TRY(parse_journal_id(JournalOf<JumpingOperation>::kind, row.column_text(2)));
            return std::pair { std::pair { row.column_text(0), row.column_text(1) }, OperationId { replica_id, static_cast<std::uint64_t>(row.column_i64(3)) } };
        }));
    return state;
}

Result<> append_local_protocol(JumpingSyncState& state, ProtocolKey const& key, Protocol protocol)
{
    // Only the key and the protocol are given here; the replica id, counter and clock used below
    // come from number().
    auto const operation = TRY(state.journal.number({ .key = key, .protocol = std::move(protocol) }));
    auto const [replica_id, counter] = OperationId { operation.replica_id, operation.counter };
    // The counter is read back from the table as a signed 64-bit number, so INT64_MAX is the last
    // that fits. The check stands before add(), so a refused operation is not added.
    if (counter > INT64_MAX || operation.clock.size() > greatest_clock)
        return fail(ErrorCode::jumping_sync_export_too_large);
    TRY(state.journal.add(operation));
    auto const program_id = key.program_id.to_string();
    auto const performance_id = key.performance_id.to_string();
    // The key has the same text form as the rows read from the table, and find_adopted_operation()
    // looks it up in that form.
    state.reviews[{ program_id, performance_id }] = { replica_id, counter };
    // A performance has one row in a package. A second protocol for it overwrites the replica id
    // and counter, even under another judging revision.
    TRY(execute_statement_with_params(state.journal.competition().database,
        "INSERT INTO local_jumping_review (workspace_id, package_digest, program_id, performance_id, replica_id, counter) VALUES (1, ?1, ?2, ?3, ?4, ?5)"
        " ON CONFLICT (workspace_id, package_digest, program_id, performance_id) DO UPDATE SET replica_id = excluded.replica_id, counter = excluded.counter",
        { state.journal.package_digest(), program_id, performance_id, replica_id.to_string(), counter }));
    return {};
}
