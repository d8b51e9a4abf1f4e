/*
 * Checks how requests turn into calls with a path, a token and a body, how refusals are read, and
 * which forms of signed or paired records are accepted. The request test sends through the web
 * service to a scripted server and compares what arrived there. The tests of refusals and records
 * hand their input straight to the reading functions, without a network. The last test runs
 * journal exchanges against a server of its own, which answers from the same table that holds the
 * expected results.
 */
#include <gtest/gtest.h>

#include "service/CloudExchange.h"
#include "service/LoanRecords.h"
#include "support/StandInService.h"

using namespace std::literals;
using Kind = ServiceRequest::Kind;
using Reply = StandInService::Reply;

// Whatever a test asks, the service has nothing to say but what it is told to.
struct WebServiceTest : testing::Test {
    StandInService stand_in;
    HttpsClient https { stand_in.server().certificate() };
    WebService service { https, stand_in.server().port() };
};

TEST_F(WebServiceTest, EachRequestHasItsPathItsTokenAndItsSize)
{
    Uuid const id = *Uuid::parse("0a000000-0000-4000-8000-000000000001");
    Uuid const program = *Uuid::parse("0b000000-0000-4000-8000-000000000002");
    // A size of 0 stands for a request that takes no body. The sizes are in bytes: 16 << 10 is
    // 16384 and 6 << 20 is 6291456.
    struct {
        Kind kind;
        std::string call;
        bool has_token;
        std::size_t most_bytes;
    } const requests[] {
        { Kind::Login, "POST /api/v1/auth/login", false, 16 << 10 },
        { Kind::LoginSecondFactor, "POST /api/v1/auth/login/totp", false, 16 << 10 },
        { Kind::Refresh, "POST /api/v1/auth/refresh", false, 16 << 10 },
        { Kind::Profile, "GET /api/v1/auth/me", true, 0 },
        { Kind::MyCompetitions, "GET /api/v1/competitions/mine", true, 0 },
        { Kind::Logout, "POST /api/v1/auth/logout", true, 0 },
        { Kind::PackageOptions, "GET /api/v1/competitions/ID/desktop-package", true, 0 },
        { Kind::PackageDownload, "POST /api/v1/competitions/ID/desktop-package", true, 0 },
        { Kind::OfflineGrantIssue, "POST /api/v1/competitions/ID/desktop-offline-grants", true, 16 << 10 },
        { Kind::OfflineGrantStatus, "POST /api/v1/desktop-offline-grants/ID/status", false, 16 << 10 },
        { Kind::OfflineGrantRenew, "POST /api/v1/desktop-offline-grants/ID/renew", true, 16 << 10 },
        { Kind::OfflineGrantHandoff, "POST /api/v1/desktop-offline-grants/ID/handoff", true, 16 << 10 },
        { Kind::ScoreSyncPair, "POST /api/v1/competitions/ID/score-sync", true, 16 << 10 },
        { Kind::JumpingSyncPair, "POST /api/v1/competitions/ID/score-sync/jumping/pair", true, 16 << 10 },
        { Kind::ManagedScoreExchange, "POST /api/v1/desktop-score-sync/managed/ID/exchange", true, 16 << 20 },
        { Kind::ManagedJumpingExchange, "POST /api/v1/desktop-score-sync/managed/ID/jumping/exchange", true, 16 << 20 },
        { Kind::ManagedDraw, "POST /api/v1/desktop-draw-sync/managed/ID/programs/PROGRAM/keep-web", true, 1 << 20 },
        { Kind::LanInvite, "POST /api/v1/desktop-lan/managed/ID/invite", true, 6 << 20 },
        { Kind::LanInviteRedeem, "POST /api/v1/desktop-lan/invites/redeem", true, 16 << 10 },
        { Kind::LanPermit, "POST /api/v1/desktop-lan/managed/ID/permit", true, 16 << 10 },
    };
    std::vector<std::string> expected;
    for (auto [kind, call, has_token, most_bytes] : requests) {
        ServiceRequest const request { kind, id, program, DrawAction::KeepWeb };
        auto const refusal = [&](std::optional<std::string_view> token, std::optional<std::string> json) {
            auto const reply = service.send(Channel::Production, request, token, json);
            return reply ? std::nullopt : std::optional(reply.error());
        };
        auto const token = has_token ? std::optional("token"sv) : std::nullopt;
        // Where the limit is 16 KiB the body fills it to the last byte, which shows that the limit
        // itself is allowed. Requests with larger limits are sent with 16 KiB too, so for them
        // just the refusal above the limit is tested at the edge.
        auto const body = most_bytes ? std::optional(std::string(std::min<std::size_t>(most_bytes, 16 << 10), ' ')) : std::nullopt;
        // Four ways to be refused before sending: the token missing or superfluous, the body
        // missing or superfluous, a blank inside the token, and one byte too many, such as 16385
        // for a limit of 16384 or a single one where no body belongs.
        EXPECT_EQ(refusal(has_token ? std::nullopt : std::optional("token"sv), body), AccountError::InvalidResponse) << call;
        EXPECT_EQ(refusal(token, most_bytes ? std::nullopt : std::optional("{}"s)), AccountError::InvalidResponse) << call;
        EXPECT_EQ(refusal("to ken", body), AccountError::InvalidResponse) << call;
        EXPECT_EQ(refusal(token, std::string(most_bytes + 1, ' ')), AccountError::InvalidResponse) << call;
        // The one call in this round that goes out. Its answer does not matter: the log is
        // compared below, and a refused call that slipped through would show up there as an extra
        // entry.
        refusal(token, body);
        expected.push_back(call);
        for (auto [name, value] : { std::pair("ID"s, id), std::pair("PROGRAM"s, program) }) {
            if (auto const at = expected.back().find(name); at != std::string::npos)
                expected.back().replace(at, name.size(), value.to_string());
        }
    }
    EXPECT_EQ(stand_in.calls(), expected);
    EXPECT_EQ(stand_in.server().requests()[0].headers.at("host"), "trevalon.invalid");
    (void)service.send(Channel::Test, { Kind::Login }, {}, "{}");
    EXPECT_EQ(stand_in.server().requests().back().headers.at("host"), "test.trevalon.invalid");
}

