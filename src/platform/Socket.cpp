/*
 * Connects, listens, reads and writes over non-blocking TCP sockets, with poll as the one place
 * where a call waits for the network. Each wait is bounded by a deadline and ends early when a
 * stop is requested, because the request shuts the socket down. Reads and writes share move_all,
 * which tries the system call first and turns to wait_for_partner only when nothing can be moved.
 * A listener wraps a socket of its own and gives its stop token to the connections it accepts.
 */
#include "platform/Socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <ifaddrs.h>
#include <linux/sockios.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <memory>
#include <utility>

#include "base/BackgroundJob.h"

namespace {

using Clock = std::chrono::steady_clock;

SocketError error_of_system(int number)
{
    switch (number) {
    case ETIMEDOUT:
        return SocketError::timed_out;
    case ECONNREFUSED:
    case ECONNRESET:
    case ECONNABORTED:
    case EHOSTUNREACH:
    case ENETUNREACH:
    case ENETDOWN:
    case ENOTCONN:
    case EPIPE:
        return SocketError::disconnected;
    default:
        return SocketError::failed;
    }
}

sockaddr_in to_system_address(Ipv4Endpoint const& endpoint)
{
    return { .sin_family = AF_INET, .sin_port = htons(endpoint.port), .sin_addr = std::bit_cast<in_addr>(endpoint.address), .sin_zero = {} };
}

Result<void, SocketError> check_time(Clock::time_point deadline, std::stop_token const& stop)
{
    if (stop.stop_requested())
        return fail(SocketError::stopped);
    if (Clock::now() >= deadline)
        return fail(SocketError::timed_out);
    return {};
}

// Returns once the descriptor is ready, the deadline has passed or a stop is requested. The
// callback lives only as long as this call, and its destructor waits for one that is running, so
// it cannot shut down a descriptor number that has since been closed and given to another socket.
Result<void, SocketError> wait_until_ready(int descriptor, short event, Clock::time_point deadline, std::stop_token const& stop)
{
    // Who waits for a socket wakes up when it is shut down.
    std::stop_callback const interruption(stop, [descriptor] { shutdown(descriptor, SHUT_RDWR); });
    while (true) {
        TRY(check_time(deadline, stop));
        // Rounded up, because a rest of 0.4 milliseconds would otherwise become 0 and the loop
        // would spin until the deadline.
        auto const left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now());
        pollfd ready { descriptor, event, 0 };
        auto const count = poll(&ready, 1, static_cast<int>(left.count()));
        // The shutdown by the callback also makes the descriptor ready. In that case the loop goes
        // round once more and check_time answers stopped. Errors on the socket count as ready too,
        // and show in the caller's next system call.
        if (count > 0 && !stop.stop_requested())
            return {};
        if (count < 0 && errno != EINTR)
            return fail(SocketError::failed);
    }
}

// Of what was written, the bytes that the partner's system has not confirmed yet.
Result<int, SocketError> count_unconfirmed_bytes(int descriptor)
{
    int count = 0;
    if (ioctl(descriptor, SIOCOUTQ, &count) != 0)
        return fail(error_of_system(errno));
    return count;
}

// Also what the system holds back when this is asked of it.
Result<void, SocketError> send_small_records_at_once(int descriptor)
{
    int const on = 1;
    if (setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on)) != 0)
        return fail(error_of_system(errno));
    return {};
}

}

std::string Ipv4Endpoint::text() const
{
    return fmt::format("{}:{}", fmt::join(address, "."), port);
}

std::optional<std::array<std::uint8_t, 4>> parse_ipv4_address(std::string const& text)
{
    std::array<std::uint8_t, 4> address;
    // What stands behind a zero byte is not seen by the system.
    if (text.find('\0') != std::string::npos || inet_pton(AF_INET, text.c_str(), address.data()) != 1)
        return {};
    return address;
}

static Result<int, SocketError> open_descriptor()
{
    auto const descriptor = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (descriptor < 0)
        return fail(error_of_system(errno));
    return descriptor;
}

