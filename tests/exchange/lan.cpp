/*
 * Runs real exchanges between two computers over a test network and watches them through their
 * status. A host waits at a fixed address, a peer calls it, and from then on marks entered on
 * either side should reach the other without further calls. Since the exchanges work in the
 * background, the tests poll for a state or a message with a time limit. The cases cover normal
 * work, a foreign roster, journals that are too large, stalled callers and lack of memory.
 */
#include <gtest/gtest.h>

#include <future>

#include "exchange/LanExchange.h"
#include "exchange/WebExchange.h"
#include "exchange/Office.h"
#include "lan/LanAddress.h"
#include "support/OfficeNetwork.h"

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;
using enum DesktopScoreLanState;

// Used by both sides: the host listens here and the peer connects to it, so two hosts cannot be
// open at once.
Ipv4Endpoint const host_address { { 10, 0, 0, 1 }, 47651 };

// The order of the members matters: the exchanges come last and are therefore destroyed first,
// while the computers whose handles they use still exist.
class ExchangeOverTheNetwork : public testing::Test {
protected:
    OfficeNetwork const network;
    OfficeComputer office;
    OfficeComputer anna;
    LanExchange host { mark_exchange };
    LanExchange peer { mark_exchange };

    // Asks at once and then every 5 ms. There is no last look after the time is up, and with a
    // limit of zero the condition is not asked at all.
    static bool within(std::chrono::milliseconds longest, auto const& condition)
    {
        for (auto const end = Clock::now() + longest; Clock::now() < end; std::this_thread::sleep_for(5ms)) {
            if (condition())
                return true;
        }
        return false;
    }
    // Sees a state just when it lasts until the next poll, so a state that passes within a few
    // milliseconds can be missed.
    static bool becomes(LanExchange const& exchange, DesktopScoreLanState state, std::chrono::milliseconds longest = 10s)
    {
        return within(longest, [&] { return exchange.status().state == state; });
    }
};

}

TEST_F(ExchangeOverTheNetwork, BringsEveryNewMarkToTheOtherComputer)
{
    // The peer is there first, and goes on asking.
    EXPECT_EQ(peer.start(*anna.handle, LanMode::peer, host_address).value(), (DesktopScoreLanStatus { .mode = LanMode::peer, .address = "10.0.0.1:47651", .state = Connecting }));
    // No host listens yet. The peer is not started again after this, so the later Connected shows
    // that it keeps trying by itself.
    EXPECT_TRUE(becomes(peer, Unavailable));
    EXPECT_EQ(peer.status().message, "Ведущий недоступен. Обмен возобновится после восстановления связи.");
    EXPECT_EQ(host.start(*office.handle, LanMode::host, host_address).value().state, Waiting);
    EXPECT_TRUE(becomes(peer, Connected));
    EXPECT_TRUE(becomes(host, Connected));
    EXPECT_EQ(peer.status().message, std::nullopt);
    EXPECT_EQ(host.start(*office.handle, LanMode::host, host_address).error().message, "Сначала остановите текущий обмен по локальной сети.");
    // A different object, so it is not stopped by the check for a running exchange but by the
    // address, which the first host holds.
    LanExchange second { mark_exchange };
    EXPECT_EQ(second.start(*anna.handle, LanMode::host, host_address).error().message, "Не удалось открыть обмен на этом адресе. Проверьте IPv4 компьютера и порт 47651.");

    for (int round = 1; round <= 3; ++round) {
        EXPECT_EQ(office.enter_mark("Белова", "Орлова Вера", std::to_string(round)), std::nullopt);
        EXPECT_EQ(anna.enter_mark("Лаптева", "Ким Олег", std::to_string(round)), std::nullopt);
        // Each round adds one mark per side, so both journals must reach 2, 4 and then 6
        // operations. Waiting here keeps the rounds apart, so the marks arrive one after another.
        EXPECT_TRUE(within(10s, [&] { return office.write(mark_exchange).operation_count == 2u * round && anna.write(mark_exchange).operation_count == 2u * round; }));
    }
    EXPECT_TRUE(within(10s, [&] { return peer.status().received == 3; }));
    // Three marks came from the office, in three separate rounds, and each raised the revision by
    // one.
    EXPECT_EQ(peer.status().revision, 3);

    EXPECT_TRUE(peer.stop());
    // Stopping sets the status back to its defaults except for the revision, and the next start
    // goes on from that number.
    EXPECT_EQ(peer.status(), (DesktopScoreLanStatus { .revision = 3 }));
    EXPECT_TRUE(becomes(host, Waiting)); // after five seconds of silence
    EXPECT_EQ(peer.start(*anna.handle, LanMode::peer, host_address).value().revision, 3);
}

TEST_F(ExchangeOverTheNetwork, TellsWhyItFails)
{
    // The same sketch packed a second time: names and pairs are equal, yet the two computers must
    // not recognise each other.
    OfficeComputer const stranger(make_roster_package(make_roster(office_sketch), any_code));
    EXPECT_TRUE(host.start(*office.handle, LanMode::host, host_address));
    EXPECT_TRUE(peer.start(*stranger.handle, LanMode::peer, host_address));
    EXPECT_TRUE(becomes(peer, Unavailable));
    EXPECT_TRUE(becomes(host, Unavailable));
    EXPECT_EQ(peer.status().message, "Не удалось подтвердить второе устройство. Откройте один и тот же файл состава на обоих компьютерах.");
    EXPECT_EQ(host.status().message, "Второе устройство прервало подключение. Проверьте, что на обоих компьютерах открыт один и тот же файл состава.");
}

