/*
 * Runs the handshake between peer and host and then carries sealed records over the socket.
 * Opening fixes the transcript from the hello, the binding and both challenges; from then on each
 * record is sealed and opened with the key, that transcript and a label. Proofs and fingerprints
 * have a size that the reader knows beforehand, while frames bring their length with them. All
 * reads and writes share the socket's one deadline.
 */
#include "lan/LanSession.h"

#include <algorithm>

#include "platform/Random.h"
#include "platform/Sealing.h"

static constexpr std::uint8_t proof = 1;
static constexpr std::size_t frame_header_size = 4;
static constexpr std::size_t slowest_line = 64 << 10; // in bytes a second

Result<LanSession, LanError> LanSession::open(Socket socket, LanMode mode, std::string_view hello, Bytes32 const& key, Bytes32 const& binding)
{
    LanSession session(std::move(socket), key);
    session.set_time_limit(std::chrono::seconds(3));

    Bytes32 own_challenge;
    TRY_OR(fill_with_random_bytes(own_challenge), SocketError::failed);
    Bytes32 other_challenge;

    if (mode == LanMode::peer) {
        TRY(session.m_socket.write(join_bytes(hello, own_challenge)));
        TRY(session.m_socket.read(other_challenge));
        session.m_transcript = join_bytes(hello, binding, own_challenge, other_challenge);
        // The peer sends its own proof only after the host's has opened. With another key or
        // binding it leaves here, and the host sees the connection end.
        TRY(session.read_proof("host-proof"));
        TRY(session.m_socket.write_before_more(TRY(session.seal("peer-proof", { &proof, 1 }))));
    } else {
        Bytes other_hello(hello.size());
        TRY(session.m_socket.read(other_hello));
        if (text_of(other_hello) != hello)
            return fail(LanRefusal::malformed);
        TRY(session.m_socket.read(other_challenge));
        // The peer's challenge comes first on both sides, so the host puts the other's before its
        // own. In its own order no record would open.
        session.m_transcript = join_bytes(hello, binding, other_challenge, own_challenge);
        TRY(session.m_socket.write_before_more(own_challenge));
        TRY(session.write_proof("host-proof"));
        auto const answer = session.read_proof("peer-proof");
        // Only an ended connection is read as distrust; a timeout or a proof that doesn't open
        // keeps its own error.
        if (!answer)
            return fail(answer.error() == LanError(SocketError::ended) ? LanRefusal::distrusted : answer.error());
    }
    session.set_time_limit(std::chrono::seconds(20));
    return session;
}

void LanSession::set_time_limit(std::chrono::milliseconds limit)
{
    // The deadline is a point in time and not a wait for each read, so a partner who sends byte by
    // byte gains nothing.
    m_socket.set_deadline(std::chrono::steady_clock::now() + limit);
}

void LanSession::allow_for_slow_line(std::chrono::milliseconds longest_silence)
{
    m_allows_for_slow_line = true;
    m_socket.set_longest_silence(longest_silence);
}

void LanSession::allow_for_frame(std::size_t sealed_size)
{
    // A sealed record of 1 MiB adds 1000 * 1048576 / 65536 = 16000 ms. The time is added to the
    // deadline and doesn't restart it.
    if (m_allows_for_slow_line)
        m_socket.extend_deadline(std::chrono::milliseconds(1000 * sealed_size / slowest_line));
}

Result<void, LanError> LanSession::write_proof(std::string_view label)
{
    TRY(m_socket.write(TRY(seal(label, { &proof, 1 }))));
    return {};
}

Result<void, LanError> LanSession::read_proof(std::string_view label)
{
    if (TRY(read_record(label, seal_overhead + 1))[0] != proof)
        return fail(LanRefusal::unauthenticated);
    return {};
}

Result<void, LanError> LanSession::write_fingerprint(std::string_view label, Bytes32 const& fingerprint)
{
    TRY(m_socket.write(TRY(seal(label, fingerprint))));
    return {};
}

Result<Bytes32, LanError> LanSession::read_fingerprint(std::string_view label)
{
    Bytes32 fingerprint;
    std::ranges::copy(TRY(read_record(label, seal_overhead + fingerprint.size())), fingerprint.begin());
    return fingerprint;
}

Result<void, LanError> LanSession::write_frame(std::string_view label, ByteView payload, std::size_t most)
{
    if (payload.empty() || payload.size() > most)
        return fail(LanRefusal::malformed);
    auto const sealed = TRY(seal(label, payload));
    allow_for_frame(sealed.size());
    TRY(m_socket.write(join_bytes(static_cast<std::uint32_t>(sealed.size()), sealed)));
    return {};
}

Result<Bytes, LanError> LanSession::read_frame(std::string_view label, std::size_t most)
{
    std::array<std::uint8_t, frame_header_size> header;
    TRY(m_socket.read(header));
    std::size_t size = 0;
    for (auto byte : header)
        size = size << 8 | byte;
    // The length comes from the partner and is not sealed, so it is checked before a buffer of
    // that size is made. A size equal to the overhead would be an empty payload, which write_frame
    // refuses as well.
    if (size <= seal_overhead || size > seal_overhead + most)
        return fail(LanRefusal::malformed);
    allow_for_frame(size);
    return read_record(label, size);
}

Result<Bytes, LanError> LanSession::seal(std::string_view label, ByteView record) const
{
    return TRY_OR(seal_record(m_key, join_bytes(m_transcript, label), record), SocketError::failed);
}

Result<Bytes, LanError> LanSession::read_record(std::string_view label, std::size_t sealed_size)
{
    Bytes sealed(sealed_size);
    TRY(m_socket.read(sealed));
    return TRY_OR(open_sealed_record(m_key, join_bytes(m_transcript, label), sealed), LanRefusal::unauthenticated);
}
