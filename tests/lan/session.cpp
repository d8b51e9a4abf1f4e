/*
 * Lets the two ends of a LAN session talk over connected sockets and checks the handshake, the
 * frames, the refusals and the time limits. The peer speaks first with the hello and 32 bytes, the
 * host answers with 32 bytes and its proof, and the peer's proof completes the handshake; after
 * that come sealed records with their length in front. Each seal is bound to the transcript of the
 * greeting and to a label. The host mostly runs in a future whose outcome describe turns into
 * text, while the other end is either the real peer or a ScriptedPartner that can also send what a
 * real one would not.
 */
#include <gtest/gtest.h>

#include <future>

#include "lan/DrawExchange.h"
#include "platform/Sealing.h"
#include "support/ConnectedSockets.h"

using namespace std::chrono_literals;

static Bytes32 const key { 1 };
static Bytes32 const roster { 2 };
static std::string const hello = "trevalon.desktop-draw-lan:1";

static std::string describe(LanError const& error)
{
    // The texts stand in the order of the LanRefusal values, so a change of that order has to be
    // made here too.
    if (auto const* refusal = std::get_if<LanRefusal>(&error))
        return std::array { "unauthenticated", "malformed", "distrusted" }.at(static_cast<std::size_t>(*refusal));
    if (auto const* failure = std::get_if<WorkspaceError>(&error))
        return std::string(error_code_name(failure->code));
    switch (std::get<SocketError>(error)) {
    case SocketError::timed_out:
        return "timed out";
    case SocketError::stopped:
        return "stopped";
    default:
        return "broken";
    }
}

// For a LanError the plain function above is preferred to this template, so the inner call does
// not come back here.
static std::string describe(auto const& result)
{
    return result ? "ok" : describe(result.error());
}

// Turning the request round shows that the reply was made from it and is not an echo; "fail" takes
// the way of a request without an answer.
static Result<Bytes> reply_backwards(ByteView request)
{
    if (text_of(request) == "fail")
        return fail(ErrorCode::draw_unavailable);
    return Bytes(request.rbegin(), request.rend());
}

// A failed handshake returns from TRY with its error, and the request handler is not called.
static Result<void, LanError> serve(Socket socket, Bytes32 const& own_key = key, Bytes32 const& own_roster = roster)
{
    return serve_draw_request_as_host(TRY(LanSession::open(std::move(socket), LanMode::host, hello, own_key, own_roster)), reply_backwards);
}

static Result<Bytes, LanError> ask(Socket socket)
{
    return exchange_draw_request_as_peer(TRY(LanSession::open(std::move(socket), LanMode::peer, hello, key, roster)), bytes_of("request"));
}

// The partner of one end, written from the description of the wire alone.
struct ScriptedPartner {
    // Refers to the test's own socket, which has to outlive the partner. Moving out of it and
    // dropping the result is how a case hangs up.
    Socket& socket;
    Bytes transcript {};

    void send(ByteView bytes) { EXPECT_TRUE(socket.write(bytes)); }
    Bytes receive(std::size_t size)
    {
        Bytes bytes(size);
        EXPECT_TRUE(socket.read(bytes));
        return bytes;
    }
    // The label is part of the binding, so a record sealed for one purpose does not open where
    // another is expected.
    Bytes seal(std::string_view label, ByteView record) { return seal_record(key, join_bytes(transcript, label), record).value(); }

    void greet_as_peer()
    {
        // A limit for the test itself: a host that does not answer makes it fail instead of
        // hanging.
        socket.set_deadline(std::chrono::steady_clock::now() + 1min);
        send(join_bytes(hello, Bytes32 { 7 }));
        // The roster is part of the transcript but is not sent. Ends with different rosters
        // therefore only notice when a proof does not open.
        transcript = join_bytes(hello, roster, Bytes32 { 7 }, receive(32));
        // A proof is the single byte 1, which sealing lengthens by 29 bytes to 30.
        EXPECT_EQ(open_sealed_record(key, join_bytes(transcript, "host-proof"), receive(30)).value(), Bytes { 1 });
    }
};

