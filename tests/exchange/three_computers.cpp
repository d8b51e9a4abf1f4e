/*
 * Lets three computers enter, exchange and decide in random order, and checks that they end with
 * the same journals. Steps are drawn from a seeded generator; exchanges go by file or over
 * connected sockets, and some are cut off midway. Afterwards everything is exchanged, and the
 * remaining conflicts are settled one by one until none is left. The later tests fix single rules
 * by hand: which decisions are outdated, and who may delete a mark.
 */
#include <gtest/gtest.h>

#include <future>
#include <random>

#include "exchange/LanExchange.h"
#include "exchange/Office.h"
#include "support/ConnectedSockets.h"

namespace {

// Three computers and the generator that drives them. A test run is named by its seed, which helps
// to repeat a failure.
struct ThreeComputers {
    explicit ThreeComputers(std::uint32_t seed)
        : random(seed)
    {
    }

    std::array<OfficeComputer, 3> office;
    std::mt19937 random;

    // Gives 0 up to limit - 1, so the limit must not be 0.
    std::size_t below(std::size_t limit) { return random() % limit; }

    void enter_something(OfficeComputer const& computer)
    {
        auto const* rider = below(2) ? "Белова" : "Лаптева";
        if (below(2)) {
            // One time in eight the mark is taken away, otherwise it is a whole number from 0 to
            // 10. A refusal is fine when the line has an open conflict, which has to be decided
            // first.
            auto const refusal = computer.enter_mark(rider, std::array { "Ким Олег", "Орлова Вера", "Ершов Пётр" }[below(3)], below(8) ? std::optional(std::to_string(below(11))) : std::nullopt);
            ASSERT_TRUE(!refusal || refusal == ErrorCode::score_sync_pending);
        } else {
            // Between 40 and 59 seconds.
            auto const refusal = computer.enter_round(rider, std::to_string(40 + below(20)));
            ASSERT_TRUE(!refusal || refusal == ErrorCode::jumping_sync_pending);
        }
    }

    // Answers whether both computers have seen it through.
    static bool exchange(OfficeComputer const& host, OfficeComputer const& peer, JournalExchange const& journal, std::optional<std::chrono::microseconds> until_cut = {})
    {
        // Must outlive both tasks, which take their ends from it. They run in two threads because
        // each side waits for the other.
        ConnectedSockets connection;
        auto host_end = std::async(std::launch::async, [&] { return exchange_journals(std::move(connection.host), LanMode::host, journal, *host.handle, [](auto) {}).has_value(); });
        auto peer_end = std::async(std::launch::async, [&] { return exchange_journals(std::move(connection.peer), LanMode::peer, journal, *peer.handle, [](auto) {}).has_value(); });
        if (until_cut) {
            std::this_thread::sleep_for(*until_cut);
            // Stops the peer alone. The host has to notice by itself that the other end has gone.
            connection.stop_peer.request_stop();
        }
        bool const host_is_content = host_end.get();
        // The result of the peer is fetched first, so that it is waited for even when the host has
        // failed.
        return peer_end.get() && host_is_content;
    }

    void exchange_all(JournalExchange const& journal)
    {
        // The first meeting joins 0 and 1, the second brings in 2. By then 1 lacks what came from
        // 2, so it meets 0 once more.
        for (auto [host, peer] : { std::pair(0, 1), std::pair(0, 2), std::pair(0, 1) })
            EXPECT_TRUE(exchange(office[host], office[peer], journal));
        for (auto const& computer : office)
            EXPECT_EQ(computer.write(journal).file->fingerprint, office[0].write(journal).file->fingerprint);
    }

    // One of the values that a cell or a performance has somewhere.
    void decide_something(OfficeComputer const& computer)
    {
        // Settles the first conflicted mark and leaves it at that. Protocols get their turn just
        // when no mark is in conflict, and then all rows are decided.
        for (auto const& cell : computer.review().cells) {
            if (cell.conflicted)
                return settle(computer, cell);
        }
        auto competition = computer.open();
        auto const status = read_jumping_sync_status(competition, route).value();
        for (auto const& row : status.rows) {
            // Loaded again for each row, so that the expected revision is that of the present
            // result, or 0 where there is none.
            auto const view = load_desktop_results(competition, route).value();
            auto const result = std::ranges::find(view.rows, row.performance_id, &DesktopResultRow::performance_id);
            DesktopJumpingSyncConfirm const choice { row.token, row.variants[below(row.variants.size())].operation_id, result->current ? result->current->revision : 0, 1, "Анна", "Сверено" };
            ASSERT_TRUE(confirm_jumping_sync_selection(competition, route, row.performance_id, choice));
        }
    }

