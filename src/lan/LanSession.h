#pragma once

#include <array>
#include <string_view>
#include <variant>

#include "base/Bytes.h"
#include "base/Result.h"
#include "platform/Socket.h"

// The one wire between two computers of the office. Both first prove that they hold the same 32-byte key and the same
// binding, such as the digest of one roster, and then exchange sealed records (platform/Sealing.h):
//
//     from   to     bytes
//     peer   host   hello, which names the exchange and its version
//     peer   host   challenge, 32 random bytes
//     host   peer   challenge, 32 random bytes
//     host   peer   proof, sealed with the label "host-proof"
//     peer   host   proof, sealed with the label "peer-proof"
//
// The associated data of every record is the transcript (hello, binding, peer's challenge, host's challenge), followed by
// the record's label. So a record of another connection, or sent back to where it came from, does not open.
//
// A proof is the sealed byte 1 (30 bytes), a fingerprint 32 sealed bytes (61 bytes). Everything else is a frame: four
// bytes, most significant first, with the length of the sealed record, and the record.

// The host listens, the peer connects.
enum class LanMode : std::uint8_t {
    host,
    peer,
};
constexpr std::array<std::string_view, 2> spellings(LanMode) { return { "host", "peer" }; }

enum class LanRefusal : std::uint8_t {
    unauthenticated, // another key, binding or permit, or a record that someone changed
    malformed,
    distrusted, // the partner doesn't accept this computer's proof
};

// The last is what the user of a session could not do with the records.
using LanError = std::variant<SocketError, LanRefusal, WorkspaceError>;

// For one thread. After a failure a session is of no further use; its partner is never told why.
class LanSession {
public:
    // The handshake may take three seconds, and everything behind it twenty unless another limit is set. A partner who ends the
    // connection when he has seen the host's proof has another key or binding, as far as the host can tell: distrusted.
    static Result<LanSession, LanError> open(Socket, LanMode, std::string_view hello, Bytes32 const& key, Bytes32 const& binding);

    // For all that follows together, from now on.
    void set_time_limit(std::chrono::milliseconds);

    // For frames that a slow line carries for long. Each one adds to the limit what it takes at 64 KiB a second; but the session ends
    // once nothing has moved for so long, since the partner has vanished then.
    void allow_for_slow_line(std::chrono::milliseconds longest_silence);

    Result<void, LanError> write_proof(std::string_view label);
    Result<void, LanError> read_proof(std::string_view label);

    Result<void, LanError> write_fingerprint(std::string_view label, Bytes32 const&);
    Result<Bytes32, LanError> read_fingerprint(std::string_view label);

    // A payload of one to `most` bytes. A longer one is refused before it is sent, and before there is room made for it.
    Result<void, LanError> write_frame(std::string_view label, ByteView payload, std::size_t most);
    Result<Bytes, LanError> read_frame(std::string_view label, std::size_t most);

private:
    LanSession(Socket socket, Bytes32 const& key)
        : m_socket(std::move(socket))
        , m_key(key)
    {
    }

    void allow_for_frame(std::size_t sealed_size);
    Result<Bytes, LanError> seal(std::string_view label, ByteView record) const;
    Result<Bytes, LanError> read_record(std::string_view label, std::size_t sealed_size);

    Socket m_socket;
    Bytes32 m_key;
    Bytes m_transcript;
    bool m_allows_for_slow_line { false };
};
