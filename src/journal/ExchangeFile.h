#pragma once

#include "journal/Journal.h"

// A whole journal as one file, with which it gets to other computers, by hand or over a network:
//
//     offset  length  content
//     0       t       tag of the kind, in ASCII
//     t       2       0, 1
//     t + 2   n       the operations by replica and counter, a JSON array, as a sealed record (platform/Sealing.h) under the
//                     roster's key; the associated data is the context of the kind and the digest of the roster's package
//
// A file has at most 16 MiB and 20,000 operations, none of which knows more than 64 replicas. A journal beyond that stays
// where it is.

constexpr std::size_t greatest_exchange_file = 16 << 20;
constexpr std::size_t most_exchanged_operations = 20'000;
constexpr std::size_t most_exchanged_replicas = 64;

struct ExchangeFile {
    Bytes bytes;
    Bytes32 fingerprint {}; // of what it says: the same for all computers with the same journal
};

namespace detail {

Result<ExchangeFile> seal_exchange_file(OpenCompetition&, JournalKind const&, std::string_view document);
// The document of a file. Whatever is wrong with the file is when_invalid.
Result<Bytes> unseal_exchange_file(OpenCompetition&, JournalKind const&, ByteView file);

template<typename Operation>
struct KeptExchangeFile {
    JournalPosition position;
    std::shared_ptr<ExchangeFile const> file;
};

template<typename Operation>
Result<std::string> write_exchange_document(OperationLog<Operation> const& log)
{
    auto const when_too_large = JournalOf<Operation>::kind.when_too_large;
    if (log.operations.size() > most_exchanged_operations)
        return fail(when_too_large);
    std::string document = "[";
    for (auto const& [_, operation] : log.operations) {
        if (operation.clock.size() > most_exchanged_replicas || document.size() > greatest_exchange_file)
            return fail(when_too_large);
        if (document.size() > 1)
            document += ',';
        json::Type<Operation>::write(document, operation);
    }
    return document + ']';
}

}

// The file of the whole journal. It is written anew only when the journal has changed since the last time.
template<typename Operation>
Result<std::shared_ptr<ExchangeFile const>> write_exchange_file(Journal<Operation> const& journal)
{
    OpenCompetition& competition = journal.competition();
    auto kept = competition.memory->take<detail::KeptExchangeFile<Operation>>();
    if (!kept->file || kept->position != journal.position()) {
        auto const document = TRY(detail::write_exchange_document(journal.log()));
        auto file = TRY(detail::seal_exchange_file(competition, JournalOf<Operation>::kind, document));
        *kept = { journal.position(), std::make_shared<ExchangeFile const>(std::move(file)) };
    }
    auto file = kept->file;
    competition.memory->put_back(std::move(kept));
    return file;
}

// Whether the journal still gets to others once this computer has written its next operation.
template<typename Operation>
Result<bool> has_room_for_own_operation(Journal<Operation> const& journal)
{
    auto const& kind = JournalOf<Operation>::kind;
    auto const& operations = journal.log().operations;
    auto const replicas = frontier_of(journal.log());
    auto const own_id = TRY(read_replica(journal.competition().database, kind));
    bool const has_written = own_id && replicas.contains(*own_id);
    return operations.size() < most_exchanged_operations
        && replicas.size() + !has_written <= most_exchanged_replicas
        && TRY(journal.text_size()) + operations.size() + kind.greatest_text <= greatest_exchange_file;
}

// The operations of a file, for Journal::receive. Needs no transaction.
template<typename Operation>
Result<std::vector<Operation>> read_exchange_file(OpenCompetition& competition, ByteView file)
{
    auto const& kind = JournalOf<Operation>::kind;
    auto const document = TRY(detail::unseal_exchange_file(competition, kind, file));
    auto operations = TRY_OR(json::read<std::vector<Operation>>(text_of(document)), kind.when_invalid);
    auto const knows_too_many = [](Operation const& operation) { return operation.clock.size() > most_exchanged_replicas; };
    if (operations.size() > most_exchanged_operations || std::ranges::any_of(operations, knows_too_many))
        return fail(kind.when_invalid);
    return operations;
}