TEST(LanSession, CarriesOneRequestAndItsReply)
{
    ConnectedSockets ends;
    auto host = std::async([&] { return serve(std::move(ends.host)); });
    auto const reply = ask(std::move(ends.peer));
    EXPECT_EQ(text_of(reply.value()), "tseuqer");
    EXPECT_EQ(describe(host.get()), "ok");
}

TEST(LanSession, SpeaksTheWireToTheByte)
{
    ConnectedSockets ends;
    auto host = std::async([&] { return serve(std::move(ends.host)); });
    ScriptedPartner peer { ends.peer };
    peer.greet_as_peer();
    peer.send(peer.seal("peer-proof", Bytes { 1 }));
    // The length counts the sealed record: three bytes of "abc" and 29 of sealing make 32. The
    // reply below shows that it is sent with the highest byte first.
    peer.send(join_bytes(std::uint32_t { 32 }, peer.seal("draw-request", bytes_of("abc"))));
    EXPECT_EQ(peer.receive(4), (Bytes { 0, 0, 0, 32 }));
    EXPECT_EQ(text_of(open_sealed_record(key, join_bytes(peer.transcript, "draw-reply"), peer.receive(32)).value()), "cba");
    EXPECT_EQ(describe(host.get()), "ok");
}

TEST(LanSession, RefusesStrangersAndForeignRecords)
{
    struct {
        char const* what;
        char const* refusal;
        std::function<void(ScriptedPartner&)> act;
    } const cases[] {
        { "another exchange", "malformed", [](ScriptedPartner& peer) {
             // This case does not greet, so it has to set the deadline itself.
             peer.socket.set_deadline(std::chrono::steady_clock::now() + 1min);
             peer.send(bytes_of("trevalon.desktop-score-lan:1"));
         } },
        { "a reflected proof", "unauthenticated", [](ScriptedPartner& peer) {
             peer.greet_as_peer();
             // The peer seals with the host's label, as if it returned the host's own kind of
             // proof.
             peer.send(peer.seal("host-proof", Bytes { 1 }));
         } },
        { "a proof of nothing", "unauthenticated", [](ScriptedPartner& peer) {
             peer.greet_as_peer();
             peer.send(peer.seal("peer-proof", Bytes { 0 }));
         } },
        { "a record of another connection", "unauthenticated", [](ScriptedPartner& peer) {
             peer.greet_as_peer();
             // The last byte of the transcript came from the host on this connection. With one bit
             // changed the proof is what another connection would have produced.
             peer.transcript.back() ^= 1;
             peer.send(peer.seal("peer-proof", Bytes { 1 }));
         } },
        { "a frame without content", "malformed", [](ScriptedPartner& peer) {
             peer.greet_as_peer();
             // 29 bytes are the sealing alone, with nothing inside. The length is enough for the
             // refusal, as no record follows it.
             peer.send(join_bytes(peer.seal("peer-proof", Bytes { 1 }), std::uint32_t { 29 }));
         } },
        { "an oversized frame", "malformed", [](ScriptedPartner& peer) {
             peer.greet_as_peer();
             // Less the 29 bytes of sealing this announces 1048577 bytes of content, one more than
             // 1 MiB.
             peer.send(join_bytes(peer.seal("peer-proof", Bytes { 1 }), std::uint32_t { (1 << 20) + 30 }));
         } },
        { "a request that nobody can answer", "draw_unavailable", [](ScriptedPartner& peer) {
             peer.greet_as_peer();
             peer.send(join_bytes(peer.seal("peer-proof", Bytes { 1 }), std::uint32_t { 33 }, peer.seal("draw-request", bytes_of("fail"))));
         } },
        { "a partner who leaves at once", "broken", [](ScriptedPartner& peer) { auto const leaving = std::move(peer.socket); } },
        { "a partner who leaves when he knows who is there", "distrusted", [](ScriptedPartner& peer) {
             // The greeting has already checked the host's proof. A peer that hangs up at this
             // point looks to the host like one that did not accept it.
             peer.greet_as_peer();
             auto const leaving = std::move(peer.socket);
         } },
    };
    for (auto const& [what, refusal, act] : cases) {
        ConnectedSockets ends;
        auto host = std::async([&] { return serve(std::move(ends.host)); });
        ScriptedPartner peer { ends.peer };
        act(peer);
        EXPECT_EQ(describe(host.get()), refusal) << what;
    }

    // Once the key differs and once the roster. The host proves itself first, so the peer is the
    // one to find the mismatch, and the host only sees it leave.
    for (auto const& [other_key, other_roster] : { std::pair { Bytes32 { 9 }, roster }, std::pair { key, Bytes32 { 9 } } }) {
        ConnectedSockets ends;
        auto host = std::async([&] { return serve(std::move(ends.host), other_key, other_roster); });
        EXPECT_EQ(describe(ask(std::move(ends.peer))), "unauthenticated");
        EXPECT_EQ(describe(host.get()), "distrusted");
    }
}