TEST_F(WebServiceTest, RefusalsMeanWhatTheRequestMakesOfThem)
{
    // The values are positions in the expected array of the table below, so rules and columns must
    // keep the same order.
    enum Rule {
        Ordinary,
        Lan,
        Pairing,
        Score,
        Draw,
    };
    auto const outcome = [](Rule rule, HttpsReply const& reply) -> std::string {
        // Names by position: the numeric value of the failure picks the entry, so after a change
        // in the order of either enum these lists must follow, or the names come out wrong.
        constexpr std::string_view score[] { "Denied", "Stale", "Unavailable", "Invalid", "UpgradeRequired" };
        constexpr std::string_view draw[] { "Denied", "RosterConflict", "Unavailable", "Stale", "UpgradeRequired", "ServiceCode" };
        switch (rule) {
        case Ordinary:
            return std::string(name_of(error_of_status(reply.status)));
        case Lan:
            return std::string(name_of(read_lan_refusal(reply)));
        case Pairing:
            return std::string(name_of(read_pairing_refusal(reply)));
        case Score:
            return std::string(score[static_cast<std::size_t>(read_managed_score_reply(reply).error())]);
        default:
            // The service's code is glued to the kind: "ServiceCodedraw_" is the kind ServiceCode
            // with the code "draw_". For the other kinds the table expects that code to be empty.
            auto const failure = read_managed_draw_reply(DrawAction::Confirm, reply).error();
            return std::string(draw[static_cast<std::size_t>(failure.kind)]) + failure.service_code;
        }
    };
    // For a draw, a known code goes before the general rule: draw_offline_scope_mismatch begins
    // with draw_ and is still a roster conflict, not a ServiceCode. With 409 the bare "draw_" is
    // passed on, but "draw_X" with its capital is not. With 422, draw_constraints_violated is
    // passed on and draw_other is not.
    struct {
        unsigned status;
        std::string code;
        std::string expected[5];
    } const cases[] {
        { 400, "", { "invalid_input", "invalid_input", "invalid_input", "Invalid", "Stale" } },
        { 401, "", { "rejected", "access_denied", "sign_in_required", "Denied", "Denied" } },
        { 404, "", { "access_denied", "access_denied", "access_denied", "Denied", "Denied" } },
        { 425, "", { "unavailable", "unavailable", "unavailable", "Unavailable", "Unavailable" } },
        { 429, "", { "rate_limited", "rate_limited", "rate_limited", "Unavailable", "Unavailable" } },
        { 599, "", { "unavailable", "unavailable", "unavailable", "Unavailable", "Unavailable" } },
        { 302, "", { "invalid_response", "invalid_response", "invalid_response", "Invalid", "Stale" } },
        { 409, "desktop_offline_exchange_upgrade_required", { "rejected", "roster_stale", "rejected", "UpgradeRequired", "UpgradeRequired" } },
        { 409, "desktop_offline_exchange_inactive", { "rejected", "access_denied", "rejected", "Denied", "Denied" } },
        { 409, "desktop_offline_exchange_mismatch", { "rejected", "roster_stale", "rejected", "Invalid", "RosterConflict" } },
        { 409, "draw_offline_scope_mismatch", { "rejected", "rejected", "rejected", "Invalid", "RosterConflict" } },
        { 409, "score_cloud_roster_stale", { "rejected", "rejected", "roster_stale", "Stale", "Stale" } },
        { 409, "draw_", { "rejected", "rejected", "rejected", "Invalid", "ServiceCodedraw_" } },
        { 409, "draw_X", { "rejected", "rejected", "rejected", "Invalid", "Stale" } },
        { 409, "", { "rejected", "rejected", "rejected", "Invalid", "Stale" } },
        { 422, "draw_constraints_violated", { "invalid_input", "invalid_input", "invalid_input", "Invalid", "ServiceCodedraw_constraints_violated" } },
        { 422, "draw_other", { "invalid_input", "invalid_input", "invalid_input", "Invalid", "Stale" } },
    };
    for (auto const& [status, code, expected] : cases) {
        HttpsReply const reply { status, code.empty() ? "" : R"({"code":")" + code + R"(","more":1})" };
        for (auto rule : { Ordinary, Lan, Pairing, Score, Draw })
            EXPECT_EQ(outcome(rule, reply), expected[rule]) << status << code << rule;
    }
    // The draw reader wants the code as a string in an object. An escape is not resolved into
    // "draw_x" here, unlike in the journal exchange below, which recognises a code with an escaped
    // underscore.
    for (auto body : { R"(["draw_x"])", R"({"code":1})", R"({"code":"draw_\u0078"})" })
        EXPECT_EQ(read_managed_draw_reply(DrawAction::Current, { 409, body }).error().kind, ManagedDrawFailure::Kind::Stale) << body;
}

