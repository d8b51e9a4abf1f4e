/*
 * Runs serve_lan_callers in a thread on real sockets and checks that silent strangers keep nobody
 * out, that conversations with one address are limited, and that the host follows its computer to
 * another address. A test connects with call and hands the socket to is_answered, which completes
 * the handshake as a peer and waits for the host's single byte. Moves that the host announces
 * reach the test through promises.
 */
#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <sys/resource.h>

#include <atomic>
#include <future>

#include "lan/LanAddress.h"
#include "lan/LanCallers.h"
#include "support/OfficeNetwork.h"

using namespace std::chrono_literals;

namespace {

Bytes32 const key { 1 };
Bytes32 const roster { 2 };
constexpr std::string_view hello = "trevalon.desktop-draw-lan:1";

// Somebody on the network who calls and says nothing.
class SilentCaller {
public:
    // Binds to the given address before connecting, so that the host sees the call come from
    // there. Port 0 leaves the choice of the port to the system.
    SilentCaller(Ipv4Endpoint const& host, char const* own_address)
        : m_descriptor(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
    {
        sockaddr_in own { .sin_family = AF_INET, .sin_port = 0, .sin_addr = { inet_addr(own_address) }, .sin_zero = {} };
        sockaddr_in other { .sin_family = AF_INET, .sin_port = htons(host.port), .sin_addr = { inet_addr("10.0.0.1") }, .sin_zero = {} };
        EXPECT_EQ(bind(m_descriptor, reinterpret_cast<sockaddr*>(&own), sizeof(own)), 0);
        EXPECT_EQ(connect(m_descriptor, reinterpret_cast<sockaddr*>(&other), sizeof(other)), 0);
    }
    // The vector moves its callers when it grows. The -1 left behind keeps the old object from
    // closing a descriptor that is still in use.
    SilentCaller(SilentCaller&& other)
        : m_descriptor(std::exchange(other.m_descriptor, -1))
    {
    }
    ~SilentCaller() { close(m_descriptor); }

private:
    int m_descriptor;
};

// Answers each caller with one byte.
class LanCallers : public testing::Test {
protected:
    // The stop has to come before the join, as the host serves until it is asked to stop. A thread
    // that is still joinable when destroyed would end the program.
    ~LanCallers()
    {
        stop.request_stop();
        host.join();
    }

    Socket call() const { return Socket::connect(address, 5s, {}).value(); }

    bool is_answered(Socket caller) const
    {
        auto session = LanSession::open(std::move(caller), LanMode::peer, hello, key, roster);
        return session && session->read_frame("answer", 1).has_value();
    }

    // The order of these members matters: the network has to exist before the listener opens on
    // its address, and the thread comes last because it uses all the others.
    OfficeNetwork const network;
    Ipv4Endpoint const address = parse_draw_lan_address("10.0.0.1").value();
    std::stop_source stop;
    Listener listener { Listener::open(address, stop.get_token()).value() };
    std::atomic<int> conversations { 0 };
    std::atomic<int> most_at_once { 0 };
    // Room for two moves, as many as a test causes. A third would throw in at().
    std::array<std::promise<Ipv4Endpoint>, 2> moves;
    std::size_t moved { 0 };
    std::thread host { [&] {
        serve_lan_callers(
            listener, [](Socket caller) { return LanSession::open(std::move(caller), LanMode::host, hello, key, roster); },
            [&](LanSession session) {
                most_at_once = std::max<int>(most_at_once, ++conversations);
                // Holds the conversation open long enough for others to overlap with it; otherwise
                // the limit might never be reached.
                std::this_thread::sleep_for(20ms);
                --conversations;
                EXPECT_TRUE(session.write_frame("answer", Bytes { 1 }, 1));
            },
            [&](Ipv4Endpoint const& next) { moves.at(moved++).set_value(next); });
    } };
};

}

// However many connections somebody opens, and whether he keeps them or goes away again.
TEST_F(LanCallers, LetAColleagueInBesideAThousandStrangers)
{
    rlimit descriptors; // an ordinary account begins with fewer than they need
    getrlimit(RLIMIT_NOFILE, &descriptors);
    descriptors.rlim_cur = descriptors.rlim_max;
    setrlimit(RLIMIT_NOFILE, &descriptors);

    // First the thousand connections stay open during the call, then they have all been closed
    // before it.
    for (bool const stay : { true, false }) {
        std::vector<SilentCaller> strangers;
        for (int i = 0; i < 1000; ++i)
            strangers.emplace_back(address, "10.0.0.1");
        if (!stay)
            strangers.clear();
        EXPECT_TRUE(is_answered(call())); // who waits for longer than three seconds gives up
    }
}

// His line is slow: before he gets to prove himself, many others have called.
TEST_F(LanCallers, CrowdOutNobodyFromAnotherAddress)
{
    // Connected before the strangers, but it says nothing until is_answered opens its session at
    // the end.
    auto colleague = call();
    std::vector<SilentCaller> strangers;
    for (int i = 0; i < 200; ++i)
        strangers.emplace_back(address, "10.0.0.66");
    EXPECT_TRUE(is_answered(call())); // they have all been let in
    EXPECT_TRUE(is_answered(std::move(colleague)));
}

TEST_F(LanCallers, ServeAllOfOneAddressFourAtATime)
{
    std::vector<std::future<bool>> colleagues;
    for (int i = 0; i < 12; ++i)
        colleagues.push_back(std::async(std::launch::async, [&] { return is_answered(call()); }));
    for (auto& colleague : colleagues)
        EXPECT_TRUE(colleague.get());
    // Twelve call at once, so exactly four shows both that the limit is used and that it holds.
    EXPECT_EQ(most_at_once, 4);
}

TEST_F(LanCallers, FindTheHostWhereItsComputerIsNow)
{
    // The host's address disappears and one in another network takes its place, while the listener
    // is running.
    ASSERT_EQ(std::system("ip address del 10.0.0.1/8 dev lo && ip address add 192.168.7.5/24 dev lo"), 0);
    auto const next = moves[0].get_future().get();
    EXPECT_EQ(next.text(), "192.168.7.5:47652");
    EXPECT_TRUE(is_answered(Socket::connect(next, 5s, {}).value()));

    // The office's network was only down for a moment.
    ASSERT_EQ(std::system("ip address add 10.0.0.1/8 dev lo"), 0);
    auto back = moves[1].get_future();
    ASSERT_EQ(back.wait_for(5s), std::future_status::ready);
    EXPECT_EQ(back.get(), address);
    EXPECT_TRUE(is_answered(call()));
}
