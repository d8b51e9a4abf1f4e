/*
 * Saves judges' marks in test workspaces and checks the journal of operations that comes of it. An
 * Office is one computer: save holds new marks against those saved before and against the journal,
 * and logs what changed. Journals meet through receive_from, and unsettled tells whether the saved
 * marks agree with the journal. Further tests bring operations that no computer would write, rows
 * altered in the database, counters that have run out and a system that gives no threads. Tests
 * that must read from the rows give the competition a new memory first.
 */
#include <gmock/gmock.h>

#include <dlfcn.h>
#include <pthread.h>

#include "journal/ExchangeFile.h"
#include "platform/Sealing.h"
#include "scores/ResultMarks.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

// Atomic because pthread_create may be called on any thread.
static std::atomic<bool> refuses_threads { false };

// Takes the place of the system's.
extern "C" int pthread_create(pthread_t* thread, pthread_attr_t const* attributes, void* (*body)(void*), void* argument) noexcept
{
    // RTLD_NEXT finds the definition that comes after this one. A plain call to pthread_create
    // would end up here again.
    static auto const create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    // EAGAIN is what the system itself returns when it lacks the resources for another thread.
    return refuses_threads ? EAGAIN : create(thread, attributes, body, argument);
}

namespace {

constexpr std::string_view sketch = R"({"programs": [
    {"name": "Езда", "judges": [["C", "Орлова Вера"]], "starts": [["Белова Анна", "Гранит"], ["Белова Анна", "Туман"]]}
]})";

using Marks = std::vector<DesktopResultMark>;

// A computer of the office on which one operator enters the only judge's marks of one performance.
struct Office : TestWorkspace {
    Office()
        : TestWorkspace(make_roster(sketch))
    {
    }

    // Refers into open.roster, so a test that changes the roster there changes the program for
    // save and unsettled too.
    DesktopRosterProgram const& program { open.roster.programs.front() };
    std::string performance { open.roster.entries.front().performance_id.value() };
    // What the last successful save entered, or none before the first. The next save and unsettled
    // are measured against it.
    std::optional<DesktopResultInput> saved;

    // Gives none on success, otherwise the error. marks is the whole sheet, so a mark that is left
    // out counts as taken away. After an error the transaction ends without a commit and saved
    // keeps the earlier input.
    std::optional<ErrorCode> save(Marks marks, bool paper_confirmed = false)
    {
        DesktopResultInput input { DesktopResultInput::Dressage { { { program.judging->assignments.front().id, std::move(marks) } }, {} } };
        auto transaction = Transaction::begin(connection).value();
        auto recorded = record_result_marks(competition, program, { performance, input, saved ? &*saved : nullptr, paper_confirmed });
        if (!recorded)
            return recorded.error().code;
        EXPECT_TRUE(transaction.commit());
        saved = std::move(input);
        return {};
    }

    ScoreJournal journal() { return ScoreJournal::open(competition).value(); }
    std::size_t operation_count() { return journal().log().operations.size(); }

    // Takes over all that another computer has, as an exchange does.
    void receive_from(Office& other)
    {
        auto const file = write_exchange_file(other.journal()).value();
        EXPECT_TRUE(journal().receive(read_exchange_file<ScoreOperation>(competition, file->bytes).value()));
    }

    // Gives none where journal and saved input agree. A journal that cannot be opened gives its
    // own error.
    std::optional<ErrorCode> unsettled()
    {
        SavedInput const item { performance, saved ? &*saved : nullptr };
        auto const journal = ScoreJournal::open(competition);
        auto const settled = journal ? ensure_score_journal_settled(journal->log(), program, { &item, 1 }) : fail(journal.error());
        return settled ? std::nullopt : std::optional(settled.error().code);
    }
};

}

