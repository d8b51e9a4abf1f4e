/*
 * Checks that a computer refuses bad files as a whole and keeps the journal it had. Most cases
 * take the real operations of another computer, change one thing, seal them again with the proper
 * key and offer them to the receiver. The fingerprint of the receiver's journal, taken before and
 * after, shows that nothing got in. Other tests damage the sealed bytes themselves, use a foreign
 * roster or bring in too many invented computers.
 */
#include <gtest/gtest.h>

#include <functional>

#include "exchange/Office.h"

namespace {

// What a second computer of the office would send, changed by whoever holds the key.
template<typename Operation>
std::vector<Operation> operations_of(OfficeComputer const& computer)
{
    auto competition = computer.open();
    auto const journal = Journal<Operation>::open(competition).value();
    std::vector<Operation> operations;
    // Follows the order of the journal. The tests count on it: after three entries on one
    // computer, index 2 is the latest and index 1 the one before it.
    for (auto const& [_, operation] : journal.log().operations)
        operations.push_back(operation);
    return operations;
}

// Seals with the key of the competition, so that a changed file opens normally and can be refused
// just for what it contains.
template<typename Operation>
Bytes seal(OfficeComputer const& computer, std::vector<Operation> const& operations)
{
    auto competition = computer.open();
    return detail::seal_exchange_file(competition, JournalOf<Operation>::kind, json::write(operations)).value().bytes;
}

// The first change that someone made is refused whole: the computer has what it had.
template<typename Operation>
void expect_refusals(JournalExchange const& journal, ErrorCode refusal, OfficeComputer const& other, OfficeComputer const& own,
    std::map<std::string, std::function<void(std::vector<Operation>&)>> const& changes)
{
    // Equal fingerprints mean equal journals, so one comparison covers all operations that the
    // receiver had.
    auto const before = own.write(journal).file->fingerprint;
    for (auto const& [name, change] : changes) {
        // Read afresh for each case, so that one change does not carry over into the next.
        auto operations = operations_of<Operation>(other);
        change(operations);
        auto const received = own.receive(journal, seal(other, operations));
        ASSERT_FALSE(received) << name;
        EXPECT_EQ(received.error(), refusal) << name;
        EXPECT_EQ(own.write(journal).file->fingerprint, before) << name;
    }
    // The unchanged operations must be accepted at the end. Without this, a file that is refused
    // for some other reason would make every case above pass.
    EXPECT_TRUE(own.receive(journal, seal(other, operations_of<Operation>(other))));
}

// Serves as the id of a competition, pair, judge or computer that none of the journals here knows.
Uuid const unknown { 1, 1 };

}

TEST(ReceivedMarks, MustFitTheRosterTheirScaleAndTheHistory)
{
    OfficeComputer const other;
    OfficeComputer const own;
    // Three entries for the same line give a history with the counters 1, 2 and 3, which the cases
    // on gaps and clocks need.
    for (auto const* mark : { "7", "7.5", "8" })
        EXPECT_EQ(other.enter_mark("Белова", "Орлова Вера", mark), std::nullopt);
    EXPECT_EQ(own.enter_mark("Лаптева", "Орлова Вера", "6"), std::nullopt);
    // Kept for the last case, where a file claims to know more of this computer's marks than it
    // has made.
    auto const own_mark = operations_of<ScoreOperation>(own).front();

    using Marks = std::vector<ScoreOperation>;
    // Points are in thousandths: 7001 is 7.001 and lies between two steps, 10500 is 10.5 and above
    // the scale. A gap leaves out the second entry while the third still builds on it. An unseen
    // entry is one that the clock names but neither side has. In the clock case the third entry
    // says 2 for its own computer, and twice gives the same computer and counter two different
    // marks.
    expect_refusals<ScoreOperation>(mark_exchange, ErrorCode::score_sync_invalid, other, own,
        {
            { "competition", [](Marks& marks) { marks[2].competition_id = unknown; } },
            { "judging", [](Marks& marks) { marks[2].judging_revision_id = unknown; } },
            { "performance", [](Marks& marks) { marks[2].performance_id = unknown; } },
            { "judge", [](Marks& marks) { marks[2].judge_id = unknown; } },
            { "line", [](Marks& marks) { marks[2].element_id = "exercise_99"; } },
            { "step", [](Marks& marks) { marks[2].points_milli = 7001; } },
            { "scale", [](Marks& marks) { marks[2].points_milli = 10500; } },
            { "negative", [](Marks& marks) { marks[2].points_milli = -500; } },
            { "writer", [](Marks& marks) { marks[2].actor_id = unknown; } },
            { "gap", [](Marks& marks) { marks.erase(marks.begin() + 1); } },
            { "unseen", [](Marks& marks) { marks[2].clock[unknown] = 1; } },
            { "clock", [](Marks& marks) { marks[2].clock.begin()->second = 2; } },
            { "twice", [](Marks& marks) { marks.push_back(marks[2]), marks.back().points_milli = 1000; } },
            { "own", [&](Marks& marks) {
                 marks.push_back(own_mark);
                 // The receiver has made one mark, with counter 1. Counter and clock both say 2,
                 // so the operation is consistent in itself and wrong just because its supposed
                 // author never made it.
                 marks.back().counter = marks.back().clock[own_mark.replica_id] = 2;
             } },
        });
}

