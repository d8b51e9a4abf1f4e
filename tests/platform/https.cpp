/*
 * Runs the HTTPS client against servers started in the test, and checks what it sends, which
 * replies it accepts, whom it trusts, how long it waits and how it is stopped. Each server records
 * the requests that reach it, so a test can also prove that something was never sent. Results are
 * reduced to a pair of number and text, which lets a reply and a failure be compared in the same
 * way. The last two tests need no server and check the forms of an address and a token.
 */
#include <gtest/gtest.h>

#include <future>

#include "platform/Https.h"
#include "support/HttpsServer.h"

using namespace std::literals;
using Reply = HttpsServer::Reply;

static HttpsRequest request_to(HttpsServer const& server)
{
    return { .host = "localhost", .port = server.port(), .path = "/path", .most_reply_bytes = 1000 };
}

// The status and the body, or the failure.
static std::pair<int, std::string> outcome(HttpsClient const& client, HttpsRequest const& request, std::stop_token stop = {})
{
    auto reply = client.send(request, std::move(stop));
    // A failure becomes a negative number with an empty text, so it cannot be mistaken for an HTTP
    // status.
    return reply ? std::pair(static_cast<int>(reply->status), reply->body) : std::pair(-static_cast<int>(reply.error()), std::string());
}

static auto failed(HttpsFailure failure) { return std::pair(-static_cast<int>(failure), std::string()); }

TEST(Https, SendsWhatIsAskedForAndNoMore)
{
    HttpsServer const server([](auto const&) -> Reply { return { .body = "{}" }; });
    HttpsClient const client(server.certificate());
    auto request = request_to(server);
    EXPECT_EQ(outcome(client, request), std::pair(200, "{}"s));
    request.is_post = true;
    EXPECT_EQ(outcome(client, request), std::pair(200, "{}"s));
    std::string const large(3 << 20, ' ');
    request.json = large;
    request.bearer_token = "a.b~c==";
    EXPECT_EQ(outcome(client, request), std::pair(200, "{}"s));

    auto const requests = server.requests();
    ASSERT_EQ(requests.size(), 3);
    // The whole map is compared, so a header that the client adds on its own fails the test. The
    // later requests extend the same map by what they add.
    std::map<std::string, std::string> headers { { "accept", "application/json" }, { "cache-control", "no-store" }, { "host", "localhost:" + std::to_string(server.port()) }, { "user-agent", "Trevalon desktop" } };
    EXPECT_EQ(requests[0].method + requests[0].path, "GET/path");
    EXPECT_EQ(requests[0].headers, headers);
    // A POST without content still states its length, as zero.
    headers["content-length"] = "0";
    EXPECT_EQ(requests[1].method, "POST");
    EXPECT_EQ(requests[1].headers, headers);
    headers["content-length"] = std::to_string(large.size());
    headers["content-type"] = "application/json";
    headers["authorization"] = "Bearer a.b~c==";
    EXPECT_EQ(requests[2].headers, headers);
    // Compared inside EXPECT_TRUE because EXPECT_EQ would print both texts of three megabytes if
    // they differed.
    EXPECT_TRUE(requests[2].body == large);
}