TEST(LanSession, SendsNothingThatThePartnerWouldRefuse)
{
    ConnectedSockets ends;
    auto host = std::async([&] { return LanSession::open(std::move(ends.host), LanMode::host, hello, key, roster); });
    auto peer = LanSession::open(std::move(ends.peer), LanMode::peer, hello, key, roster).value();
    auto partner = host.get().value();
    Bytes const longest(16 << 20);
    // Neither an empty frame nor one a byte over its limit is written. The full frame below
    // arrives intact, so the refused ones left nothing on the line.
    EXPECT_EQ(describe(peer.write_frame("peer-packet", {}, longest.size())), "malformed");
    EXPECT_EQ(describe(peer.write_frame("peer-packet", longest, longest.size() - 1)), "malformed");

    // The reader has to run beside the writer: 16 MiB are more than the sockets can be expected to
    // hold for somebody who reads later.
    auto received = std::async([&] { return partner.read_frame("peer-packet", longest.size()); });
    EXPECT_EQ(describe(peer.write_frame("peer-packet", longest, longest.size())), "ok");
    EXPECT_EQ(received.get().value(), longest);
    EXPECT_EQ(describe(partner.write_fingerprint("host-fingerprint", roster)), "ok");
    EXPECT_EQ(peer.read_fingerprint("host-fingerprint").value(), roster);
}

// The peer's proof may not wait for something that follows it.
TEST(LanSession, LosesNoTimeWhereTheHostSpeaksFirst)
{
    auto const start = std::chrono::steady_clock::now();
    for (int i = 0; i < 5; ++i) {
        ConnectedSockets ends;
        auto host = std::async([&] { return LanSession::open(std::move(ends.host), LanMode::host, hello, key, roster).value().write_frame("host-packet", roster, roster.size()); });
        auto peer = LanSession::open(std::move(ends.peer), LanMode::peer, hello, key, roster).value();
        EXPECT_EQ(describe(peer.read_frame("host-packet", roster.size())), "ok");
        EXPECT_EQ(describe(host.get()), "ok");
    }
    // Five rounds have 160 ms each. A pause of 200 ms in every handshake would add up to a second
    // and be noticed.
    EXPECT_LT(std::chrono::steady_clock::now() - start, 800ms);
}

