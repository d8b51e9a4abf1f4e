#pragma once

#include "core/operations/OperationLog.h"
#include "json/Record.h"

// What distinguishes the journal of one kind of operation. Its tables are local_<name>_operation and local_<name>_replica.
struct JournalKind {
    std::string_view name;
    std::size_t greatest_text; // of an operation, in bytes
    bool takes_nil_id; // the identifier that is all zeros
    // Whether this computer's own operations may come back to it from others after it has lost them.
    bool takes_back_own;
    Bytes (*associated_data)(Bytes32 const& package_digest, OperationId);
    ErrorCode when_not_imported;
    ErrorCode when_invalid; // for what breaks the rules of the log
    ErrorCode when_damaged; // for a stored operation that does not open, read or fit
    // Of its exchange files (journal/ExchangeFile.h).
    std::string_view exchange_tag;
    std::string_view exchange_context;
    ErrorCode when_too_large;
};

// An operation is a JSON record with a function is_sound(operation) for what its fields alone do not check.
template<typename Operation>
struct JournalOf; // with a JournalKind kind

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

// Identifiers in journals have one spelling only. Another is when_invalid.
Result<Uuid> parse_journal_id(JournalKind const&, std::string_view text);
