#include "exchange/JournalExchange.h"

#include "exchange/ReceivedOperations.h"
#include "exchange/ScoreReview.h"

template<typename Operation>
static Result<JournalExchange::Written> write(OpenCompetition& competition)
{
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    auto const journal = TRY(Journal<Operation>::open(competition));
    return JournalExchange::Written { TRY(write_exchange_file(journal)), journal.log().operations.size() };
}

// Before anyone has to wait for the database.
template<typename Operation>
static Result<std::vector<Operation>> read_received_file(OpenCompetition& competition, ByteView file)
{
    auto operations = TRY(read_exchange_file<Operation>(competition, file));
    TRY(check_received_operations(competition.roster, operations));
    return operations;
}

template<typename Operation>
static Result<std::uint64_t> receive(OpenCompetition& competition, ByteView file)
{
    auto const operations = TRY(read_received_file<Operation>(competition, file));
    auto transaction = TRY(Transaction::begin(competition.database));
    auto journal = TRY(Journal<Operation>::open(competition));
    auto const received = TRY(journal.receive(operations));
    TRY(transaction.commit());
    return received.added;
}

JournalExchange const mark_exchange {
    .files = { "score-sync", ErrorCode::storage_unavailable },
    .file_prefix = "trevalon-scores-",
    .file_extension = ".tvsync",
    .lan_port = 47651,
    .lan_hello = "trevalon.desktop-score-lan:1",
    .write = write<ScoreOperation>,
    .receive = receive<ScoreOperation>,
};

JournalExchange const protocol_exchange {
    .files = { "jumping-sync", ErrorCode::storage_unavailable },
    .file_prefix = "trevalon-jumping-",
    .file_extension = ".tvjump",
    .lan_port = 47653,
    .lan_hello = "trevalon.desktop-jumping-lan:1",
    .write = write<JumpingOperation>,
    .receive = receive<JumpingOperation>,
};

Result<DesktopScoreSyncExport> export_journal(OpenCompetition& competition, JournalExchange const& exchange, std::filesystem::path const& workspace_folder)
{
    auto const written = TRY(exchange.write(competition));
    auto file = TRY(exchange.files.create_file(workspace_folder, exchange.file_prefix, exchange.file_extension));
    TRY(file.append(written.file->bytes));
    auto const [name, folder] = TRY(file.publish());
    return DesktopScoreSyncExport { name, std::filesystem::path(folder) / name, written.operation_count };
}

Result<DesktopScoreSyncImport> import_score_sync_file(OpenCompetition& competition, ByteView file)
{
    auto const operations = TRY(read_received_file<ScoreOperation>(competition, file));
    auto transaction = TRY(Transaction::begin(competition.database));
    auto journal = TRY(ScoreJournal::open(competition));
    auto const [added, duplicates] = TRY(journal.receive(operations));
    DesktopScoreSyncImport import { added, duplicates, TRY(build_score_sync_status(journal)) };
    TRY(transaction.commit());
    return import;
}