TEST(LoanRecords, AddsTheGrantBehindWhatIsExchanged)
{
    EXPECT_EQ(add_grant(R"({"operations":[]})", "key", 3), R"({"operations":[],"statusKey":"key","grantRevision":3})");
}

TEST(LoanRecords, ChecksTheFormOfWhatGivesARight)
{
    // 5462 base64url characters are 4096 bytes and 4 spare bits, and one character more is over
    // the limit. The 86 characters of the second field are 64 bytes and again 4 spare bits, which
    // must be zero: a "B" at the end sets one of them. Padding with "=" is refused as well.
    EXPECT_TRUE((SignedOfflineDocument { std::string(5462, 'A'), std::string(86, 'A') }.is_well_formed()));
    EXPECT_FALSE((SignedOfflineDocument { std::string(5463, 'A'), std::string(86, 'A') }.is_well_formed()));
    EXPECT_FALSE((SignedOfflineDocument { "", std::string(86, 'A') }.is_well_formed()));
    EXPECT_FALSE((SignedOfflineDocument { "AA=", std::string(86, 'A') }.is_well_formed()));
    EXPECT_FALSE((SignedOfflineDocument { "AA", std::string(85, 'A') + "B" }.is_well_formed()));
    // A dash is 62 in base64url and sets a spare bit in the last place, so those bits are not
    // checked here, while the length of 43 is. The time must end in Z; the same moment written
    // with +00:00 is refused.
    EXPECT_TRUE((ScoreCloudPairReply { "tvscore_" + std::string(43, '-'), "2026-09-12T10:00:00Z" }.is_well_formed()));
    EXPECT_FALSE((ScoreCloudPairReply { "tvscore_" + std::string(42, '-'), "2026-09-12T10:00:00Z" }.is_well_formed()));
    EXPECT_FALSE((ScoreCloudPairReply { "tvscore_" + std::string(43, '-'), "2026-09-12T10:00:00+00:00" }.is_well_formed()));
}