TEST(ResultMarks, AreLoggedAsOtherComputersReadThem)
{
    Office office;
    EXPECT_EQ(office.operation_count(), 0);
    EXPECT_EQ(read_replica(office.connection, JournalOf<ScoreOperation>::kind).value(), std::nullopt); // only who writes needs one
    // Mark 2 is entered first, yet it gets counter 2 below: the numbers follow the elements, not
    // the order of entry. The empty third mark gives no operation.
    ASSERT_EQ(office.save({ { "2", "7,5" }, { "1", "6" }, { "3", {} } }), std::nullopt);

    auto rows = query_all_rows(office.connection, "SELECT replica_id, counter, sealed_record FROM local_score_operation ORDER BY counter", {}, [&](Row const& row) {
        // Built from the row's own replica and counter, so a record opens only in the row that it
        // was sealed for.
        auto binding = join_bytes("trevalon.desktop-score-operation:1", Bytes32 { 2 }, row.column_text(0), std::uint64_t(row.column_i64(1)));
        return std::pair { row.column_text(0), std::string(text_of(open_sealed_record(office.open.key, binding, row.column_bytes(2)).value())) };
    }).value();
    ASSERT_EQ(rows.size(), 2);
    auto const& [replica, text] = rows.back();
    auto const& judging = *office.program.judging;
    // Other computers read this text, so its keys and their order are fixed. 7,5 becomes 7500
    // thousandths, and the clock counts the operation itself. The wall time differs from run to
    // run, so just its first digit is compared.
    EXPECT_THAT(text, testing::StartsWith(R"({"competitionId":")" + office.open.roster.competition.id + R"(","replicaId":")" + replica + R"(","counter":2,"clock":[{"replicaId":")" + replica + R"(","counter":2}],"performanceId":")" + office.performance + R"(","judgingRevisionId":")" + judging.id + R"(","judgeId":")" + judging.assignments.front().judge_person_id + R"(","elementId":"2","pointsMilli":7500,"actorId":")" + replica + R"(","wallTimeMs":1)"));
}

TEST(ResultMarks, AreLoggedOnlyWhereTheyChange)
{
    Office office;
    struct Step {
        Marks marks;
        std::size_t operations;
    };
    for (auto const& [marks, operations] : {
             // The steps build on each other, and operations is the running total. 7,0 after 7 is
             // no change. Clearing mark 1 adds the fourth operation, leaving the cleared mark out
             // adds none, and leaving out mark 2, which still has 8, adds the fifth.
             Step { {}, 0 },
             Step { { { "1", {} } }, 0 },
             Step { { { "1", "7" }, { "2", "6.5" } }, 2 },
             Step { { { "1", "7,0" }, { "2", "6.5" } }, 2 },
             Step { { { "1", "7" }, { "2", "8" } }, 3 },
             Step { { { "1", {} }, { "2", "8" } }, 4 },
             Step { { { "2", "8" } }, 4 },
             Step { {}, 5 },
         }) {
        EXPECT_EQ(office.save(marks, true), std::nullopt);
        EXPECT_EQ(office.operation_count(), operations);
        EXPECT_EQ(office.unsettled(), std::nullopt);
    }
    EXPECT_EQ(office.save({ { "1", "sieben" } }), ErrorCode::results_input_invalid);
    EXPECT_EQ(office.operation_count(), 5);
}

// A newer roster takes over the results, and begins with an empty journal.
TEST(ResultMarks, AreLoggedWithTheNextSaveWhereTheJournalDoesNotKnowThem)
{
    Office before;
    before.save({ { "1", "7" }, { "2", {} } });
    Office office;
    // The saved input says 7 already, but this journal is empty, so the same mark is logged all
    // the same. The empty mark 2 adds nothing.
    office.saved = before.saved;
    office.save({ { "1", "7" }, { "2", {} } });
    EXPECT_EQ(office.operation_count(), 1);
}

// Also what concerns other performances, or the journal would have gaps for whoever receives it.
TEST(ResultMarks, FollowAllThatTheirComputerHasSeen)
{
    Office a;
    Office b;
    a.save({ { "1", "7" } });
    b.receive_from(a);
    b.performance = b.open.roster.entries.back().performance_id.value();
    EXPECT_EQ(b.save({ { "1", "8" } }), std::nullopt);
    auto const journal = b.journal();
    auto const& operations = journal.log().operations;
    auto const written = std::ranges::find(operations, Uuid::parse(b.performance).value(), [](auto const& entry) { return entry.second.performance_id; });
    ASSERT_NE(written, operations.end());
    // The clock names both replicas, though what came from the other computer is about another
    // performance.
    EXPECT_EQ(written->second.clock, frontier_of(journal.log()));
    EXPECT_EQ(written->second.clock.size(), 2);
}