TEST_F(ExchangeOverTheNetwork, SaysOnBothSidesThatTheMarksAreTooManyAndRests)
{
    // Starts two exchanges of its own, which hide those of the fixture, and expects the same
    // message on both sides. They go on running for the given rest before they are destroyed.
    auto const expect_reason = [&](JournalExchange const& of_host, JournalExchange const& of_peer, std::chrono::milliseconds rest = 0ms) {
        LanExchange host { of_host };
        LanExchange peer { of_peer };
        EXPECT_TRUE(host.start(*office.handle, LanMode::host, host_address));
        EXPECT_TRUE(peer.start(*anna.handle, LanMode::peer, host_address));
        for (auto const* side : { &host, &peer })
            EXPECT_TRUE(within(10s, [&] { return side->status().message == "Журнал слишком велик для одного файла обмена. Локальный ввод доступен."; }));
        std::this_thread::sleep_for(rest);
    };
    EXPECT_EQ(office.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    EXPECT_TRUE(anna.receive(mark_exchange, office.marks_of_others(1, 40)));
    // Neither side has too many by itself: anna holds 40 marks, the office 41 with its own.
    // Together they would have 81, each from a different computer.
    EXPECT_TRUE(office.receive(mark_exchange, office.marks_of_others(41, 80)));
    // Static, so that the lambda needs no capture, and atomic, because the exchange counts in the
    // background while the test reads.
    static std::atomic<int> exchanges = 0;
    auto counted = mark_exchange;
    counted.write = [](OpenCompetition& competition) { return ++exchanges, mark_exchange.write(competition); };
    // The 1.5 seconds give the peer time to try again. A count of 1 shows that it did not.
    expect_reason(mark_exchange, counted, 1500ms);
    EXPECT_EQ(exchanges, 1);

    // Here the journal cannot be written in the first place. Each side gets this failure once, and
    // the other must learn of it too.
    auto full = mark_exchange;
    full.write = [](OpenCompetition&) -> Result<JournalExchange::Written> { return fail(ErrorCode::score_sync_export_too_large); };
    expect_reason(full, mark_exchange);
    expect_reason(mark_exchange, full);
}

TEST_F(ExchangeOverTheNetwork, IsHeldUpByNobodyWhoIsSilentOrSlow)
{
    EXPECT_TRUE(host.start(*office.handle, LanMode::host, host_address));
    auto const call_host = [] { return Socket::connect(host_address, 1s, {}).value(); };
    // Kept in a variable, as the connection would otherwise close at once and hold up nobody.
    auto const silent = call_host();
    // One proves who he is, and then says nothing for twenty seconds.
    auto const package_digest = anna.open().package_digest().value();
    auto const session = LanSession::open(call_host(), LanMode::peer, mark_exchange.lan_hello, anna.handle->key(), package_digest);
    EXPECT_TRUE(session);
    // Sends the greeting one byte every 100 ms. Its own deadline of a minute keeps it from giving
    // up early, and the stop token ends the pause when the test is over.
    std::jthread const dripping([slow = call_host()](std::stop_token const& stop) mutable {
        slow.set_deadline(Clock::now() + 1min);
        for (auto const& byte : bytes_of(mark_exchange.lan_hello)) {
            if (!slow.write({ &byte, 1 }) || !sleep_unless_stopped(stop, 100ms))
                return;
        }
    });

    EXPECT_TRUE(peer.start(*anna.handle, LanMode::peer, host_address));
    EXPECT_TRUE(becomes(peer, Connected, 2s));
    // The clock starts before the mark is entered, so stopping both sides has to be quick even
    // when an exchange of the new mark has just begun.
    auto const begin = Clock::now();
    EXPECT_EQ(office.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    EXPECT_TRUE(host.stop());
    EXPECT_TRUE(peer.stop());
    EXPECT_LT(Clock::now() - begin, 1s);
}

// Each exchange is short of memory the first time that it has to write its journal.
TEST_F(ExchangeOverTheNetwork, GoesOnAfterAShortageOfMemory)
{
    // Counted per thread, so an exchange that works in a thread of its own fails at its first
    // journal and succeeds from the second on.
    static thread_local int journals = 0;
    auto scarce = mark_exchange;
    scarce.write = [](OpenCompetition& competition) { return journals++ == 0 ? throw std::bad_alloc() : mark_exchange.write(competition); };
    // This one fails every time, so the exchange with the site is expected to become unavailable
    // and still to stop properly.
    scarce.write_for_service = [](OpenCompetition&) -> Result<std::string> { throw std::bad_alloc(); };

    EXPECT_TRUE(host.start(*office.handle, LanMode::host, host_address));
    LanExchange exchange { scarce };
    EXPECT_TRUE(exchange.start(*anna.handle, LanMode::peer, host_address));
    EXPECT_TRUE(becomes(exchange, Unavailable));
    EXPECT_TRUE(becomes(exchange, Connected));

    HttpsClient const https;
    WebExchange with_site { scarce };
    EXPECT_TRUE(with_site.start(*anna.handle, https, "https://localhost", "tvscore_" + std::string(43, 'A')));
    EXPECT_TRUE(within(10s, [&] { return with_site.status().state == WebExchangeState::Unavailable; }));
    EXPECT_TRUE(with_site.stop());
}