bool is_own_address(std::array<std::uint8_t, 4> const& address)
{
    auto const descriptor = open_descriptor();
    if (!descriptor)
        return true; // nobody knows better
    // Port 0 lets the system choose a free one, so a port in use does not spoil the answer.
    auto const any_port = to_system_address({ address, 0 });
    // Only EADDRNOTAVAIL says that the address belongs elsewhere; after other errors it counts as
    // own. errno is read before close can change it.
    bool const is_own = bind(*descriptor, reinterpret_cast<sockaddr const*>(&any_port), sizeof(any_port)) == 0 || errno != EADDRNOTAVAIL;
    close(*descriptor);
    return is_own;
}

std::vector<std::array<std::uint8_t, 4>> own_ipv4_addresses()
{
    std::vector<std::array<std::uint8_t, 4>> addresses;
    ifaddrs* first = nullptr;
    // A failure looks the same to the caller as a computer without addresses.
    if (getifaddrs(&first) != 0)
        return addresses;
    std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> const all(first, freeifaddrs);
    for (auto const* one = first; one; one = one->ifa_next) {
        // An interface may be listed without an address, so the pointer is tested before the
        // family.
        if (one->ifa_addr && one->ifa_addr->sa_family == AF_INET)
            addresses.push_back(std::bit_cast<std::array<std::uint8_t, 4>>(reinterpret_cast<sockaddr_in const*>(one->ifa_addr)->sin_addr));
    }
    return addresses;
}

// Takes over the descriptor and leaves -1 behind, so that only one of the two destructors closes
// it.
Socket::Socket(Socket&& other) noexcept
    : m_descriptor(std::exchange(other.m_descriptor, -1))
    , m_partner(other.m_partner)
    , m_stop(std::move(other.m_stop))
    , m_deadline(other.m_deadline)
    , m_longest_silence(other.m_longest_silence)
    , m_holds_back(other.m_holds_back)
{
}

Socket::~Socket()
{
    if (m_descriptor >= 0)
        close(m_descriptor);
}

Result<Socket, SocketError> Socket::connect(Ipv4Endpoint const& partner, std::chrono::milliseconds longest, std::stop_token stop)
{
    auto const deadline = Clock::now() + longest;
    Socket socket(TRY(open_descriptor()), partner, std::move(stop));
    TRY(send_small_records_at_once(socket.m_descriptor));

    auto const address = to_system_address(partner);
    if (::connect(socket.m_descriptor, reinterpret_cast<sockaddr const*>(&address), sizeof(address)) != 0) {
        if (errno != EINPROGRESS)
            return fail(error_of_system(errno));
        // A connection under way makes the socket writable when it has been made and also when it
        // has failed. SO_ERROR then tells which.
        TRY(wait_until_ready(socket.m_descriptor, POLLOUT, deadline, socket.m_stop));
        int error = 0;
        socklen_t size = sizeof(error);
        if (getsockopt(socket.m_descriptor, SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0)
            return fail(error_of_system(error));
    }
    return socket;
}

// A call that moves only a part shortens the span, and the next goes on behind it. Deadline and
// stop are checked before each call, so a partner that keeps sending cannot outlast them. Empty
// input succeeds without any check.
Result<void, SocketError> Socket::move_all(auto bytes, short ready_event, auto move_some)
{
    while (!bytes.empty()) {
        TRY(check_time(m_deadline, m_stop));
        // MSG_NOSIGNAL turns writing to a closed connection into EPIPE instead of a signal that
        // would end the process.
        auto const count = move_some(m_descriptor, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count > 0)
            bytes = bytes.subspan(count);
        else if (count == 0)
            return fail(SocketError::ended);
        else if (errno == EAGAIN)
            TRY(wait_for_partner(ready_event));
        else if (errno != EINTR)
            return fail(error_of_system(errno));
    }
    return {};
}

// What was written is on a slow line for long, and only then can the partner answer it.
Result<void, SocketError> Socket::wait_for_partner(short ready_event) const
{
    // Nothing is written here while it waits, so a smaller count later means that the partner's
    // system has confirmed bytes in between.
    auto on_its_way = TRY(count_unconfirmed_bytes(m_descriptor));
    auto end_of_silence = Clock::now() + m_longest_silence;
    while (true) {
        // Waits in steps to look at the count. With a longest silence of 20 seconds it looks every
        // second; if 50000 unconfirmed bytes have become 48000 by then, the 20 seconds start anew.
        // The deadline is never moved.
        auto const next_look = std::min({ m_deadline, end_of_silence, Clock::now() + m_longest_silence / 20 });
        auto const ready = wait_until_ready(m_descriptor, ready_event, next_look, m_stop);
        // Running out of time may only mean that the next look is due. Readiness and other errors
        // are final.
        if (ready || ready.error() != SocketError::timed_out)
            return ready;
        if (auto const left = TRY(count_unconfirmed_bytes(m_descriptor)); left < on_its_way) {
            on_its_way = left;
            end_of_silence = Clock::now() + m_longest_silence;
        }
        if (Clock::now() >= std::min(m_deadline, end_of_silence))
            return ready;
    }
}

Result<void, SocketError> Socket::write(ByteView bytes)
{
    // Sending without MSG_MORE also releases what an earlier write_before_more left waiting, so a
    // read has nothing to push out.
    m_holds_back = false;
    return move_all(bytes, POLLOUT, send);
}

Result<void, SocketError> Socket::write_before_more(ByteView bytes)
{
    m_holds_back = true;
    return move_all(bytes, POLLOUT, [](int descriptor, void const* data, std::size_t size, int flags) { return send(descriptor, data, size, flags | MSG_MORE); });
}

Result<void, SocketError> Socket::read(std::span<std::uint8_t> bytes)
{
    // Setting TCP_NODELAY again makes the system send what it holds back. Otherwise the read would
    // wait for an answer to bytes that have not left yet.
    if (std::exchange(m_holds_back, false))
        TRY(send_small_records_at_once(m_descriptor));
    return move_all(bytes, POLLIN, recv);
}

Result<Listener, SocketError> Listener::open(Ipv4Endpoint const& endpoint, std::stop_token stop)
{
    // For a listening socket the partner field holds its own endpoint, which is what
    // Listener::endpoint gives out.
    Socket socket(TRY(open_descriptor()), endpoint, std::move(stop));
    // Without it the port stays taken for a minute after its last connection.
    int const on = 1;
    auto const address = to_system_address(endpoint);
    if (setsockopt(socket.m_descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on)) != 0
        || bind(socket.m_descriptor, reinterpret_cast<sockaddr const*>(&address), sizeof(address)) != 0
        || listen(socket.m_descriptor, SOMAXCONN) != 0)
        return fail(error_of_system(errno));
    return Listener(std::move(socket));
}

