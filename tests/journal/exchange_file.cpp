/*
 * Writes a competition's journal into a sealed exchange file and reads it back, once for score
 * operations and once for jumping operations. The fixture's add stores operations through a
 * freshly opened journal, write seals what the journal holds, and read opens the bytes with the
 * same competition. The tests check the layout and fingerprint of the file, that one fault refuses
 * it as a whole, its limits, and when there is still room for an operation of this computer.
 */
#include <gtest/gtest.h>

#include "SampleOperations.h"
#include "journal/ExchangeFile.h"
#include "platform/Sealing.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

template<typename Operation>
struct ExchangeFiles : testing::Test {
    static constexpr JournalKind const& kind = JournalOf<Operation>::kind;

    std::shared_ptr<ExchangeFile const> write() { return write_exchange_file(Journal<Operation>::open(competition).value()).value(); }
    Result<std::vector<Operation>> read(Bytes const& file) { return read_exchange_file<Operation>(competition, file); }
    void add(int others = 0)
    {
        auto journal = Journal<Operation>::open(competition).value();
        auto operation = journal.number(sample_operation<Operation>(1)).value();
        // The operation already counts itself in its clock, so add(63) stores a clock of 64
        // entries and add(64) one of 65.
        for (int i = 1; i <= others; ++i)
            operation.clock[{ 0, std::uint64_t(i) }] = 1;
        EXPECT_TRUE(journal.add(operation));
    }

    TestWorkspace workspace { make_roster(R"({ "programs": [] })") };
    OpenCompetition& competition { workspace.competition };
};
using Operations = testing::Types<ScoreOperation, JumpingOperation>;
TYPED_TEST_SUITE(ExchangeFiles, Operations);

TYPED_TEST(ExchangeFiles, CarryTheWholeJournal)
{
    auto const tag_size = this->kind.exchange_tag.size();
    auto const empty = this->write();
    // The tag, 2 bytes after it, 29 bytes that sealing adds, and the 2 bytes of the text "[]". The
    // fingerprint below is taken over that plain text, not over the sealed bytes.
    EXPECT_EQ(empty->bytes.size(), tag_size + 2 + 29 + 2);
    EXPECT_EQ(empty->fingerprint, sha256(bytes_of("[]")));
    EXPECT_TRUE(this->read(empty->bytes)->empty());

    this->add();
    this->add();
    auto const file = this->write();
    // Shared pointers compare by address, so this asks for the very same object although write
    // opens the journal anew.
    EXPECT_EQ(this->write(), file); // is written once
    auto const operations = this->read(file->bytes).value();
    auto const journal = Journal<TypeParam>::open(this->competition).value();
    ASSERT_EQ(operations.size(), 2);
    for (auto const& operation : operations)
        EXPECT_EQ(journal.log().operations.at({ operation.replica_id, operation.counter }), operation);
    EXPECT_EQ(file->fingerprint, sha256(bytes_of(json::write(operations))));

    // The record opens only under the place it was sealed for: the kind's context followed by 32
    // bytes. What is sealed begins after the tag and the 2 bytes behind it.
    auto const place = join_bytes(this->kind.exchange_context, Bytes32 { 2 });
    auto const sealed = ByteView(file->bytes).subspan(tag_size + 2);
    EXPECT_EQ(text_of(open_sealed_record(this->workspace.open.key, place, sealed).value()), json::write(operations));
}