    void settle(OfficeComputer const& computer, DesktopScoreCell const& cell)
    {
        // A version can be empty, which means that somebody took the mark away. Choosing it passes
        // on the deletion.
        auto const mark = cell.versions[below(cell.versions.size())];
        auto competition = computer.open();
        ASSERT_TRUE(resolve_score_sync_conflicts(competition, { cell.program_id, cell.performance_id, cell.assignment_id, cell.element_id, cell.revision, mark ? std::optional(mark->to_string()) : std::nullopt }));
    }

    // What the computers disagree on, as one of them shows it.
    static auto differences(OfficeComputer const& computer)
    {
        // Sorted by performance, judge and line, so the maps of two computers can be compared
        // directly. Cells without a conflict are left out, since they depend on what was entered
        // on that computer.
        std::map<std::tuple<std::string, std::string, std::string>, std::vector<std::optional<Decimal>>> differences;
        for (auto const& cell : computer.review().cells) {
            if (cell.conflicted)
                differences[{ cell.performance_id, cell.assignment_id, cell.element_id }] = cell.versions;
        }
        return differences;
    }
};

}

TEST(ThreeComputers, ComeToTheSameJournalsWhateverTheOrder)
{
    std::size_t cuts = 0;
    std::size_t decisions = 0;
    for (std::uint32_t seed = 0; seed < 25; ++seed) {
        ThreeComputers three(seed);
        // The number of operations last seen, for each computer and journal. It starts at 0.
        std::map<std::pair<OfficeComputer const*, JournalExchange const*>, std::uint64_t> known;
        for (int step = 0; step < 80; ++step) {
            auto const first = three.below(3);
            auto const& one = three.office[first];
            // Adds 1 or 2 and wraps around, so it is another computer each time: from 2 it goes to
            // 0 or 1.
            auto const& other = three.office[(first + 1 + three.below(2)) % 3];
            auto const& journal = *std::array { &mark_exchange, &protocol_exchange }[three.below(2)];
            // Half of the steps, 4 to 7, enter something; the other four kinds come up once in
            // eight each.
            switch (three.below(8)) {
            case 0:
                ASSERT_TRUE(one.receive(journal, other.write(journal).file->bytes));
                break;
            case 1:
                ASSERT_TRUE(three.exchange(one, other, journal));
                break;
            case 2:
                // Cuts after 0 to 3999 microseconds. It counts as a cut when at least one side did
                // not finish, as a quick exchange can be through before.
                cuts += !three.exchange(one, other, journal, std::chrono::microseconds(three.below(4000)));
                break;
            case 3:
                three.decide_something(one);
                break;
            default:
                three.enter_something(one);
            }
            for (auto const* computer : { &one, &other }) {
                auto const [file, count] = computer->write(journal);
                auto& before = known[{ computer, &journal }];
                // A journal may grow or stay but not lose operations, not even after a cut
                // exchange.
                ASSERT_GE(count, before);
                before = count;
                // What the commands have just saved is in it.
                auto competition = computer->open();
                // Compares the handle for exchanges with a freshly opened one for commands, which
                // must both see the same state.
                ASSERT_EQ(file->fingerprint, journal.write(competition).value().file->fingerprint);
            }
        }

        three.exchange_all(protocol_exchange);
        three.exchange_all(mark_exchange);
        while (true) {
            auto const differences = three.differences(three.office[0]);
            // With equal journals, each computer has to show the same conflicts with the same
            // versions.
            for (auto const& computer : three.office)
                ASSERT_EQ(three.differences(computer), differences);
            if (differences.empty())
                break;
            // There is at least one conflicted mark here, so this settles a mark, on whichever
            // computer is drawn.
            three.decide_something(three.office[three.below(3)]);
            three.exchange_all(mark_exchange);
            // One decision removes exactly one conflict and creates none. That also makes the loop
            // end.
            ASSERT_EQ(three.differences(three.office[0]).size(), differences.size() - 1);
            ++decisions;
        }
    }
    // About 250 of the 2000 steps try a cut, so 50 is a low bar. It makes sure that the test
    // really met broken exchanges.
    EXPECT_GT(cuts, 50);
    EXPECT_GT(decisions, 5); // 17 on average: how far a cut exchange gets is chance
}

