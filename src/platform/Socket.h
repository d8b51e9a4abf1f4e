#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <vector>

#include "base/Bytes.h"
#include "base/Result.h"

// TCP over IPv4. A request to stop breaks off whatever a socket waits for, at once.

struct Ipv4Endpoint {
    std::array<std::uint8_t, 4> address;
    std::uint16_t port;

    // 192.168.1.10:47652
    std::string text() const;

    bool operator==(Ipv4Endpoint const&) const = default;
};

// Nothing for anything but four numbers from 0 to 255 without leading zeros, separated by full stops.
std::optional<std::array<std::uint8_t, 4>> parse_ipv4_address(std::string const&);

// Whether this computer is reached at the address, in whatever network.
bool is_own_address(std::array<std::uint8_t, 4> const&);
std::vector<std::array<std::uint8_t, 4>> own_ipv4_addresses();

enum class SocketError : std::uint8_t {
    timed_out,
    stopped,
    ended, // by the partner, before all was read
    disconnected, // refused, unreachable, reset
    failed,
};

class Socket {
public:
    using Deadline = std::chrono::steady_clock::time_point;

    static Result<Socket, SocketError> connect(Ipv4Endpoint const&, std::chrono::milliseconds longest, std::stop_token);

    Socket(Socket&&) noexcept;
    Socket& operator=(Socket&&) = delete;
    ~Socket();

    Ipv4Endpoint const& partner() const { return m_partner; }

    // By when everything that follows must have been read and written, however slowly the partner sends. Nothing is
    // before a deadline is set.
    void set_deadline(Deadline deadline) { m_deadline = deadline; }
    void extend_deadline(std::chrono::milliseconds more) { m_deadline += more; }

    // For how long a read or a write waits while no byte gets here, nor any of those written before to the partner. Where none is set,
    // only the deadline counts.
    void set_longest_silence(std::chrono::milliseconds longest) { m_longest_silence = longest; }

    // The request to stop that counts from now on, in place of the one that the socket came with.
    void set_stop_token(std::stop_token stop) { m_stop = std::move(stop); }

    // All of the bytes.
    Result<void, SocketError> write(ByteView);
    // The same where more is written at once. The system sends both together, or this alone after 0.2 seconds or before a read.
    Result<void, SocketError> write_before_more(ByteView);
    Result<void, SocketError> read(std::span<std::uint8_t>);

private:
    friend class Listener;

    Socket(int descriptor, Ipv4Endpoint const& partner, std::stop_token stop)
        : m_descriptor(descriptor)
        , m_partner(partner)
        , m_stop(std::move(stop))
    {
    }

    // Moves as many of the bytes as it can at once, with the system's function for it, until all have been moved.
    Result<void, SocketError> move_all(auto bytes, short ready_event, auto move_some);
    Result<void, SocketError> wait_for_partner(short ready_event) const;

    int m_descriptor;
    Ipv4Endpoint m_partner;
    std::stop_token m_stop;
    Deadline m_deadline {};
    Deadline::duration m_longest_silence { Deadline::duration::max() / 2 };
    bool m_holds_back { false }; // the system may have something that it has not sent yet
};

class Listener {
public:
    static Result<Listener, SocketError> open(Ipv4Endpoint const&, std::stop_token);

    Ipv4Endpoint const& endpoint() const { return m_socket.partner(); }
    std::stop_token const& stop_token() const { return m_socket.m_stop; }

    // Waits at most so long, and answers nothing when nobody came or the system has no room for a connection just now.
    // After a failure nobody will ever come. The connection hears the same request to stop.
    Result<std::optional<Socket>, SocketError> accept(std::chrono::milliseconds longest);

    // Listens there instead. After a failure it goes on where it was.
    Result<void, SocketError> move_to(Ipv4Endpoint const&);

private:
    explicit Listener(Socket socket)
        : m_socket(std::move(socket))
    {
    }

    Socket m_socket;
};
