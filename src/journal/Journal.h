#pragma once

#include <deque>
#include <future>
#include <stop_token>
#include <thread>

#include "base/Collect.h"
#include "journal/KeptLog.h"

// An operation log as the workspace's database keeps it. Every operation is a sealed row that is only ever appended; the
// logs of different roster packages stand apart. Beside them stands the replica under which this computer writes, made
// with its first operation.
//
// The log stays in the competition's memory, and whoever opens the journal again reads only the rows behind the last one
// that it knows. If that row is no longer there, a transaction was rolled back or the database was replaced.

// A journal within one transaction: opened before anything is written there, and not used once the transaction has ended.
template<typename Operation>
class Journal {
public:
    // One damaged operation fails the whole read, since nobody could tell what is missing; so does a request to stop.
    static Result<Journal> open(OpenCompetition& competition, std::stop_token const& stop = {})
    {
        JournalTable table { competition, kind, TRY(competition.package_digest(kind.when_not_imported)) };
        auto const competition_id = TRY(parse_journal_id(kind, competition.roster.competition.id));
        auto kept = competition.memory->take<Kept>();
        if (!TRY(table.holds(kept->last))) {
            kept->undo_additions();
            if (!TRY(table.holds(kept->last)))
                *kept = {};
        }
        kept->log.competition_id = competition_id;
        TRY(read_on(table, *kept, stop));
        kept->keep_additions();
        return Journal(std::move(table), std::move(kept));
    }

    Journal(Journal&&) = default;
    ~Journal()
    {
        if (m_kept && m_is_whole)
            m_table.competition.memory->put_back(std::move(m_kept));
    }

    OperationLog<Operation> const& log() const { return m_kept->log; }
    JournalPosition const& position() const { return m_kept->last; }
    Result<std::size_t> text_size() const { return m_table.text_size(); }
    OpenCompetition& competition() const { return m_table.competition; }
    Bytes32 const& package_digest() const { return m_table.package_digest; }

    // Gives the operation the identity of this computer's next one, whose writer has seen the whole log.
    Result<Operation> number(Operation operation)
    {
        if (!m_replica_id)
            m_replica_id = TRY(ensure_replica(m_table.competition.database, kind));
        operation.competition_id = log().competition_id;
        operation.replica_id = *m_replica_id;
        operation.clock = frontier_of(log());
        operation.counter = ++operation.clock[*m_replica_id];
        return operation;
    }

    // Adds an operation to the log and to the database, unless they have it already. Answers whether it was new.
    Result<bool> add(Operation const& operation)
    {
        if (operation.counter > INT64_MAX || !is_sound(operation))
            return fail(kind.when_invalid);
        m_is_whole = false; // until the database has what the log has
        auto const acceptance = m_kept->add(operation);
        if (acceptance == Acceptance::Added)
            m_kept->last = TRY(m_table.append({ operation.replica_id, operation.counter }, json::write(operation)));
        m_is_whole = true;
        if (acceptance != Acceptance::Added && acceptance != Acceptance::AlreadyPresent)
            return fail(kind.when_invalid);
        return acceptance == Acceptance::Added;
    }

    struct Received {
        std::size_t added { 0 };
        std::size_t duplicates { 0 };
    };

    // Adds what came from other computers. The log must then have everything that the writers of its operations had seen, or
    // this is when_invalid, and the transaction must not be committed.
    Result<Received> receive(std::vector<Operation> const& operations)
    {
        auto const own_id = TRY(read_replica(m_table.competition.database, kind));
        Received received;
        for (auto const& operation : operations) {
            bool const is_new = TRY(add(operation));
            if (is_new && operation.replica_id == own_id && !kind.takes_back_own)
                return fail(kind.when_invalid);
            ++(is_new ? received.added : received.duplicates);
        }
        if (!is_causally_complete(log()))
            return fail(kind.when_invalid);
        return received;
    }

private:
    using Kept = KeptLog<Operation>;
    static constexpr JournalKind const& kind = JournalOf<Operation>::kind;

    Journal(JournalTable table, std::shared_ptr<Kept> kept)
        : m_table(std::move(table))
        , m_kept(std::move(kept))
    {
    }

    // Most of the time goes into opening the records, so other threads do that while this one reads on.
    static Result<> read_on(JournalTable const& table, Kept& kept, std::stop_token const& stop)
    {
        struct Batch {
            std::future<Result<std::vector<Operation>>> operations;
            JournalPosition last;
        };
        std::deque<Batch> batches;
        auto accept_first_batch = [&]() -> Result<> {
            auto operations = TRY(batches.front().operations.get());
            for (auto& operation : operations) {
                if (accept_operation(kept.log, std::move(operation)) != Acceptance::Added)
                    return fail(kind.when_damaged);
            }
            kept.last = std::move(batches.front().last);
            batches.pop_front();
            return {};
        };
        TRY(table.read_behind(kept.last, [&](std::vector<JournalRow> rows) -> Result<> {
            if (stop.stop_requested())
                return fail(ErrorCode::storage_unavailable);
            if (batches.size() > std::thread::hardware_concurrency())
                TRY(accept_first_batch());
            // A batch for which the system gives no thread is opened here. By then the thread has taken its copy of the work with it.
            auto const policy = rows.size() == JournalTable::batch_size ? std::launch::async | std::launch::deferred : std::launch::deferred;
            auto last = rows.back().position;
            auto const open = [&table, rows = std::make_shared<std::vector<JournalRow> const>(std::move(rows))] { return open_operations(table, *rows); };
            batches.push_back({ std::async(policy, open), std::move(last) });
            return {};
        }));
        while (!batches.empty())
            TRY(accept_first_batch());
        return {};
    }

    static Result<std::vector<Operation>> open_operations(JournalTable const& table, std::vector<JournalRow> const& rows)
    {
        return collect_all_or_first_failure(rows, [&](JournalRow const& row) -> Result<Operation> {
            auto const [id, text] = TRY_OR(table.open(row), kind.when_damaged);
            auto operation = TRY_OR(json::read<Operation>(text_of(text)), kind.when_damaged);
            if (!is_sound(operation) || OperationId { operation.replica_id, operation.counter } != id)
                return fail(kind.when_damaged);
            return operation;
        });
    }

    JournalTable m_table;
    std::shared_ptr<Kept> m_kept;
    bool m_is_whole { true };
    std::optional<Uuid> m_replica_id;
};
