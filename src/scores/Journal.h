#pragma once

#include <functional>

#include "core/scores/OperationLog.h"
#include "database/Connection.h"
#include "json/Record.h"
#include "roster/RosterStore.h"

// An operation log as the workspace's database keeps it. Every operation is a sealed row that is only ever appended; the
// logs of different roster packages stand apart. Beside them stands the replica under which this computer writes, made
// with its first operation.
//
// A journal is read for one command, inside the command's transaction, and dropped with it.

// What distinguishes the journal of one kind of operation. Its tables are local_<name>_operation and local_<name>_replica.
struct JournalKind {
    std::string_view name;
    std::size_t greatest_text; // of an operation, in bytes
    Bytes (*associated_data)(Bytes32 const& package_digest, OperationId);
    ErrorCode when_not_imported;
    ErrorCode when_invalid; // for what breaks the rules of the log
    ErrorCode when_damaged; // for a stored operation that does not open, read or fit
};

// The version vector of an operation, written as a list of entries that each name a replica_id and its counter.
template<typename Entry>
struct ClockOf {
    static json::Result<> read(json::Node const& node, VersionVector& clock)
    {
        std::vector<Entry> entries;
        TRY(json::Type<std::vector<Entry>>::read(node, entries));
        for (auto const& [replica_id, counter] : entries) {
            if (counter == 0 || counter > INT64_MAX || !clock.emplace(replica_id, counter).second)
                return fail(json::out_of_range(node, "every replica once, with a counter from 1"));
        }
        return {};
    }
    static void write(std::string& out, VersionVector const& clock)
    {
        std::vector<Entry> entries;
        for (auto const& [replica_id, counter] : clock)
            entries.push_back({ replica_id, counter });
        json::Type<std::vector<Entry>>::write(out, entries);
    }
};

// An operation is a JSON record with a function is_sound(operation) for what its fields alone do not check.
template<typename Operation>
struct JournalOf; // with a JournalKind kind

template<typename Operation>
struct Journal : OperationLog<Operation> {
    Bytes32 package_digest;
};

// Identifiers in journals have one spelling only. Another is when_invalid.
Result<Uuid> parse_journal_id(JournalKind const&, std::string_view text);

// Nothing before this computer wrote its first operation.
Result<std::optional<Uuid>> read_replica(Connection&, JournalKind const&);
Result<Uuid> ensure_replica(Connection&, JournalKind const&);

namespace detail {

// Hands on the opened text of every operation until one is refused.
Result<> read_journal_rows(Connection&, JournalKind const&, Bytes32 const& package_digest, Bytes32 const& key, std::function<bool(OperationId, std::string_view text)> const& take);
Result<> append_journal_row(Connection&, JournalKind const&, Bytes32 const& package_digest, Bytes32 const& key, OperationId, std::string_view text);

}

// One damaged operation fails the whole read, since nobody could tell what is missing.
template<typename Operation>
Result<Journal<Operation>> read_journal(Connection& connection, OpenRoster const& open)
{
    auto const& kind = JournalOf<Operation>::kind;
    Journal<Operation> journal;
    journal.package_digest = TRY(roster_digest_for_competition(connection, open.roster, kind.when_not_imported));
    journal.competition_id = TRY(parse_journal_id(kind, open.roster.competition.id));
    TRY(detail::read_journal_rows(connection, kind, journal.package_digest, open.key, [&](OperationId id, std::string_view text) {
        auto operation = json::read<Operation>(text);
        return operation && is_sound(*operation) && OperationId { operation->replica_id, operation->counter } == id
            && accept_operation(journal, std::move(*operation)) == Acceptance::Added;
    }));
    return journal;
}

// Adds an operation to the log and to the database, unless the log has it already. Answers whether it was new.
template<typename Operation>
Result<bool> record_operation(Journal<Operation>& journal, Connection& connection, Bytes32 const& key, Operation const& operation)
{
    auto const& kind = JournalOf<Operation>::kind;
    auto acceptance = is_sound(operation) ? accept_operation(journal, operation) : Acceptance::Malformed;
    if (acceptance == Acceptance::AlreadyPresent)
        return false;
    if (acceptance != Acceptance::Added)
        return fail(kind.when_invalid);
    TRY(detail::append_journal_row(connection, kind, journal.package_digest, key, { operation.replica_id, operation.counter }, json::write(operation)));
    return true;
}
