#pragma once

#include <deque>
#include <functional>
#include <future>
#include <thread>

#include "base/Collect.h"
#include "core/scores/OperationLog.h"
#include "roster/OpenCompetition.h"

// An operation log as the workspace's database keeps it. Every operation is a sealed row that is only ever appended; the
// logs of different roster packages stand apart. Beside them stands the replica under which this computer writes, made
// with its first operation.
//
// A journal is read for one command, inside the command's transaction, and dropped with it.

// What distinguishes the journal of one kind of operation. Its tables are local_<name>_operation and local_<name>_replica.
struct JournalKind {
    std::string_view name;
    std::size_t greatest_text; // of an operation, in bytes
    bool takes_nil_id; // the identifier that is all zeros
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

// What this computer has seen: frontier_of the whole journal, without reading its operations.
Result<VersionVector> read_frontier(Connection&, JournalKind const&, Bytes32 const& package_digest);

namespace detail {

struct JournalRow {
    std::string replica_id;
    std::int64_t counter { 0 };
    Bytes sealed;
};

constexpr std::size_t batch_size = 1000;

// Hands on all rows in batches, of which only the last is smaller, until one is refused.
Result<> read_journal_rows(Connection&, JournalKind const&, Bytes32 const& package_digest, std::function<Result<>(std::vector<JournalRow>)> const& take);
// The operation's text, and whose it must be.
Result<std::pair<OperationId, Bytes>> open_journal_row(OpenCompetition const&, JournalKind const&, Bytes32 const& package_digest, JournalRow const&);
Result<> append_journal_row(OpenCompetition&, JournalKind const&, OperationId, std::string_view text);

template<typename Operation>
Result<std::vector<Operation>> open_operations(OpenCompetition const& competition, Bytes32 const& package_digest, std::string_view mentioned, std::vector<JournalRow> const& rows)
{
    auto const& kind = JournalOf<Operation>::kind;
    return collect_all_or_first_failure(rows, [&](JournalRow const& row) -> Result<std::optional<Operation>> {
        auto const [id, text] = TRY_OR(open_journal_row(competition, kind, package_digest, row), kind.when_damaged);
        if (text_of(text).find(mentioned) == std::string_view::npos)
            return std::nullopt;
        auto operation = TRY_OR(json::read<Operation>(text_of(text)), kind.when_damaged);
        if (!is_sound(operation) || OperationId { operation.replica_id, operation.counter } != id)
            return fail(kind.when_damaged);
        return operation;
    });
}

}

// One damaged operation fails the whole read, since nobody could tell what is missing. Most of the time goes into opening
// the records, so other threads do that while this one reads on.
//
// Whoever asks only about one performance has it mentioned, and gets the operations that name its identifier.
template<typename Operation>
Result<Journal<Operation>> read_journal(OpenCompetition& competition, std::string_view mentioned = {})
{
    auto const& kind = JournalOf<Operation>::kind;
    Journal<Operation> journal;
    journal.package_digest = TRY(competition.package_digest(kind.when_not_imported));
    journal.competition_id = TRY(parse_journal_id(kind, competition.roster.competition.id));

    std::deque<std::future<Result<std::vector<Operation>>>> batches;
    auto accept_first_batch = [&]() -> Result<> {
        auto operations = TRY(batches.front().get());
        batches.pop_front();
        for (auto& operation : operations) {
            if (accept_operation(journal, std::move(operation)) != Acceptance::Added)
                return fail(kind.when_damaged);
        }
        return {};
    };
    TRY(detail::read_journal_rows(competition.database, kind, journal.package_digest, [&](std::vector<detail::JournalRow> rows) -> Result<> {
        if (batches.size() > std::thread::hardware_concurrency())
            TRY(accept_first_batch());
        // A batch for which the system gives no thread is opened here.
        auto const policy = rows.size() == detail::batch_size ? std::launch::async | std::launch::deferred : std::launch::deferred;
        batches.push_back(std::async(policy, [&journal, &competition, mentioned, rows = std::move(rows)] { return detail::open_operations<Operation>(competition, journal.package_digest, mentioned, rows); }));
        return {};
    }));
    while (!batches.empty())
        TRY(accept_first_batch());
    return journal;
}

// Adds an operation to the log and to the database, unless the log has it already. Answers whether it was new.
template<typename Operation>
Result<bool> record_operation(Journal<Operation>& journal, OpenCompetition& competition, Operation const& operation)
{
    auto const& kind = JournalOf<Operation>::kind;
    auto acceptance = operation.counter <= INT64_MAX && is_sound(operation) ? accept_operation(journal, operation) : Acceptance::Malformed;
    if (acceptance == Acceptance::AlreadyPresent)
        return false;
    if (acceptance != Acceptance::Added)
        return fail(kind.when_invalid);
    TRY(detail::append_journal_row(competition, kind, { operation.replica_id, operation.counter }, json::write(operation)));
    return true;
}