TEST(Https, TakesOnlyRepliesOfUse)
{
    // The target of the redirection below. It must never be asked, as a followed redirection would
    // carry the request to another server.
    HttpsServer const elsewhere([](auto const&) -> Reply { return { .body = "{}" }; });
    auto const location = "Location: https://localhost:" + std::to_string(elsewhere.port()) + "/\r\nSet-Cookie: a=b\r\n";
    // The limits are tried on both sides: 1000 bytes pass and 1001 do not. The reason given with a
    // refusal has a limit of its own, 4096 bytes, and when it is too long or broken off only the
    // text is lost and the status stays. A redirection and a 401 come without their text, even
    // though a reason is wanted.
    struct {
        Reply reply;
        std::pair<int, std::string> expected;
    } const cases[] {
        { { .body = std::string(1000, 'a') }, { 200, std::string(1000, 'a') } },
        { { .body = std::string(1001, 'a') }, failed(HttpsFailure::Unusable) },
        { {}, failed(HttpsFailure::Unusable) },
        { { .body = "{}", .manner = Reply::BrokenOff }, failed(HttpsFailure::Interrupted) },
        { { .body = "{}", .more_headers = "X: " + std::string(16 << 10, 'a') + "\r\n" }, failed(HttpsFailure::Interrupted) },
        { { .status = 302, .body = "{}", .more_headers = location }, { 302, "" } },
        { { .status = 401, .body = "{}", .more_headers = "WWW-Authenticate: Basic\r\n" }, { 401, "" } },
        { { .status = 409, .body = std::string(4096, 'a') }, { 409, std::string(4096, 'a') } },
        { { .status = 409, .body = std::string(4097, 'a') }, { 409, "" } },
        { { .status = 409, .body = "{}", .manner = Reply::BrokenOff }, { 409, "" } },
        { { .status = 422, .body = "{}" }, { 422, "{}" } },
    };
    std::size_t next = 0;
    // The replies are handed out in order, one for each request. A client that tried again on its
    // own would shift all that follow, so the number of requests is checked at the end.
    HttpsServer const server([&](auto const&) { return cases[next++].reply; });
    HttpsClient const client(server.certificate());
    auto request = request_to(server);
    request.wants_reason = true;
    for (auto const& [reply, expected] : cases)
        EXPECT_EQ(outcome(client, request), expected) << reply.status << ", " << reply.body.size() << " bytes";
    EXPECT_TRUE(elsewhere.requests().empty());
    EXPECT_EQ(server.requests().size(), std::size(cases));
    // An earlier reply has set a cookie, and the last request must not bring it back.
    EXPECT_FALSE(server.requests().back().headers.contains("cookie"));
}

TEST(Https, TellsNothingToAServerThatDoesNotProveItsName)
{
    auto const answer = [](auto const&) -> Reply { return { .body = "{}" }; };
    // The four servers differ in one respect each. The name ends in .invalid, which is reserved
    // and never resolves, so a connection can come only from the port given with the request.
    HttpsServer const right(answer, { .names = { "trevalon.invalid" } });
    HttpsServer const other_authority(answer, { .names = { "trevalon.invalid" } });
    HttpsServer const other_name(answer, { .names = { "trevalon.example" } });
    HttpsServer const expired(answer, { .names = { "trevalon.invalid" }, .has_expired = true });

    auto const ask = [](HttpsServer const& server, std::optional<std::filesystem::path> authority) {
        return outcome(HttpsClient(std::move(authority)), { .host = "trevalon.invalid", .path = "/", .bearer_token = "token", .most_reply_bytes = 10, .stand_in_port = server.port() });
    };
    EXPECT_EQ(ask(right, right.certificate()), std::pair(200, "{}"s));
    // The server that was just accepted is refused when its certificate is not given as an
    // authority. The other refusals are a certificate from elsewhere with the right name, a known
    // one with the wrong name, and a known one that is out of date.
    EXPECT_EQ(ask(right, {}), failed(HttpsFailure::Interrupted));
    EXPECT_EQ(ask(other_authority, right.certificate()), failed(HttpsFailure::Interrupted));
    EXPECT_EQ(ask(other_name, other_name.certificate()), failed(HttpsFailure::Interrupted));
    EXPECT_EQ(ask(expired, expired.certificate()), failed(HttpsFailure::Interrupted));
    // Only the first question arrived. The refused ones ended before the request was sent, so the
    // token has not left the client.
    EXPECT_EQ(right.requests().size(), 1);
    for (auto const* server : { &other_authority, &other_name, &expired })
        EXPECT_TRUE(server->requests().empty());
}

TEST(Https, WaitsForNobodyForLong)
{
    // True if the client gives up within 16 seconds. A dripping server keeps sending a little, so
    // a limit that starts again with each byte would not end it.
    auto const is_given_up = [](Reply::Manner manner) {
        HttpsServer const server([&](auto const&) -> Reply { return { .body = std::string(1000, 'a'), .manner = manner }; });
        auto const start = std::chrono::steady_clock::now();
        EXPECT_EQ(outcome(HttpsClient(server.certificate()), request_to(server)), failed(HttpsFailure::Interrupted));
        return std::chrono::steady_clock::now() - start < 16s;
    };
    // Runs beside the dripping case, so the test takes as long as the slower of the two and not as
    // long as both.
    auto silent = std::async(std::launch::async, is_given_up, Reply::Silent);
    EXPECT_TRUE(is_given_up(Reply::Dripping));
    EXPECT_TRUE(silent.get());
}

