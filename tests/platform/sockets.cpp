/*
 * Runs sockets against real TCP connections to pin how long their calls may wait and which error
 * ends them: a passed deadline, a stop request or a partner that is gone. Where both ends have to
 * act at once, one of them runs in a thread of its own. Most deadlines are far longer than the
 * test should take, so that a fault shows as an error instead of a hang.
 */
#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <atomic>
#include <bit>
#include <thread>

#include "base/BackgroundJob.h"
#include "support/ConnectedSockets.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

TEST(Sockets, MoveMoreThanTheSystemTakesAtOnce)
{
    ConnectedSockets ends;
    Bytes sent(8 << 20);
    // The values depend on the position, for example 0 at 15, 1 at 16 and 39 at 100, so lost or
    // swapped bytes show up in the comparison.
    for (std::size_t i = 0; i < sent.size(); ++i)
        sent[i] = static_cast<std::uint8_t>(i * i >> 8);
    // The write needs its own thread: it may not finish before the other end has read some of the
    // 8 MiB.
    std::thread sender([&] {
        ends.peer.set_deadline(Clock::now() + 1min);
        EXPECT_TRUE(ends.peer.write(sent));
    });
    Bytes received(sent.size());
    ends.host.set_deadline(Clock::now() + 1min);
    EXPECT_TRUE(ends.host.read(received));
    sender.join();
    EXPECT_EQ(received, sent);
}

TEST(Sockets, ADrippingPartnerDoesNotPutTheDeadlineOff)
{
    ConnectedSockets ends;
    // Declared after the sockets, so it is stopped and joined before they are destroyed.
    std::jthread dripping([&](std::stop_token stop) {
        ends.peer.set_deadline(Clock::now() + 1min);
        while (!stop.stop_requested()) {
            EXPECT_TRUE(ends.peer.write(Bytes { 1 }));
            std::this_thread::sleep_for(10ms);
        }
    });
    Bytes buffer(1 << 20);
    auto const start = Clock::now();
    // About 20 bytes arrive in this time, far from the 1 MiB wanted. If each byte restarted the
    // wait, the read would go on.
    ends.host.set_deadline(start + 200ms);
    EXPECT_EQ(ends.host.read(buffer).error(), SocketError::timed_out);
    EXPECT_GE(Clock::now() - start, 200ms);
    EXPECT_LT(Clock::now() - start, 1s);
    // What is there already comes too late all the same.
    EXPECT_EQ(ends.host.read({ buffer.data(), 1 }).error(), SocketError::timed_out);
}

TEST(Sockets, ARequestToStopBreaksOffWhateverTheyWaitFor)
{
    // A listener that was never asked to accept, with room for one caller.
    auto const endpoint = unused_endpoint();
    sockaddr_in const address { .sin_family = AF_INET, .sin_port = htons(endpoint.port), .sin_addr = std::bit_cast<in_addr>(endpoint.address), .sin_zero = {} };
    auto const silent = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(bind(silent, reinterpret_cast<sockaddr const*>(&address), sizeof(address)) | listen(silent, 0), 0);
    // Takes the one free place and must stay open to the end of the test, so that later callers
    // are left waiting.
    auto const first = Socket::connect(endpoint, 1s, {});
    EXPECT_EQ(Socket::connect(endpoint, 100ms, {}).error(), SocketError::timed_out);

    ConnectedSockets mute;
    ConnectedSockets deaf;
    mute.host.set_deadline(Clock::now() + 1h);
    deaf.peer.set_deadline(Clock::now() + 1h);
    Bytes buffer(1);
    Bytes const endless(64 << 20);
    std::stop_source stop;
    std::atomic<int> stopped { 0 };
    // Adds 1 for a call that failed with stopped and 0 for any other outcome; the counter is
    // atomic because four threads use it.
    auto const count = [&](auto const& result) { stopped += !result && result.error() == SocketError::stopped; };
    std::thread waiting[] {
        std::thread([&] { count(Socket::connect(endpoint, 1h, stop.get_token())); }),
        std::thread([&] { count(mute.listener.accept(1h)); }),
        std::thread([&] { count(mute.host.read(buffer)); }),
        std::thread([&] { count(deaf.peer.write(endless)); }),
    };
    // Gives the threads time to reach their waits, so that the requests interrupt them there.
    std::this_thread::sleep_for(100ms);
    auto const start = Clock::now();
    stop.request_stop();
    // This one request has to end both the accept and the read on the mute pair.
    mute.stop_host.request_stop();
    deaf.stop_peer.request_stop();
    for (auto& thread : waiting)
        thread.join();
    EXPECT_LT(Clock::now() - start, 200ms);
    EXPECT_EQ(stopped, 4);
    EXPECT_EQ(Socket::connect(endpoint, 1h, stop.get_token()).error(), SocketError::stopped);
    close(silent);
}

TEST(Sockets, TellHowAPartnerIsGone)
{
    std::optional<ConnectedSockets> ends(std::in_place);
    auto const endpoint = ends->listener.endpoint();
    EXPECT_FALSE(Listener::open(endpoint, {}));
    // One byte more than the partner sends, so the read is still unfinished when the connection
    // ends.
    Bytes buffer(2);
    ends->host.set_deadline(Clock::now() + 1min);
    ends->peer.set_deadline(Clock::now() + 1min);
    EXPECT_TRUE(ends->peer.write(Bytes { 1 }));
    {
        auto const leaving = std::move(ends->peer);
    }
    EXPECT_EQ(ends->host.read(buffer).error(), SocketError::ended);
    // The system still takes these bytes; the closed partner answers them with a reset, which
    // makes the next write fail.
    EXPECT_TRUE(ends->host.write(buffer));
    std::this_thread::sleep_for(10ms);
    EXPECT_EQ(ends->host.write(buffer).error(), SocketError::disconnected);

    ends.reset();
    EXPECT_EQ(Socket::connect(endpoint, 1s, {}).error(), SocketError::disconnected);
    EXPECT_TRUE(Listener::open(endpoint, {})) << "the port must be free again at once";
}

TEST(Sockets, AListenerOutlivesAShortageOfDescriptors)
{
    ConnectedSockets ends;
    EXPECT_EQ(ends.listener.accept(1ms).value(), std::nullopt);
    sleep_unless_stopped({}, 1ms); // a sanitizer needs descriptors where it sees a class for the first time

    auto const caller = Socket::connect(ends.listener.endpoint(), 1s, {});
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    // dup returns the lowest free number. If that is 9, then 0 to 8 are taken, and a limit of 9
    // allows no further descriptor.
    auto const next_descriptor = dup(0);
    close(next_descriptor);
    rlimit const none { static_cast<rlim_t>(next_descriptor), usual.rlim_max };
    setrlimit(RLIMIT_NOFILE, &none);
    auto const start = Clock::now();
    auto const refused = ends.listener.accept(50ms);
    setrlimit(RLIMIT_NOFILE, &usual);
    EXPECT_TRUE(refused && !*refused);
    EXPECT_GE(Clock::now() - start, 50ms) << "the caller who still waits must not keep the listener busy";
    EXPECT_TRUE(ends.listener.accept(1s).value());
}
