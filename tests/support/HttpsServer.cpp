/*
 * Serves HTTPS on a loopback port to tests, with replies that can be slow, silent or cut short.
 * The constructor makes the certificate, opens the port and starts a thread that accepts; each
 * connection then gets a thread of its own, which reads one request, records it, asks the test's
 * function for a reply and sends it. Those threads share the list of connections, the recorded
 * requests and the flag that the server has ended, all under one mutex. The destructor sets the
 * flag, wakes whatever is blocked on a socket and joins every thread before it frees what they
 * use.
 */
#include "support/HttpsServer.h"

#include <csignal>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <memory>
#include <system_error>

namespace {

void check(bool succeeded, char const* what)
{
    if (!succeeded)
        throw std::system_error(errno, std::generic_category(), what);
}

// The key and the certificate go into the context, and the certificate into the file.
void make_certificate(TestCertificate const& wanted, SSL_CTX* context, std::filesystem::path const& file)
{
    constexpr long day = 24 * 60 * 60;
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> const key { EVP_EC_gen("P-256"), EVP_PKEY_free };
    std::unique_ptr<X509, decltype(&X509_free)> const certificate { X509_new(), X509_free };
    X509_set_version(certificate.get(), X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), 1);
    // Valid from two days ago until tomorrow, or until yesterday for an expired one, so the end
    // comes after the beginning in both cases.
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -2 * day);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), wanted.has_expired ? -day : day);
    X509_set_pubkey(certificate.get(), key.get());
    auto* const name = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_UTF8, reinterpret_cast<unsigned char const*>("Test"), -1, -1, 0);
    // Issuer and subject are the same and the certificate's own key signs it, so a client that
    // trusts the file needs no other authority.
    X509_set_issuer_name(certificate.get(), name);

    std::string names;
    // The names "localhost" and "a.test" give "DNS:localhost,DNS:a.test".
    for (auto const& host : wanted.names)
        names += (names.empty() ? "DNS:" : ",DNS:") + host;
    std::unique_ptr<X509_EXTENSION, decltype(&X509_EXTENSION_free)> const extension { X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, names.c_str()), X509_EXTENSION_free };
    X509_add_ext(certificate.get(), extension.get(), -1);
    // Signing comes last because the signature covers everything set before.
    check(X509_sign(certificate.get(), key.get(), EVP_sha256()) > 0, "certificate");

    // The context takes its own references, so the pointers here may free theirs on return.
    SSL_CTX_use_PrivateKey(context, key.get());
    SSL_CTX_use_certificate(context, certificate.get());
    std::unique_ptr<std::FILE, decltype(&std::fclose)> const output { std::fopen(file.c_str(), "w"), std::fclose };
    check(output && PEM_write_X509(output.get(), certificate.get()), "certificate file");
}

}

// Nothing when the other side ends first.
std::optional<HttpsServer::Request> HttpsServer::read_request(SSL* connection)
{
    std::string text;
    // False when the connection has ended or failed, or the server ends while it waits. A failed
    // read gives a size of zero or less, which must not reach append.
    auto read_more = [&] {
        char buffer[16 << 10];
        auto const size = SSL_read(connection, buffer, sizeof(buffer));
        text.append(buffer, std::max(size, 0));
        return size > 0 && wait_for_line(size);
    };
    // The headers may arrive in several pieces, and the last piece may already hold some of the
    // body, which stays in text.
    while (text.find("\r\n\r\n") == text.npos) {
        if (!read_more())
            return {};
    }

    Request request;
    // Cuts off and returns what comes before the mark, and drops the mark. From "GET /a HTTP/1.1"
    // the calls below take "GET", then "/a", and throw the version away.
    auto take = [&](std::string_view end) {
        auto const size = text.find(end);
        auto part = text.substr(0, size);
        text.erase(0, size + end.size());
        return part;
    };
    request.method = take(" ");
    request.path = take(" ");
    take("\r\n");
    // Each round removes a whole line with its end, so a line end at the front is the empty line
    // that closes the headers.
    while (!text.starts_with("\r\n")) {
        auto name = take(": ");
        std::ranges::transform(name, name.begin(), [](char character) { return std::tolower(character); });
        request.headers[name] = take("\r\n");
    }
    text.erase(0, 2);
    auto const length = request.headers.find("content-length");
    // Without a content-length nothing more is awaited, and the body is whatever came along with
    // the headers.
    for (auto const size = length == request.headers.end() ? 0 : std::stoull(length->second); text.size() < size;) {
        if (!read_more())
            return {};
    }
    request.body = std::move(text);
    return request;
}

HttpsServer::HttpsServer(Answer answer, TestCertificate const& certificate, std::optional<std::size_t> speed)
    : m_answer(std::move(answer))
    , m_speed(speed)
    , m_context(SSL_CTX_new(TLS_server_method()))
    , m_listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
{
    // The parameter hides the method of the same name, hence this->.
    make_certificate(certificate, m_context, this->certificate());
    if (speed) {
        int const no_stock = 1; // or the system receives in advance
        // Set before listen, so that accepted sockets inherit the small buffer.
        setsockopt(m_listener, SOL_SOCKET, SO_RCVBUF, &no_stock, sizeof(no_stock));
    }

    // The port is left at 0, for which the system picks a free one; getsockname then tells which.
    sockaddr_in address { .sin_family = AF_INET, .sin_addr = { htonl(INADDR_LOOPBACK) } };
    socklen_t size = sizeof(address);
    check(bind(m_listener, reinterpret_cast<sockaddr*>(&address), size) == 0 && listen(m_listener, SOMAXCONN) == 0, "port");
    getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
    m_port = ntohs(address.sin_port);
    // Started last, since the thread uses the listener and the context at once.
    m_accepting = std::thread([this] { accept_connections(); });
}