TYPED_TEST(ExchangeFiles, AreRefusedWhole)
{
    this->add();
    auto const file = this->write()->bytes;
    auto const tag_size = this->kind.exchange_tag.size();
    // One flipped bit in the tag, in each of the 2 bytes after it, or at the start, inside and at
    // the end of the sealed part must give the same error as an empty file or one cut by a byte.
    for (std::size_t const damaged : { std::size_t { 0 }, tag_size, tag_size + 1, tag_size + 2, tag_size + 3, tag_size + 20, file.size() - 1 }) {
        auto copy = file;
        copy[damaged] ^= 1;
        EXPECT_EQ(this->read(copy).error(), this->kind.when_invalid) << damaged;
    }
    EXPECT_EQ(this->read({}).error(), this->kind.when_invalid);
    EXPECT_EQ(this->read(Bytes(file.begin(), file.end() - 1)).error(), this->kind.when_invalid);
    // The bytes are whole again here and only the key differs.
    this->workspace.open.key[0] ^= 1;
    EXPECT_EQ(this->read(file).error(), this->kind.when_invalid);
}

TYPED_TEST(ExchangeFiles, HaveTheirLimits)
{
    this->add(63);
    EXPECT_EQ(this->read(this->write()->bytes)->at(0).clock.size(), 64);
    auto const known = Journal<TypeParam>::open(this->competition).value().log().operations.begin()->second;
    // Seals any list without passing it through a journal, so that the reader alone has to judge
    // it.
    auto read = [&](std::vector<TypeParam> const& operations) {
        return this->read(detail::seal_exchange_file(this->competition, this->kind, json::write(operations)).value().bytes);
    };
    // With 64 entries read back above, { 0, 64 } is the 65th. The sound operation before it does
    // not save the list.
    auto knows_more = known;
    knows_more.clock[{ 0, 64 }] = 1;
    EXPECT_EQ(read({ known, knows_more }).error(), this->kind.when_invalid);

    // The journal takes an operation with 65 clock entries. It is writing the file that fails.
    this->add(64);
    EXPECT_EQ(write_exchange_file(Journal<TypeParam>::open(this->competition).value()).error(), this->kind.when_too_large);
    // Fills the file to exactly greatest_exchange_file bytes, so the one space added below is one
    // byte too many.
    std::string const largest(greatest_exchange_file - this->kind.exchange_tag.size() - 2 - seal_overhead, ' ');
    EXPECT_TRUE(detail::seal_exchange_file(this->competition, this->kind, largest));
    EXPECT_EQ(detail::seal_exchange_file(this->competition, this->kind, largest + ' ').error(), this->kind.when_too_large);
}

TYPED_TEST(ExchangeFiles, HaveRoomForWhatThisComputerEntersNext)
{
    for (bool const has_written : { false, true }) {
        TestWorkspace workspace { this->workspace.open.roster };
        auto journal = Journal<TypeParam>::open(workspace.competition).value();
        auto const add = [&](TypeParam const& operation) { EXPECT_TRUE(journal.add(operation)); };
        auto const has_room = [&] { return has_room_for_own_operation(journal).value(); };
        auto const own = journal.number(sample_operation<TypeParam>(1)).value();
        if (has_written)
            add(own);
        // Room is asked for before each computer is added. In the last round there are
        // most_exchanged_replicas - 1 others, and this computer makes up the full number. One more
        // leaves no room for it, whether or not it has written before.
        for (std::uint64_t computer = 1; computer <= most_exchanged_replicas; ++computer) {
            EXPECT_TRUE(has_room()) << computer;
            auto other = own;
            other.replica_id = { 0, computer };
            other.counter = 1;
            other.clock = { { other.replica_id, 1 } };
            add(other);
        }
        EXPECT_FALSE(has_room());
    }

    auto const journal = Journal<TypeParam>::open(this->competition).value();
    // Puts 70 rows of 250000 bytes, 17.5 million in all, straight into the table under a single
    // replica. The journal was opened before that, so the answer must come from the stored size
    // and not from the count of replicas or the log in memory.
    ASSERT_TRUE(execute_statement_with_params(this->workspace.connection,
        "WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 70)"
        " INSERT INTO local_"
            + std::string(this->kind.name) + "_operation SELECT 1, ?1, ?2, n, zeroblob(250000) FROM number",
        { Bytes32 { 2 }, Uuid {}.to_string() }));
    EXPECT_FALSE(has_room_for_own_operation(journal).value());
}