// Half a second, and one more for every 64 KiB of a frame. What else there is to do on the computer may take seconds.
TEST(LanSession, GivesAFrameItsTimeWhileItMoves)
{
    // The slow line sends 32 pieces in about 1.6 s and is let finish. The vanished partner stops
    // after two; the full allowance for 640 KiB would be 10.5 s, but he has to be dropped before 6
    // s. The dripping one gets 1.5 s for his 64 KiB, which at a byte every 50 ms would take most
    // of an hour.
    struct {
        char const* what;
        std::size_t size;
        std::size_t piece; // comes every 50 ms
        // How much is really sent. Less than size means that the partner stops in the middle of
        // the frame.
        std::size_t all;
        char const* end;
        std::chrono::milliseconds earliest;
    } const cases[] {
        { "a slow line", 640 << 10, 20 << 10, 640 << 10, "ok", 1500ms },
        { "a partner who has vanished", 640 << 10, 20 << 10, 40 << 10, "timed out", 1s },
        { "a partner who drips", 64 << 10, 1, 64 << 10, "timed out", 1500ms },
    };
    // Declared before the futures and so destroyed after them, since the conversations use these
    // sockets.
    ConnectedSockets ends[std::size(cases)];
    std::vector<std::future<void>> conversations;
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        // Refers to this round's elements directly, because the index changes while the
        // conversation goes on.
        conversations.push_back(std::async([&one = cases[i], &ends = ends[i]] {
            auto const start = std::chrono::steady_clock::now();
            auto host = std::async([&] {
                auto session = LanSession::open(std::move(ends.host), LanMode::host, hello, key, roster).value();
                session.set_time_limit(500ms);
                session.allow_for_slow_line(1s);
                EXPECT_EQ(describe(session.read_frame("peer-packet", one.size)), one.end) << one.what;
                auto const duration = std::chrono::steady_clock::now() - start;
                EXPECT_TRUE(duration >= one.earliest && duration < 6s) << one.what << ": " << duration / 1ms << " ms";
            });
            ScriptedPartner peer { ends.peer };
            peer.greet_as_peer();
            peer.send(peer.seal("peer-proof", Bytes { 1 }));
            peer.send(join_bytes(static_cast<std::uint32_t>(one.size)));
            // The content is shorter by the sealing, so that the sealed frame has exactly the
            // announced length.
            auto const frame = peer.seal("peer-packet", Bytes(one.size - seal_overhead));
            // Also ends when the host has given up and the write fails.
            for (std::size_t sent = 0; sent < one.all && peer.socket.write(ByteView(frame).subspan(sent, one.piece)); sent += one.piece)
                std::this_thread::sleep_for(50ms);
            host.get();
        }));
    }
}

// The system still takes some of what is written to him.
TEST(LanSession, WaitsForNobodyWhoHasStoppedReading)
{
    ConnectedSockets ends;
    auto host = std::async([&] { return LanSession::open(std::move(ends.host), LanMode::host, hello, key, roster); });
    auto const silent = LanSession::open(std::move(ends.peer), LanMode::peer, hello, key, roster);
    auto session = host.get().value();
    // At 200 ms for every 64 KiB, 16 MiB would be allowed over 51 s. The test demands an end
    // within 5 s, as nothing moves once the buffers are full.
    session.allow_for_slow_line(200ms);
    auto const start = std::chrono::steady_clock::now();
    EXPECT_EQ(describe(session.write_frame("host-packet", Bytes(16 << 20), 16 << 20)), "timed out");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
}

TEST(LanSession, CutsOffWhoDoesNotFinishTheHandshakeInThreeSeconds)
{
    ConnectedSockets ends;
    auto const start = std::chrono::steady_clock::now();
    auto host = std::async([&] { return serve(std::move(ends.host)); });
    ScriptedPartner peer { ends.peer };
    peer.greet_as_peer();
    // The 30 bytes of the proof would take 4.5 s at this pace. Each arrives in good time, but the
    // limit is on the handshake as a whole.
    for (auto byte : peer.seal("peer-proof", Bytes { 1 })) {
        if (!peer.socket.write({ &byte, 1 }))
            break;
        std::this_thread::sleep_for(150ms);
    }
    EXPECT_EQ(describe(host.get()), "timed out");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
}