HttpsServer::~HttpsServer()
{
    {
        std::lock_guard lock(m_mutex);
        m_ended = true;
        // The shutdown makes a blocked read or write return. Ended connections are left out
        // because their socket is closed and its number may belong to something else by now.
        for (auto const& connection : m_connections) {
            if (!connection.has_ended)
                shutdown(connection.socket, SHUT_RDWR);
        }
    }
    // Wakes accept4, which then fails and ends the loop.
    shutdown(m_listener, SHUT_RDWR);
    // The accepting thread alone adds and removes connections, so once it is joined the list can
    // be walked without the lock. Holding the lock here would block the connection threads, which
    // need it to finish.
    m_accepting.join();
    for (auto& connection : m_connections)
        connection.thread.join();
    close(m_listener);
    SSL_CTX_free(m_context);
}

std::vector<HttpsServer::Request> HttpsServer::requests() const
{
    std::lock_guard lock(m_mutex);
    return m_requests;
}

void HttpsServer::accept_connections()
{
    for (int socket; (socket = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
        std::lock_guard lock(m_mutex);
        // A connection accepted just as the destructor set the flag would miss its shutdown, so it
        // is closed here.
        if (m_ended) {
            close(socket);
            return;
        }
        // A thread must be joined before its object is destroyed, or the program terminates. The
        // join is short, as has_ended is the last thing that serve sets.
        m_connections.remove_if([](Connection& connection) {
            if (connection.has_ended)
                connection.thread.join();
            return connection.has_ended;
        });
        // A list never moves its elements, so the reference that the thread holds stays valid
        // while others come and go.
        auto& connection = m_connections.emplace_back(socket);
        connection.thread = std::thread([this, &connection] { serve(connection); });
    }
}

// False when the server ends meanwhile.
bool HttpsServer::wait(std::chrono::milliseconds time)
{
    // Sleeps at most 10 ms at a time, so that the destructor is not kept waiting for a long pause.
    for (auto const end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;) {
        std::this_thread::sleep_for(std::min(time, std::chrono::milliseconds(10)));
        std::lock_guard lock(m_mutex);
        if (m_ended)
            return false;
    }
    return true;
}

bool HttpsServer::wait_for_line(int bytes)
{
    // At 8192 bytes a second, 16384 bytes take 2000 ms. The speed must not be zero, as it is the
    // divisor.
    return !m_speed || wait(std::chrono::milliseconds(1000 * bytes / *m_speed));
}

void HttpsServer::serve(Connection& connection)
{
    // A client that has gone away must not end the test.
    sigset_t signals;
    // The signal goes to the thread that writes, so blocking it in this one is enough, and the
    // write fails with an error instead.
    sigemptyset(&signals);
    sigaddset(&signals, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);

    int const at_once = 1;
    // Lets single bytes of a dripping reply leave at once instead of being gathered.
    setsockopt(connection.socket, IPPROTO_TCP, TCP_NODELAY, &at_once, sizeof(at_once));
    std::unique_ptr<SSL, decltype(&SSL_free)> tls { SSL_new(m_context), SSL_free };
    SSL_set_fd(tls.get(), connection.socket);
    if (auto const request = SSL_accept(tls.get()) > 0 ? read_request(tls.get()) : std::nullopt) {
        // Recorded before the reply, so a client that has its answer finds its request in
        // requests(). The lock must be released before answering, because the waits in there take
        // it too.
        std::unique_lock lock(m_mutex);
        m_requests.push_back(*request);
        lock.unlock();
        answer(tls.get(), m_answer(*request));
    }
    tls.reset();

    // Closing and marking happen under one lock, so the destructor cannot shut down a number that
    // is already closed.
    std::lock_guard lock(m_mutex);
    close(connection.socket);
    connection.has_ended = true;
}

void HttpsServer::answer(SSL* tls, Reply const& reply)
{
    auto const send = [&](std::string_view text) {
        // Sends at most 16 KiB at a time, so that a slow line pauses between pieces and the end of
        // the server is noticed there.
        for (constexpr std::size_t most = 16 << 10; !text.empty(); text.remove_prefix(std::min(most, text.size()))) {
            auto const size = static_cast<int>(std::min(most, text.size()));
            if (SSL_write(tls, text.data(), size) <= 0 || !wait_for_line(size))
                return false;
        }
        return true;
    };
    // The length is that of the whole body in every manner, which lets a client see that a
    // broken-off reply is short.
    auto const headers = "HTTP/1.1 " + std::to_string(reply.status) + " \r\nContent-Length: " + std::to_string(reply.body.size())
        + "\r\nConnection: close\r\n" + reply.more_headers + "\r\n";
    switch (reply.manner) {
    case Reply::Whole:
        send(headers + reply.body);
        SSL_shutdown(tls);
        break;
    case Reply::Silent:
        // Holds the connection open until the server ends, even if the client has left.
        while (wait(std::chrono::seconds(1))) { }
        break;
    case Reply::Dripping:
        send(headers);
        // At 100 ms a byte, a body of 50 bytes takes about five seconds.
        for (char const& character : reply.body) {
            if (!send({ &character, 1 }) || !wait(std::chrono::milliseconds(100)))
                break;
        }
        break;
    case Reply::BrokenOff:
        // Of a body of 5 bytes, 2 are sent. No SSL_shutdown follows, so the client gets no proper
        // end of TLS either.
        send(headers + reply.body.substr(0, reply.body.size() / 2));
        break;
    }
}