Result<void, SocketError> Listener::move_to(Ipv4Endpoint const& endpoint)
{
    // The new socket listens before the old one is touched, so a failure up to here changes
    // nothing.
    auto const next = TRY(open(endpoint, m_socket.m_stop));
    // Puts the new socket under the old descriptor number and closes the old socket in one step.
    // The other descriptor closes with next, and the duplicate keeps listening. O_CLOEXEC is given
    // again because a duplicate does not inherit it.
    if (dup3(next.m_socket.m_descriptor, m_socket.m_descriptor, O_CLOEXEC) < 0)
        return fail(error_of_system(errno));
    m_socket.m_partner = endpoint;
    return {};
}

Result<std::optional<Socket>, SocketError> Listener::accept(std::chrono::milliseconds longest)
{
    auto const deadline = Clock::now() + longest;
    if (auto ready = wait_until_ready(m_socket.m_descriptor, POLLIN, deadline, m_socket.m_stop); !ready) {
        if (ready.error() == SocketError::timed_out)
            return std::nullopt;
        return fail(ready.error());
    }

    sockaddr_in address {};
    socklen_t size = sizeof(address);
    auto const descriptor = accept4(m_socket.m_descriptor, reinterpret_cast<sockaddr*>(&address), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (descriptor < 0) {
        // These say that the listening descriptor itself is of no use any more. Other errors
        // concern one connection or a passing shortage, and listening goes on.
        if (errno == EBADF || errno == EINVAL || errno == ENOTSOCK)
            return fail(SocketError::failed);
        // The caller went away again, or the system is short of descriptors or memory. The next caller may still stand
        // there, and would be found at once.
        if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM)
            sleep_unless_stopped(m_socket.m_stop, std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()));
        return std::nullopt;
    }
    Socket socket(descriptor, { std::bit_cast<std::array<std::uint8_t, 4>>(address.sin_addr), ntohs(address.sin_port) }, m_socket.m_stop);
    // The socket already owns the descriptor, so leaving here closes the connection.
    if (!send_small_records_at_once(descriptor))
        return std::nullopt;
    return socket;
}
