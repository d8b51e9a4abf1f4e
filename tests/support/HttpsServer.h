#pragma once

#include <chrono>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "support/TemporaryFolder.h"

struct TestCertificate {
    std::vector<std::string> names { "localhost" };
    bool has_expired { false };
};

// A web server on a port of this computer, with a certificate that it makes itself. It answers one request on each connection.
class HttpsServer {
public:
    struct Request {
        std::string method;
        std::string path;
        std::map<std::string, std::string> headers; // names in lower case
        std::string body;
    };

    struct Reply {
        unsigned status { 200 };
        std::string body {};

        enum Manner {
            Whole,
            Silent, // nothing at all
            Dripping, // the body, one byte after the other
            BrokenOff, // half of the body, and the connection ends
        };
        Manner manner { Whole };
        std::string more_headers {}; // each with its line end
    };

    using Answer = std::function<Reply(Request const&)>;

    // With a speed, in bytes a second, it reads requests and sends replies as over a slow line.
    explicit HttpsServer(Answer, TestCertificate const& = {}, std::optional<std::size_t> speed = {});
    // Ends at once, whatever it is saying.
    ~HttpsServer();

    std::uint16_t port() const { return m_port; }

    // A PEM file. The certificate is its own authority.
    std::filesystem::path certificate() const { return m_folder.path / "certificate.pem"; }

    // Everything that was asked so far.
    std::vector<Request> requests() const;

private:
    struct Connection {
        int socket;
        std::thread thread {};
        bool has_ended { false };
    };

    void accept_connections();
    void serve(Connection&);
    std::optional<Request> read_request(struct ssl_st*);
    void answer(struct ssl_st*, Reply const&);
    bool wait(std::chrono::milliseconds);
    bool wait_for_line(int bytes);

    Answer m_answer;
    std::optional<std::size_t> m_speed;
    TemporaryFolder m_folder;
    struct ssl_ctx_st* m_context;
    int m_listener;
    std::uint16_t m_port;

    mutable std::mutex m_mutex; // guards the three below
    std::vector<Request> m_requests;
    std::list<Connection> m_connections;
    bool m_ended { false };
    std::thread m_accepting;
};