TEST(ReceivedProtocols, MustFitTheRosterTheirNormsAndTheHistory)
{
    OfficeComputer const other;
    OfficeComputer const own;
    // Three times for the same round, again to get a history of three operations with the latest
    // at index 2.
    for (auto const* seconds : { "51", "52", "53" })
        EXPECT_EQ(other.enter_round("Белова", seconds), std::nullopt);

    using Protocols = std::vector<JumpingOperation>;
    // Returns a reference into the third operation, hence the explicit return type: with a copy
    // the changes below would be lost.
    auto const round = [](Protocols & protocols) -> auto& { return std::get<DesktopResultInput::ShowJumping>(protocols[2].protocol.value.input.protocol); };
    // Some ids exist in the roster but do not belong together, such as the first program, which is
    // not show jumping, or a pair's performance from it. Changed limits no longer agree with the
    // fingerprint of the norms, and a changed fingerprint no longer agrees with the limits. For
    // the last case the second operation is copied and given counter 3, so that two different
    // protocols claim the same number.
    expect_refusals<JumpingOperation>(protocol_exchange, ErrorCode::jumping_sync_invalid, other, own,
        {
            { "program", [](Protocols& protocols) { protocols[2].key.program_id = unknown; } },
            { "other program", [](Protocols& protocols) { protocols[2].key.program_id = *Uuid::parse(walk); } },
            { "performance", [](Protocols& protocols) { protocols[2].key.performance_id = *Uuid::parse(sketched_performance_id("Шаг", "Белова", "Гранит")); } },
            { "judging", [](Protocols& protocols) { protocols[2].key.judging_revision_id = unknown; } },
            { "no norms", [](Protocols& protocols) { protocols[2].protocol.setup.revision = 0; } },
            { "limits", [](Protocols& protocols) { protocols[2].protocol.setup.time_limits = { "999.000" }; } },
            { "fingerprint", [](Protocols& protocols) { protocols[2].protocol.value.setup_fingerprint.back() ^= 1; } },
            { "discipline", [](Protocols& protocols) { protocols[2].protocol.value.input = {}; } },
            { "phases", [&](Protocols& protocols) { round(protocols).phases.push_back({}); } },
            { "time", [&](Protocols& protocols) { round(protocols).phases[0].elapsed = "-1"; } },
            { "gap", [](Protocols& protocols) { protocols.erase(protocols.begin() + 1); } },
            { "unseen", [](Protocols& protocols) { protocols[2].clock[unknown] = 1; } },
            { "twice", [&](Protocols& protocols) { protocols.push_back(protocols[1]), round(protocols).phases[0].elapsed = "1", protocols.back().counter = 3; } },
        });
}

// They would take the numbers that this computer's own marks need to get to the others.
TEST(ReceivedFiles, OfInventedComputersStopNoExchange)
{
    OfficeComputer const other;
    OfficeComputer const own;
    EXPECT_EQ(other.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    // The file alone fills the number of computers allowed. It is refused although the receiver
    // has entered nothing yet, because its own first mark would then find no room.
    EXPECT_EQ(own.receive(mark_exchange, other.marks_of_others(1, most_exchanged_replicas)).error(), ErrorCode::score_sync_export_too_large);
    EXPECT_EQ(own.enter_mark("Белова", "Орлова Вера", "8"), std::nullopt);
    // The mark entered after the refusal still reaches the other computer, which is the point of
    // keeping a place free.
    EXPECT_TRUE(other.receive(mark_exchange, own.write(mark_exchange).file->bytes));
}

TEST(ReceivedFiles, ThatWereDamagedOrAreOfAnotherRosterChangeNothing)
{
    OfficeComputer const other;
    OfficeComputer const own;
    OfficeComputer const stranger(make_roster_package(make_roster(office_sketch), any_code)); // prepared anew
    EXPECT_EQ(other.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    EXPECT_EQ(other.enter_round("Белова", "51"), std::nullopt);
    // Each journal is paired with its own error, so a mix-up between the two kinds would be
    // noticed.
    for (auto const& [journal, refusal] : { std::pair(&mark_exchange, ErrorCode::score_sync_invalid), std::pair(&protocol_exchange, ErrorCode::jumping_sync_invalid) }) {
        auto const file = other.write(*journal).file->bytes;
        // Tries each position from 0 to 60, then every 37th: 97, 134 and so on. The start of the
        // file is covered fully and the rest by samples, to keep the test short.
        for (std::size_t at = 0; at < file.size(); at += at < 60 ? 1 : 37) {
            auto damaged = file;
            damaged[at] ^= 1;
            EXPECT_EQ(own.receive(*journal, damaged).error(), refusal);
            // Cuts the file off before this position; at 0 it is empty.
            EXPECT_EQ(own.receive(*journal, ByteView(file).first(at)).error(), refusal);
        }
        // One byte more than 16 MiB.
        EXPECT_EQ(own.receive(*journal, Bytes((16 << 20) + 1)).error(), refusal);
        EXPECT_EQ(stranger.receive(*journal, file).error(), refusal);
        // Looks at the journal just after all the bad files, so a single operation that slipped
        // through would show here.
        EXPECT_EQ(own.write(*journal).operation_count, 0);
        EXPECT_EQ(own.receive(*journal, file).value(), 1);
        // The same file again is no error. The answer counts new operations, and there are none
        // left.
        EXPECT_EQ(own.receive(*journal, file).value(), 0);
    }
}
