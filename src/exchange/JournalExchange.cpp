/*
 * Moves the journals of marks and of protocols out of and into a workspace, as files or as texts
 * for the web service. The templates do the work once for both kinds of operation, and the two
 * constants near the end bind them to their names, paths, ports and errors. Incoming operations
 * take one path through add: checked against the roster, received in a transaction and committed
 * only if room remains. Outgoing ones are read in a reading transaction. For the service, a
 * remembered digest and position spare the work for an unchanged reply.
 */
#include "exchange/JournalExchange.h"

#include <fmt/format.h>

#include "exchange/ReceivedOperations.h"
#include "platform/Sealing.h"
#include "results/ScoreReview.h"

template<typename Operation>
static Result<JournalExchange::Written> write(OpenCompetition& competition)
{
    // Held until the return, so that the file and the count of operations describe the same state
    // of the journal.
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    auto const journal = TRY(Journal<Operation>::open(competition));
    return JournalExchange::Written { TRY(write_exchange_file(journal)), journal.log().operations.size() };
}

template<typename Operation>
static Result<bool> has_room(OpenCompetition& competition)
{
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    return has_room_for_own_operation(TRY(Journal<Operation>::open(competition)));
}

// Answers what is to be said of the journal then; if that fails, nothing is added. Nobody has to wait for the database while the
// operations are read and checked.
template<typename Operation, typename Answer>
static auto add(OpenCompetition& competition, std::vector<Operation> const& operations, Answer const& answer)
    -> std::invoke_result_t<Answer, Journal<Operation> const&, typename Journal<Operation>::Received const&>
{
    TRY(check_received_operations(competition.roster, operations));
    // Begun before the journal is opened, so that the operations are added to the very state that
    // was read.
    auto transaction = TRY(Transaction::begin(competition.database));
    auto journal = TRY(Journal<Operation>::open(competition));
    auto const received = TRY(journal.receive(operations));
    // A journal that is already full can still take a file of nothing but duplicates, since that
    // adds nothing. Otherwise the return without a commit drops what was just received, so that an
    // import never uses up the room for an operation made here.
    if (received.added > 0 && !TRY(has_room_for_own_operation(journal)))
        return fail(JournalOf<Operation>::kind.when_too_large);
    // Sees the journal with the new operations, though they are not yet committed.
    auto answered = TRY(answer(journal, received));
    TRY(transaction.commit());
    return answered;
}

template<typename Operation>
static Result<std::uint64_t> add(OpenCompetition& competition, std::vector<Operation> const& operations)
{
    // Three arguments choose the template above, whose answer is here just the number of new
    // operations.
    return add(competition, operations, [](auto const&, auto const& received) -> Result<std::uint64_t> { return received.added; });
}

template<typename Operation>
static Result<std::uint64_t> receive(OpenCompetition& competition, ByteView file)
{
    // The file is read completely before add begins its transaction.
    return add(competition, TRY(read_exchange_file<Operation>(competition, file)));
}

namespace {

// The organiser's web service takes and gives the two journals in two forms.
struct MarksReply {
    std::vector<ScoreOperation> operations;
    std::uint64_t accepted { 0 };

    // This form names neither export nor roster, so there is nothing to compare. The operations
    // themselves are still checked against the roster in add.
    bool answers(DesktopRoster const&) const { return true; }

    static json::Table const fields;
};
constexpr json::Field marks_reply_fields[] {
    json::field<&MarksReply::operations>("operations"),
    json::field<&MarksReply::accepted>("accepted"),
};
json::Table const MarksReply::fields { "Response", json::closed, marks_reply_fields };

struct ProtocolsReply {
    std::string export_id;
    std::string roster_version;
    std::vector<JumpingOperation> operations;
    std::uint64_t accepted { 0 };