TEST(CloudExchange, TellsWhetherItIsWorthTryingAgain)
{
    // The stale code is found in an array too, with an escaped underscore, and before a trailing
    // blank. A full stop behind the object makes the body invalid JSON, and then the code in it
    // counts for nothing.
    struct {
        Reply reply;
        std::optional<CloudExchangeFailure> expected;
    } const cases[] {
        { { .body = "{}" }, {} },
        { { .status = 204 }, CloudExchangeFailure::Rejected },
        { { .status = 410 }, CloudExchangeFailure::AccessEnded },
        { { .status = 429 }, CloudExchangeFailure::Interrupted },
        { { .status = 503 }, CloudExchangeFailure::Interrupted },
        { { .status = 409, .body = R"({"code":"score_cloud_roster_stale"} )" }, CloudExchangeFailure::RosterStale },
        { { .status = 409, .body = R"({"code":"score\u005fcloud_roster_stale"})" }, CloudExchangeFailure::RosterStale },
        { { .status = 409, .body = R"(["score_cloud_roster_stale"])" }, CloudExchangeFailure::RosterStale },
        { { .status = 409, .body = R"({"code":"score_cloud_roster_stale"}.)" }, CloudExchangeFailure::Rejected },
        { { .status = 409, .body = R"({"code":"score_cloud_scope"})" }, CloudExchangeFailure::Rejected },
    };
    // Counts the requests answered so far and so picks the row. This holds as long as an exchange
    // sends exactly one request; a repeat would shift the later rows.
    std::size_t next = 0;
    HttpsServer const server([&](auto const&) { return cases[next++].reply; });
    HttpsClient const https(server.certificate());
    auto const origin = "https://localhost:" + std::to_string(server.port()) + "/";
    auto const exchange = [&](std::string_view address, std::string_view token, std::string_view journal) {
        auto const reply = exchange_journal(https, address, token, "/journal", journal, {});
        return reply ? std::nullopt : std::optional(reply.error());
    };
    for (auto const& [reply, expected] : cases)
        EXPECT_EQ(exchange(origin, "code", "{}"), expected) << reply.status << reply.body;
    EXPECT_EQ(server.requests()[0].path, "/journal");

    // An address without TLS, an empty token and an empty journal are refused as input, not
    // reported as a failed connection, and the server's count stays at the number of rows.
    EXPECT_EQ(exchange("http://localhost", "code", "{}"), CloudExchangeFailure::Rejected);
    EXPECT_EQ(exchange(origin, "", "{}"), CloudExchangeFailure::Rejected);
    EXPECT_EQ(exchange(origin, "code", ""), CloudExchangeFailure::Rejected);
    EXPECT_EQ(server.requests().size(), std::size(cases));
    EXPECT_EQ(exchange("https://localhost:1", "code", "{}"), CloudExchangeFailure::NotConnected);
}