TEST(Https, TakesItsTimeOnASlowLine)
{
    constexpr std::size_t speed = 1 << 18;
    // At 262'144 bytes a second, 17 times that amount needs 17 seconds, more than the 16 within
    // which a silent server is given up.
    std::string const large(17 * speed, ' '); // takes longer than anything small may
    auto const exchange = [&](std::string const& question, std::string const& answer) {
        HttpsServer const server([&](auto const&) -> Reply { return { .body = answer }; }, {}, speed);
        auto request = request_to(server);
        request.json = question;
        request.is_post = true;
        // Exactly the size of the large reply, so only the time can be an obstacle.
        request.most_reply_bytes = large.size();
        return outcome(HttpsClient(server.certificate()), request) == std::pair(200, answer);
    };
    auto sent = std::async(std::launch::async, exchange, large, "{}");
    EXPECT_TRUE(exchange("{}", large));
    EXPECT_TRUE(sent.get());
}

TEST(Https, EndsAtOnceWhenItIsToldToStop)
{
    HttpsServer const silent([](auto const&) -> Reply { return { .manner = Reply::Silent }; });
    HttpsClient client(silent.certificate());
    auto const start = std::chrono::steady_clock::now();
    std::stop_source stop;
    auto stopped = std::async(std::launch::async, [&] { return outcome(client, request_to(silent), stop.get_token()); });
    auto ended = std::async(std::launch::async, [&] { return outcome(client, request_to(silent)); });
    // Both requests must have reached the server before the stop, otherwise it could end them
    // before they were sent.
    while (silent.requests().size() < 2)
        std::this_thread::sleep_for(10ms);

    stop.request_stop();
    EXPECT_EQ(stopped.get(), failed(HttpsFailure::Interrupted));
    // The token ends only the request it was given to, and the other one is still waiting.
    // Stopping the client then ends that one as well.
    EXPECT_EQ(ended.wait_for(0s), std::future_status::timeout);
    client.stop();
    EXPECT_EQ(ended.get(), failed(HttpsFailure::Interrupted));
    // A stopped client stays stopped: a later request fails at once and never reaches the server,
    // which still counts two.
    EXPECT_EQ(outcome(client, request_to(silent)), failed(HttpsFailure::Interrupted));
    EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
    EXPECT_EQ(silent.requests().size(), 2);
}

TEST(Https, ReadsTheAddressThatAPersonEnters)
{
    // The port is 443 unless one is given, one slash at the end is allowed, and the host keeps its
    // capital letters. A part of a host name may have 63 characters, and 64 are refused below.
    struct {
        std::string text;
        std::string host;
        int port;
    } const addresses[] {
        { "https://Trevalon.example", "Trevalon.example", 443 },
        { "https://trevalon.example/", "trevalon.example", 443 },
        { "https://10.0.0.5:65535/", "10.0.0.5", 65535 },
        { "https://" + std::string(63, 'a'), std::string(63, 'a'), 443 },
    };
    for (auto const& [text, host, port] : addresses) {
        auto const origin = HttpsOrigin::parse(text);
        ASSERT_TRUE(origin) << text;
        EXPECT_EQ(origin->port, port);
        EXPECT_EQ(origin->host, host);
    }
    // The port must be plain digits without leading zeros, from 1 to 65535. The last entry is a
    // Cyrillic letter that only looks like the Latin one.
    for (std::string const rest : { "", "/", "a//", "a/b", "a?b", "a:", "a:0", "a:65536", "a:000443", "a:+44", "a:1:2", "user@a", "[::1]", ".a", "a.", "a..b", "-a", "a-", "a_b", "а" })
        EXPECT_FALSE(HttpsOrigin::parse("https://" + rest)) << rest;
    EXPECT_FALSE(HttpsOrigin::parse("https://" + std::string(64, 'a')));
    EXPECT_FALSE(HttpsOrigin::parse("http://a"));
    // The scheme is compared as it is written, so capital letters are refused here although the
    // host may have them.
    EXPECT_FALSE(HttpsOrigin::parse("HTTPS://a"));
}

TEST(Https, KnowsWhatCanBeABearerToken)
{
    // Equals signs may only end a token and need something before them. 512 characters are the
    // most, so the same text with one sign more is refused. A line break would let a token add a
    // header of its own.
    for (std::string const& token : { "a=="s, "aZ09-._~+/"s, std::string(512, 'a') })
        EXPECT_TRUE(is_bearer_token(token)) << token;
    for (std::string const& token : { ""s, "=="s, "a b"s, "a=b"s, "a\r\nX: b"s, std::string(512, 'a') + "=" })
        EXPECT_FALSE(is_bearer_token(token)) << token;
}
