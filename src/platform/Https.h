#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

#include "base/Result.h"

// Requests to web services, over HTTPS alone. The server must show a certificate for the name that was asked for, from a
// trusted authority, before it gets a single byte of a request. No redirect is followed, no cookie kept, and no password of
// the system used.

struct HttpsRequest {
    std::string host;
    std::uint16_t port { 443 };
    std::string path;
    bool is_post { false };
    std::optional<std::string_view> bearer_token;
    std::optional<std::string_view> json;
    std::size_t most_reply_bytes;
    // Whether the reason of a refusal, the body of a status 409 or 422, is of interest.
    bool wants_reason { false };
    // Connects to this port of the computer itself, without a proxy. All else stays, the name in the certificate included.
    std::optional<std::uint16_t> stand_in_port;
};

struct HttpsReply {
    unsigned status { 0 };
    // That of a status 200, which is never empty, or the reason that was asked for if it came whole and has at most 4 KiB.
    std::string body;
};

enum class HttpsFailure {
    NotConnected, // nobody accepts connections there
    Interrupted, // the connection did not come about or broke off, the certificate was refused, or time ran out
    Unusable, // a status 200 without a body, or with one that is too large
};

class HttpsClient {
public:
    // Trusts the authorities of the system, or only the one in this PEM file.
    explicit HttpsClient(std::optional<std::filesystem::path> certificate_authority = {})
        : m_certificate_authority(std::move(certificate_authority))
    {
    }

    // On any number of threads at once. The request must have got there within 15 s, and so must the reply; what is large may take
    // longer, as long as it comes on. Ends at once when it is told to stop; that is Interrupted.
    Result<HttpsReply, HttpsFailure> send(HttpsRequest const&, std::stop_token = {}) const;

    // The end of the program: every request stops, those that are yet to come included.
    void stop() { m_stop.request_stop(); }

private:
    std::optional<std::filesystem::path> m_certificate_authority;
    std::stop_source m_stop;
};

// The server that a person entered as https://NAME, perhaps with a port and a slash behind it, and nothing else.
struct HttpsOrigin {
    std::string_view host;
    std::uint16_t port;

    static std::optional<HttpsOrigin> parse(std::string_view text);
};

// Whether the text can stand in a header as a bearer token.
bool is_bearer_token(std::string_view);