TEST(ResultMarks, OfTwoComputersWaitUntilTheyAgree)
{
    Office a;
    Office b;
    a.save({ { "1", "7" }, { "2", "7" } });
    b.receive_from(a);
    EXPECT_EQ(b.unsettled(), ErrorCode::score_sync_pending);
    EXPECT_EQ(b.save({ { "1", "7" } }, true), ErrorCode::score_sync_pending); // the paper has no second mark
    EXPECT_EQ(b.save({ { "1", "7" } }), std::nullopt);
    EXPECT_EQ(b.save({ { "1", "7" }, { "2", "7" } }, true), std::nullopt);
    EXPECT_EQ(b.operation_count(), 2);

    // A draft may say something else where its computer has entered nothing yet, and be corrected. The journal learns nothing of it.
    Office c;
    c.receive_from(a);
    for (auto const* mark : { "8", "8.5" }) {
        EXPECT_EQ(c.save({ { "1", mark }, { "2", "7" } }), std::nullopt);
        EXPECT_EQ(c.save({ { "1", mark }, { "2", "7" } }, true), ErrorCode::score_sync_pending);
    }
    EXPECT_EQ(c.operation_count(), 2);
    EXPECT_EQ(c.unsettled(), ErrorCode::score_sync_pending);

    // Both correct the same mark without knowing of each other.
    EXPECT_EQ(a.save({ { "1", "6" }, { "2", "7" } }), std::nullopt);
    EXPECT_EQ(b.save({ { "1", "5" }, { "2", "7" } }), std::nullopt);
    // After both exchanges each journal has four operations, the two first marks and the two
    // corrections. In the loop each office adds one of its own for mark 2, which makes five.
    a.receive_from(b);
    b.receive_from(a);
    for (auto* office : { &a, &b }) {
        EXPECT_EQ(office->unsettled(), ErrorCode::score_sync_pending);
        // An ordinary save cannot decide a dispute by a third value. It passes where the disputed
        // mark stays as this office entered it.
        EXPECT_EQ(office->save({ { "1", "4" }, { "2", "7" } }), ErrorCode::score_sync_pending);
        EXPECT_EQ(office->save({ { "1", office == &a ? "6" : "5" }, { "2", "8" } }), std::nullopt); // the other mark is free
        EXPECT_EQ(office->operation_count(), 5);
    }

    auto journal = b.journal();
    // In this journal mark 1 alone has two heads, as the other office's last operation on mark 2
    // has not arrived. The operation added now follows both, so it settles the mark for the other
    // office as well.
    auto disputed = std::ranges::find_if(journal.log().heads, [](auto const& mark) { return mark.second.size() == 2; })->first;
    ASSERT_TRUE(append_local_score_operations(journal, { { disputed, 5000 } }));
    a.receive_from(b);
    EXPECT_EQ(find_score_replica_entry(a.journal().log(), disputed)->latest->points_milli, 5000);
    EXPECT_FALSE(find_score_replica_entry(a.journal().log(), disputed)->conflicted);
}

TEST(ResultMarks, BelongToAJudgingSetUp)
{
    Office office;
    auto& program = office.open.roster.programs.front();
    program.judging.reset();
    EXPECT_EQ(office.unsettled(), ErrorCode::score_sync_invalid);
    program.discipline = Discipline::ShowJumping; // has no marks
    EXPECT_EQ(office.unsettled(), std::nullopt);
}