TEST(ThreeComputers, AcceptNoDecisionOnWhatHasChanged)
{
    ThreeComputers three(0);
    auto& office = three.office;
    // The comma is read like a point, so the first and the third mark are equal and two versions
    // remain out of three.
    for (auto const& [computer, mark] : { std::pair(0, "7.5"), std::pair(1, "8"), std::pair(2, "7,5") })
        EXPECT_EQ(office[computer].enter_mark("Белова", "Орлова Вера", mark), std::nullopt);
    three.exchange_all(mark_exchange);
    for (auto const& computer : office) {
        auto const cells = computer.review().cells;
        ASSERT_EQ(cells.size(), 1);
        EXPECT_EQ(json::write(cells[0].versions), R"(["7.500","8.000"])");
        EXPECT_EQ(computer.enter_mark("Белова", "Орлова Вера", "6"), ErrorCode::score_sync_pending);
    }
    // Taken before the decision of the second computer, so its revision is outdated once that
    // decision arrives.
    auto const stale = office[2].review().cells[0];
    three.settle(office[1], office[1].review().cells[0]);
    three.exchange_all(mark_exchange);
    auto competition = office[2].open();
    // The chosen mark is one of the old versions and would have been valid before. The revision
    // alone causes the refusal.
    EXPECT_EQ(resolve_score_sync_conflicts(competition, { stale.program_id, stale.performance_id, stale.assignment_id, stale.element_id, stale.revision, "8" }).error(), ErrorCode::score_sync_stale);
}

namespace {

// A decision on the only difference that a computer shows.
Result<DesktopScoreSyncState> decide(OfficeComputer const& computer, std::optional<std::string> mark)
{
    // Throws when there is no cell. The revision is read just before the decision, so a refusal as
    // stale has a different cause than a change in between.
    auto const cell = computer.review().cells.at(0);
    auto competition = computer.open();
    return resolve_score_sync_conflicts(competition, { cell.program_id, cell.performance_id, cell.assignment_id, cell.element_id, cell.revision, std::move(mark) });
}

}

TEST(ThreeComputers, DeleteNoMarkThatTheyHaveNotEnteredYet)
{
    OfficeComputer const anna;
    OfficeComputer const vera;
    // Passes files in both directions, so that each side has everything afterwards.
    auto const exchange = [&] {
        EXPECT_TRUE(anna.receive(mark_exchange, vera.write(mark_exchange).file->bytes));
        EXPECT_TRUE(vera.receive(mark_exchange, anna.write(mark_exchange).file->bytes));
    };
    EXPECT_EQ(vera.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    exchange();
    // First without any sheet on this computer, then with one whose line is empty. Neither counts
    // as having entered a mark, so neither allows a deletion.
    for (bool const has_sheet : { false, true }) {
        if (has_sheet) {
            EXPECT_EQ(anna.enter_mark("Белова", "Орлова Вера", {}), std::nullopt);
        }
        EXPECT_FALSE(anna.review().cells.at(0).local_mark.has_value());
        EXPECT_EQ(decide(anna, {}).error(), ErrorCode::score_sync_stale);
    }

    // What the judge's sheet says gets through without the wrong mark being saved.
    EXPECT_EQ(anna.enter_mark("Белова", "Орлова Вера", "8"), std::nullopt);
    // Her own 8 does not become a version by being entered; the cell still shows the 7 of the
    // other computer until she decides.
    EXPECT_EQ(json::write(anna.review().cells.at(0).versions), R"(["7.000"])");
    EXPECT_TRUE(decide(anna, "8").value().cells.empty());
    exchange();
    EXPECT_EQ(json::write(vera.review().cells.at(0).versions), R"(["8.000"])");

    // Whoever has entered a mark may take it away, also from the others.
    EXPECT_EQ(vera.enter_mark("Белова", "Орлова Вера", "8"), std::nullopt);
    EXPECT_EQ(vera.enter_mark("Белова", "Орлова Вера", {}), std::nullopt);
    exchange();
    EXPECT_TRUE(decide(anna, "8"));
    exchange();
    auto const deleted = vera.review().cells.at(0).local_mark;
    // Two levels: the outer one says that something was entered here, the inner one that it is
    // empty now. Just this combination lets the deletion below through.
    EXPECT_TRUE(deleted && !*deleted);
    EXPECT_TRUE(decide(vera, {}).value().cells.empty());
}

// The decision is no entry: what they have decided for is not theirs to take away.
TEST(ThreeComputers, DeleteNoMarkForWhichTheyHaveDecided)
{
    OfficeComputer const anna;
    OfficeComputer const vera;
    OfficeComputer const oleg;
    for (auto const& [computer, mark] : { std::pair(&anna, "7"), std::pair(&vera, "8") }) {
        EXPECT_EQ(computer->enter_mark("Белова", "Орлова Вера", mark), std::nullopt);
        // Receives both marks and enters none, so there is a conflict in which this computer has
        // no part.
        EXPECT_TRUE(oleg.receive(mark_exchange, computer->write(mark_exchange).file->bytes));
    }
    // An empty line is saved in spite of the conflict, whereas a real mark would be refused as
    // pending.
    EXPECT_EQ(oleg.enter_mark("Белова", "Орлова Вера", {}), std::nullopt);
    // The decision is accepted but the cell stays listed, as this computer's own sheet still has
    // no mark.
    EXPECT_FALSE(decide(oleg, "8").value().cells.at(0).local_mark.has_value());
    EXPECT_EQ(decide(oleg, {}).error(), ErrorCode::score_sync_stale);
}