    bool answers(DesktopRoster const& roster) const
    {
        // A reply for another export or another version of the roster is refused even when it has
        // no operations. The size of every operation's clock is limited here, before any of them
        // reaches the journal.
        return export_id == roster.export_id && roster_version == roster.competition.roster_version
            && std::ranges::all_of(operations, [](auto const& operation) { return operation.clock.size() <= most_exchanged_replicas; });
    }

    static json::Table const fields;
};
constexpr json::Field protocols_reply_fields[] {
    json::field<&ProtocolsReply::export_id>("exportId"),
    json::field<&ProtocolsReply::roster_version>("rosterVersion"),
    json::field<&ProtocolsReply::operations>("operations"),
    json::field<&ProtocolsReply::accepted>("accepted"),
};
json::Table const ProtocolsReply::fields { "JumpingResponse", json::closed, protocols_reply_fields };

}

// The format is that of the object, with a place for the export, the version of the roster and the operations.
template<typename Operation>
static Result<std::string> write_for_service(OpenCompetition& competition, fmt::format_string<std::string&, std::string&, std::string&> format)
{
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    auto operations = TRY(detail::write_exchange_document(TRY(Journal<Operation>::open(competition)).log()));
    // Written as JSON, so the quotes come with the values and the formats have none around their
    // places. The values need names because the format's type asks for references to strings.
    auto export_id = json::write(competition.roster.export_id);
    auto roster_version = json::write(competition.roster.competition.roster_version);
    auto text = fmt::format(format, export_id, roster_version, operations);
    // Measures the whole object, not only the operations. receive_reply holds the answer to the
    // same limit.
    if (text.size() > greatest_exchange_file)
        return fail(JournalOf<Operation>::kind.when_too_large);
    return text;
}

template<typename Operation>
static Result<JournalPosition> read_position(OpenCompetition& competition)
{
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    return TRY(Journal<Operation>::open(competition)).position();
}

namespace {

// The service always answers the whole journal. While neither its answer nor the journal here changes, there is nothing to take in.
template<typename Operation>
struct LastReply {
    // Belongs to the last reply that was taken in. The type differs by operation, so marks and
    // protocols are remembered apart.
    Bytes32 digest {};
    JournalPosition position;
};

}

template<typename Operation, typename Reply>
static Result<std::uint64_t> receive_reply(OpenCompetition& competition, std::string_view text)
{
    constexpr auto refusal = JournalOf<Operation>::kind.when_invalid;
    // Comes first, so that an oversized text is neither hashed nor parsed.
    if (text.size() > greatest_exchange_file)
        return fail(refusal);
    // Taken out of the memory, and put back only on success. After a failure below, the refused
    // reply is therefore not remembered as taken in.
    auto last = competition.memory->take<LastReply<Operation>>();
    auto const digest = sha256(bytes_of(text));
    // The position is read only when the digest matches, which spares a transaction for a new
    // text. The digest alone would not do: if the journal here has changed, the same text is taken
    // in again, and what is already known adds nothing.
    if (last->digest == digest && last->position == TRY(read_position<Operation>(competition))) {
        competition.memory->put_back(std::move(last));
        return 0;
    }
    auto const reply = TRY_OR(json::read<Reply>(text), refusal);
    // The service cannot have accepted more than it lists: 3 accepted with 2 operations is
    // refused.
    if (!reply.answers(competition.roster) || reply.operations.size() > most_exchanged_operations || reply.accepted > reply.operations.size())
        return fail(refusal);
    // Commits before the position is read on the next line. A position from before would lack the
    // operations just added, and the same reply would then be processed once more next time.
    auto const added = TRY(add(competition, reply.operations));
    *last = { digest, TRY(read_position<Operation>(competition)) };
    competition.memory->put_back(std::move(last));
    return added;
}