TEST(ScoreJournal, RefusesWhatNoComputerWrites)
{
    Office office;
    office.save({ { "1", "7" } });
    auto const operation = office.journal().log().operations.begin()->second;
    auto const text = json::write(operation);
    EXPECT_EQ(json::read<ScoreOperation>(text), operation);

    // Replaces the first place where part occurs. A part that is not there makes replace throw, so
    // a case cannot pass unchanged.
    auto with = [&](std::string_view part, std::string_view replacement) {
        return std::string(text).replace(text.find(part), part.size(), replacement);
    };
    auto const replica = operation.replica_id.to_string();
    // These fail while being read: a key too few or too many, a replica twice in the clock, a
    // clock counter of 0 or one past the greatest signed 64-bit number, and an id with a capital
    // letter.
    for (auto const& unreadable : {
             with(R"("pointsMilli":7000,)", ""),
             with(R"("pointsMilli")", R"("note":1,"pointsMilli")"),
             with(R"("clock":[)", R"("clock":[{"replicaId":")" + replica + R"(","counter":1},)"),
             with(R"("clock":[)", R"("clock":[{"replicaId":"00000000-0000-0000-0000-000000000001","counter":0},)"),
             with(R"("clock":[)", R"("clock":[{"replicaId":"00000000-0000-0000-0000-000000000001","counter":9223372036854775808},)"),
             with(R"("clock":[)", R"("clock":[{"replicaId":"00000000-0000-0000-0000-00000000000A","counter":1},)"),
         })
        EXPECT_FALSE(json::read<ScoreOperation>(unreadable)) << unreadable;

    for (auto const& unsound : {
             with(R"("counter":1)", R"("counter":2)"),
             with(R"(:7000)", R"(:-1)"),
             with(R"("elementId":"1")", R"("elementId":"")"),
             with(R"("elementId":"1")", R"("elementId":"\u0085")"),
             with(R"("elementId":"1")", R"("elementId":")" + std::string(129, '1') + '"'),
         }) {
        auto recorded = Office().journal().add(json::read<ScoreOperation>(unsound).value());
        ASSERT_FALSE(recorded) << unsound;
        EXPECT_EQ(recorded.error(), ErrorCode::score_sync_invalid);
    }
}

// Long enough to be opened on several threads, for which the system may have no room.
TEST(ScoreJournal, IsReadWhole)
{
    Office office;
    MarksByKey marks;
    for (std::uint64_t i = 0; i < 2500; ++i)
        marks[{ { 0, i }, {}, {}, "1" }] = i;
    auto transaction = Transaction::begin(office.connection).value();
    auto written = office.journal();
    ASSERT_TRUE(append_local_score_operations(written, marks));
    ASSERT_TRUE(transaction.commit());

    for (bool const refuses : { false, true }) {
        office.competition.memory = std::make_shared<CompetitionMemory>();
        refuses_threads = refuses;
        auto const read = office.journal();
        refuses_threads = false;
        EXPECT_EQ(read.log().operations, written.log().operations);
        EXPECT_EQ(read.log().heads, written.log().heads);
    }
    // One bad record in the middle must fail the whole journal, not shorten it. The trigger has to
    // go first, as it forbids the update.
    ASSERT_TRUE(execute_batch(office.connection, "DROP TRIGGER local_score_operation_no_update; UPDATE local_score_operation SET sealed_record = zeroblob(100) WHERE counter = 1500"));
    office.competition.memory = std::make_shared<CompetitionMemory>();
    EXPECT_EQ(ScoreJournal::open(office.competition).error(), ErrorCode::storage_unavailable);
}

// The last number that a replica can give.
TEST(ScoreJournal, RefusesAMarkThatItCannotNumber)
{
    Office office;
    office.save({ { "1", "7" } });
    auto journal = office.journal();
    auto last = journal.log().operations.begin()->second;
    // Counter and clock must agree, or add would refuse the operation. The next number would be
    // past INT64_MAX, so the save has to fail instead of wrapping round.
    last.counter = last.clock[last.replica_id] = INT64_MAX;
    ASSERT_TRUE(journal.add(last));
    EXPECT_EQ(office.save({ { "1", "8" } }), ErrorCode::score_sync_invalid);
}

TEST(ScoreJournal, ReportsARowThatWasDamagedOrMoved)
{
    // The first damage destroys a record. The others leave records whole, but in a row whose
    // counter or replica is not the one that they were sealed with.
    for (auto const* damage : {
             "UPDATE local_score_operation SET sealed_record = zeroblob(100) WHERE counter = 1",
             "UPDATE local_score_operation SET counter = 3 WHERE counter = 2",
             "UPDATE local_score_operation SET replica_id = upper(replica_id) WHERE counter = 2",
             "UPDATE local_score_operation SET sealed_record = (SELECT sealed_record FROM local_score_operation WHERE counter = 1)",
         }) {
        Office office;
        office.save({ { "1", "7" }, { "2", "7" } });
        EXPECT_FALSE(execute_batch(office.connection, damage)); // the journal is append-only
        ASSERT_TRUE(execute_batch(office.connection, "DROP TRIGGER local_score_operation_no_update"));
        ASSERT_TRUE(execute_batch(office.connection, damage));
        office.competition.memory = std::make_shared<CompetitionMemory>();
        EXPECT_EQ(office.unsettled(), ErrorCode::storage_unavailable);
    }
}