// Shares no folder, file name, port, greeting or service path with protocol_exchange, which keeps
// the two journals apart. The members must stand in the order in which JournalExchange declares
// them, as designated initialisers require.
JournalExchange const mark_exchange {
    .rules = JudgingRules::Dressage,
    .when_invalid = JournalOf<ScoreOperation>::kind.when_invalid,
    .when_too_large = JournalOf<ScoreOperation>::kind.when_too_large,
    .when_stale = ErrorCode::score_sync_stale,
    .files = { "score-sync", ErrorCode::storage_unavailable },
    .file_prefix = "trevalon-scores-",
    .file_extension = ".tvsync",
    .lan_port = 47651,
    .lan_hello = "trevalon.desktop-score-lan:1",
    .write = write<ScoreOperation>,
    .receive = receive<ScoreOperation>,
    .has_room = has_room<ScoreOperation>,
    .service_path = "/api/v1/desktop-score-sync/exchange",
    .request_of_copy = ServiceRequest::Kind::ManagedScoreExchange,
    .request_for_code = ServiceRequest::Kind::ScoreSyncPair,
    .write_for_service = [](OpenCompetition& competition) {
        // Doubled braces stand for single ones in the text. The three places are filled in the
        // order of the arguments: export, roster version, operations.
        return write_for_service<ScoreOperation>(competition, R"({{"exportId":{},"rosterVersion":{},"operations":{}}})");
    },
    .receive_reply = receive_reply<ScoreOperation, MarksReply>,
};

JournalExchange const protocol_exchange {
    .rules = JudgingRules::ShowJumping,
    .when_invalid = JournalOf<JumpingOperation>::kind.when_invalid,
    .when_too_large = JournalOf<JumpingOperation>::kind.when_too_large,
    .when_stale = ErrorCode::jumping_sync_stale,
    .files = { "jumping-sync", ErrorCode::storage_unavailable },
    .file_prefix = "trevalon-jumping-",
    .file_extension = ".tvjump",
    .lan_port = 47653,
    .lan_hello = "trevalon.desktop-jumping-lan:1",
    .write = write<JumpingOperation>,
    .receive = receive<JumpingOperation>,
    .has_room = has_room<JumpingOperation>,
    .service_path = "/api/v1/desktop-score-sync/jumping/exchange",
    .request_of_copy = ServiceRequest::Kind::ManagedJumpingExchange,
    .request_for_code = ServiceRequest::Kind::JumpingSyncPair,
    .write_for_service = [](OpenCompetition& competition) {
        // The places are numbered because the operations come second in this object but are the
        // third argument, {2}.
        return write_for_service<JumpingOperation>(competition, R"({{"exportId":{0},"operations":{2},"rosterVersion":{1}}})");
    },
    .receive_reply = receive_reply<JumpingOperation, ProtocolsReply>,
};

Result<DesktopScoreSyncExport> export_journal(OpenCompetition& competition, JournalExchange const& exchange, std::filesystem::path const& workspace_folder)
{
    // Done before a file is created, so a journal that cannot be written leaves no file behind,
    // and the database is not held while the disk is written.
    auto const written = TRY(exchange.write(competition));
    auto file = TRY(exchange.files.create_file(workspace_folder, exchange.file_prefix, exchange.file_extension));
    TRY(file.append(written.file->bytes));
    // Reached only when all bytes have been appended, so an incomplete file is never published.
    auto const [name, folder] = TRY(file.publish());
    return DesktopScoreSyncExport { name, std::filesystem::path(folder) / name, written.operation_count };
}

Result<DesktopScoreSyncImport> import_score_sync_file(OpenCompetition& competition, ByteView file)
{
    auto const operations = TRY(read_exchange_file<ScoreOperation>(competition, file));
    // The state is built inside the transaction of add, so it includes the imported marks, and if
    // it cannot be built the import is dropped. A file with only duplicates succeeds with 0 added.
    return add(competition, operations, [](ScoreJournal const& journal, ScoreJournal::Received const& received) -> Result<DesktopScoreSyncImport> {
        return DesktopScoreSyncImport { received.added, received.duplicates, TRY(build_score_sync_status(journal)) };
    });
}
