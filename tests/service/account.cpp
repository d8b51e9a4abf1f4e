/*
 * Drives an account over HTTPS against a scripted service and checks, step by step, what a command
 * answers, which state the account is left in and which calls went out. The fixture builds
 * service, client and account on top of each other. A test first bends the service, by queueing a
 * reply for a path, expiring the access token or editing the profile, and then runs the command
 * that meets it. Calls are read as those new since the last look, so a test discards the earlier
 * ones before the command it watches.
 */
#include "service/Account.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "support/StandInService.h"

using namespace std::literals;
using Reply = StandInService::Reply;

// Members are built in the order written, and later ones need earlier ones: the client takes the
// server's certificate and port, the account takes the client, and the competition id and the
// package path come out of the roster.
struct AccountTest : testing::Test {
    StandInService service;
    HttpsClient https { service.server().certificate() };
    WebService client { https, service.server().port() };
    Account account { client };
    DesktopRoster const roster = make_roster(R"({ "name": "Кубок весны", "programs": [{ "name": "Езда" }] })");
    Uuid const competition = *Uuid::parse(roster.competition.id);

    static constexpr auto login = "/api/v1/auth/login";
    static constexpr auto second_factor = "/api/v1/auth/login/totp";
    static constexpr auto refresh = "/api/v1/auth/refresh";
    static constexpr auto me = "/api/v1/auth/me";
    static constexpr auto mine = "/api/v1/competitions/mine";
    std::string const package = "/api/v1/competitions/" + roster.competition.id + "/desktop-package";

    AccountTest() { service.add_competition(roster); }

    // The state of the account, as the page sees it.
    std::string state() const { return std::string(DesktopAccountStatus::variants.alternatives[account.status().state.index()].tag); }

    // Folds success and the different errors into one word, so that a table can hold both. The
    // value is dropped; tests that care about it read the result itself.
    template<typename T>
    static std::string outcome(Account::Result<T> const& result) { return result ? "done" : std::string(name_of(result.error())); }

    std::string log_in(std::string_view channel = "test", std::string_view email = StandInService::email, std::string_view password = StandInService::password)
    {
        return outcome(account.log_in(channel, email, password));
    }

    // Needs a service that asks for a second factor: without a pending challenge the second step
    // answers sign_in_required. A failed ASSERT leaves this helper but not the calling test.
    void sign_in()
    {
        ASSERT_EQ(log_in(), "done");
        ASSERT_EQ(outcome(account.pass_second_factor(service.code, false)), "done");
    }

    // The calls since the last time, without what all paths begin with.
    std::vector<std::string> new_calls()
    {
        auto calls = service.calls();
        // The exchange stores the full count and hands back the old one before anything is erased.
        // With 5 calls seen and 8 logged, the first 5 go, 3 remain, and the next look starts at 8.
        calls.erase(calls.begin(), calls.begin() + std::exchange(m_seen_calls, calls.size()));
        for (auto& call : calls)
            call.erase(call.find("/api/v1/"), 8);
        return calls;
    }

private:
    std::ptrdiff_t m_seen_calls { 0 };
};

TEST_F(AccountTest, SignsInAndTakesACompetition)
{
    EXPECT_EQ(json::write(account.status()), R"({"kind":"signedOut","logoutConfirmed":null})");
    EXPECT_EQ(json::write(account.log_in("test", " anna@example.org\n", service.password).value()), R"({"kind":"secondFactor","channel":"test","recoveryAvailable":true})");
    auto const status = account.pass_second_factor(service.recovery_code, true).value();
    EXPECT_EQ(json::write(status), R"({"kind":"connected","channel":"test","name":"Орлова Анна","secondFactorPassed":true,"competitions":[{"id":")" + roster.competition.id + R"(","name":"Кубок весны","status":"registration_closed","startsOn":"2026-09-12","endsOn":"2026-09-13","venue":"Манеж"}]})");

    EXPECT_TRUE(account.check_access(competition)->may_export);
    auto const downloaded = account.download_package(competition).value();
    EXPECT_EQ(open_desktop_roster_package(downloaded.package_text, decode_transfer_code(downloaded.transfer_code))->roster, roster);

    EXPECT_EQ(json::write(account.log_out()), R"({"kind":"signedOut","logoutConfirmed":true})");
    // Discards the calls so far. What follows must send nothing: a second logout repeats the
    // earlier answer, and a refresh without a session is refused on the spot.
    new_calls();
    EXPECT_EQ(json::write(account.log_out()), R"({"kind":"signedOut","logoutConfirmed":true})");
    EXPECT_EQ(outcome(account.refresh()), "sign_in_required");
    EXPECT_EQ(new_calls(), std::vector<std::string> {});
    for (auto const& request : service.server().requests())
        EXPECT_EQ(request.headers.at("host"), "test.trevalon.invalid");
}

TEST_F(AccountTest, RefusesInputWithoutAskingTheService)
{
    service.has_second_factor = false;
    ASSERT_EQ(log_in(), "done");
    new_calls();
    std::string const two_units = "\U0001F40E";
    // Builds a text of the given length in UTF-16 units. The horse is one code point, two units
    // and four UTF-8 bytes: 321 gives one "a" and 160 horses, 320 gives 160 horses in 640 bytes.
    // The limits, 320 for the address and 200 for the password, must count units: bytes would
    // refuse the longest allowed text, and code points would let 321 through.
    auto const units = [&](std::size_t count) {
        std::string text = count % 2 ? "a" : "";
        for (; count > 1; count -= 2)
            text += two_units;
        return text;
    };
    EXPECT_EQ(log_in("prod"), "invalid_input");
    EXPECT_EQ(log_in("test", " \u00a0"), "invalid_input");
    EXPECT_EQ(log_in("test", units(321)), "invalid_input");
    EXPECT_EQ(log_in("test", service.email, ""), "invalid_input");
    EXPECT_EQ(log_in("test", service.email, units(201)), "invalid_input");
    EXPECT_EQ(state(), "connected");
    EXPECT_EQ(outcome(account.pass_second_factor("1", false)), "sign_in_required");
    EXPECT_EQ(new_calls(), std::vector<std::string> {});

    // Both texts are as long as allowed, so the service is asked and refuses them itself. The old
    // session is closed before the new login goes out, which is why a failed login leaves no
    // session to go back to.
    EXPECT_EQ(log_in("test", units(320), units(200)), "rejected");
    EXPECT_EQ(state(), "signedOut");
    EXPECT_EQ(new_calls(), (std::vector { "POST auth/logout"s, "POST auth/login"s }));

    // This challenge offers no recovery, so a recovery code is refused without a request, and so
    // is a code of 21 characters. The challenge stays open through both.
    service.answer_next(login, { .body = R"({"secondFactorRequired":true,"challengeToken":"a","recoveryAvailable":false})" });
    EXPECT_EQ(log_in(), "done");
    new_calls();
    EXPECT_EQ(outcome(account.pass_second_factor(service.recovery_code, true)), "invalid_input");
    EXPECT_EQ(outcome(account.pass_second_factor(std::string(21, '1'), false)), "invalid_input");
    EXPECT_EQ(new_calls(), std::vector<std::string> {});
    EXPECT_EQ(state(), "secondFactor");
}

// What the service says at one step, what the command answers, and where the account is then.
TEST_F(AccountTest, EveryAnswerToALoginLeavesAKnownState)
{
    auto const session = [](std::string_view id, std::string_view access, std::string_view refresh) {
        return Reply { .body = fmt::format(R"({{"sessionId":"{}","accessToken":"{}","refreshToken":"{}"}})", id, access, refresh) };
    };
    auto const challenge = [](std::string_view required, std::string_view token) {
        return Reply { .body = fmt::format(R"({{"secondFactorRequired":{},"challengeToken":"{}","recoveryAvailable":true}})", required, token) };
    };
    std::string const id = "{0a000000-0000-4000-8000-00000000000a}";
    // 43 base64url characters carry 258 bits, two more than 32 bytes need. "A" leaves those two at
    // zero; the row ending in "B" has the right length but sets one of them and is refused.
    std::string const refresh_token(43, 'A');
    // A challenge token may have 500 characters, but not 501, and no blank inside. An id in braces
    // is accepted: the last row gets past the check of its form and fails later, when the service
    // does not know the session.
    struct {
        Reply reply;
        std::string answer;
        std::string state;
    } const logins[] {
        { { .status = 401 }, "rejected", "signedOut" },
        { { .status = 409 }, "rejected", "signedOut" },
        { { .status = 422 }, "invalid_input", "signedOut" },
        { { .status = 403 }, "access_denied", "signedOut" },
        { { .status = 429 }, "rate_limited", "signedOut" },
        { { .status = 500 }, "unavailable", "signedOut" },
        { { .status = 302 }, "invalid_response", "signedOut" },
        { { .status = 201 }, "invalid_response", "signedOut" },
        { { .body = "{}" }, "invalid_response", "signedOut" },
        { { .body = "<html>" }, "invalid_response", "signedOut" },
        { { .body = std::string((1 << 20) + 1, ' ') }, "invalid_response", "signedOut" },
        { { .body = "{}", .manner = Reply::BrokenOff }, "unavailable", "signedOut" },
        { challenge("false", "a"), "invalid_response", "signedOut" },
        { challenge("true", std::string(501, 'a')), "invalid_response", "signedOut" },
        { challenge("true", "a b"), "invalid_response", "signedOut" },
        { challenge("true", std::string(500, 'a')), "done", "secondFactor" },
        { session("1", "a", refresh_token), "invalid_response", "signedOut" },
        { session(id, "a b", refresh_token), "invalid_response", "signedOut" },
        { session(id, "a", refresh_token + "A"), "invalid_response", "signedOut" },
        { session(id, "a", std::string(42, 'A') + "B"), "invalid_response", "signedOut" },
        // A session that is sound, but that the service then does not know.
        { session(id, "a", refresh_token), "sign_in_required", "signedOut" },
    };
    for (auto const& [reply, answer, expected] : logins) {
        service.answer_next(login, reply);
        EXPECT_EQ(log_in(), answer) << reply.status << reply.body.substr(0, 200);
        EXPECT_EQ(state(), expected) << reply.status << reply.body.substr(0, 200);
    }

    // The first row names std::tuple and so fixes the type that the other braces are turned into.
    // 401, 409 and 429 leave the challenge open; 403 and 503 throw it away, so a round begins with
    // a login of its own.
    for (auto const& [status, answer, expected] : { std::tuple(401u, "rejected", "secondFactor"), { 409u, "rejected", "secondFactor" }, { 429u, "rate_limited", "secondFactor" }, { 403u, "access_denied", "signedOut" }, { 503u, "unavailable", "signedOut" } }) {
        ASSERT_EQ(log_in(), "done");
        service.answer_next(second_factor, { .status = status });
        EXPECT_EQ(outcome(account.pass_second_factor(service.code, false)), answer) << status;
        EXPECT_EQ(state(), expected) << status;
    }
}

TEST_F(AccountTest, RenewsAnExpiredSessionOnce)
{
    sign_in();
    new_calls();
    service.expire_access();
    EXPECT_EQ(outcome(account.refresh()), "done");
    EXPECT_EQ(new_calls(), (std::vector { "GET auth/me"s, "POST auth/refresh"s, "GET auth/me"s, "GET competitions/mine"s }));

    // Here the profile passes and the list is refused. After a renewal the sequence starts again
    // from the profile, as it did above, and does not go on where it broke off.
    service.answer_next(mine, { .status = 401 });
    EXPECT_EQ(outcome(account.refresh()), "done");
    EXPECT_EQ(new_calls(), (std::vector { "GET auth/me"s, "GET competitions/mine"s, "POST auth/refresh"s, "GET auth/me"s, "GET competitions/mine"s }));

    service.expire_access();
    EXPECT_EQ(outcome(account.check_access(competition)), "done");
    auto const options = "GET " + package.substr(8);
    EXPECT_EQ(new_calls(), (std::vector { options, "POST auth/refresh"s, "GET auth/me"s, options }));

    // The queued reply answers the GET whatever the token, so the POST is the first to meet the
    // expired one. The download is not renewed and repeated at that point; the session ends
    // instead.
    service.expire_access();
    service.answer_next(package, { .body = R"({"nextActions":{"export":true},"secondFactorRequired":false})" });
    EXPECT_EQ(outcome(account.download_package(competition)), "sign_in_required");
    EXPECT_EQ(new_calls(), (std::vector { options, "POST " + package.substr(8) }));
    EXPECT_EQ(state(), "signedOut");
}

TEST_F(AccountTest, ASessionThatCannotBeRenewedIsOver)
{
    auto const renewal = [&](std::string_view id, std::string_view refresh_token) {
        return Reply { .body = fmt::format(R"({{"sessionId":"{}","accessToken":"a","refreshToken":"{}"}})", id, refresh_token) };
    };
    std::string const other_id = "0a000000-0000-4000-8000-00000000000a";
    // The refresh rows show that an unavailable service ends the session as surely as a refusal
    // does. The last two rows queue two 401 replies, one for the request before the renewal and
    // one for its repeat, so a second renewal is not tried.
    struct {
        std::string path;
        std::vector<Reply> replies;
        std::string answer;
    } const cases[] {
        { refresh, { { .status = 401 } }, "sign_in_required" },
        { refresh, { { .status = 409 } }, "sign_in_required" },
        { refresh, { { .status = 503 } }, "unavailable" },
        { refresh, { { .body = "{}", .manner = Reply::BrokenOff } }, "unavailable" },
        { refresh, { renewal(other_id, std::string(43, 'A')) }, "invalid_response" },
        { me, { { .status = 401 }, { .status = 401 } }, "sign_in_required" },
        { mine, { { .status = 401 }, { .status = 401 } }, "sign_in_required" },
    };
    for (auto const& [path, replies, answer] : cases) {
        sign_in();
        if (path == refresh)
            service.expire_access();
        for (auto const& reply : replies)
            service.answer_next(path, reply);
        EXPECT_EQ(outcome(account.refresh()), answer) << path;
        EXPECT_EQ(json::write(account.status()), R"({"kind":"signedOut","logoutConfirmed":null})") << path;
    }

    // The same refresh token again.
    service.has_second_factor = false;
    // Login and renewal both hand out this session. Its id matches, unlike in the table above, so
    // what is refused is the refresh token that did not change.
    auto const session = json::read<AccountSession>(renewal(other_id, std::string(43, 'A')).body).value();
    service.answer_next(login, { .body = json::write(session) });
    service.answer_next(me, { .status = 401 });
    service.answer_next(refresh, { .body = json::write(session) });
    EXPECT_EQ(log_in(), "invalid_response");
    EXPECT_EQ(state(), "signedOut");
}

TEST_F(AccountTest, AProfileMustFitTheSession)
{
    sign_in();
    auto const known = service.profile.account_id;
    service.profile.account_id = "0a000000-0000-4000-8000-000000000002";
    EXPECT_EQ(outcome(account.refresh()), "invalid_response");
    EXPECT_EQ(state(), "signedOut");
    sign_in();
    service.answer_next(me, { .body = json::write(AccountProfile { "0a000000-0000-4000-8000-000000000003", known, "", "", {}, true }) });
    EXPECT_EQ(outcome(account.identify()), "invalid_response");
    EXPECT_EQ(state(), "signedOut");

    // Blanks, the no-break space among them, are cut from the names, and a part left empty adds no
    // second blank between the others.
    service.profile.middle_name = " ";
    service.profile.last_name = "\u00a0Орлова ";
    sign_in();
    EXPECT_EQ(std::get<DesktopAccountStatus::Connected>(account.status().state).name, "Орлова Анна");
    EXPECT_EQ(account.identify(Channel::Test)->account_id, service.profile.account_id);
    EXPECT_EQ(outcome(account.identify(Channel::Production)), "access_denied");
    service.profile.second_factor_passed = false;
    EXPECT_EQ(outcome(account.identify()), "access_denied");
    EXPECT_EQ(state(), "connected");
}

TEST_F(AccountTest, GoesOfflineWhereTheListMayBeOutOfDate)
{
    auto const competitions = [&](std::string_view id, std::string_view start, std::string_view end) {
        return Reply { .body = fmt::format(R"([{{"id":"{}","name":"Кубок","status":"draft","startsOn":"{}","endsOn":"{}"}}])", id, start, end) };
    };
    auto const other_package = make_roster_package(make_roster(R"({ "name": "Другой", "programs": [{ "name": "Езда" }] })"), any_code);
    auto const refresh_account = [&] { return outcome(account.refresh()); };
    auto const check_access = [&] { return outcome(account.check_access(competition)); };
    auto const download = [&] { return outcome(account.download_package(competition)); };
    Reply const may_export { .body = R"({"nextActions":{"export":true},"secondFactorRequired":false})" };
    struct {
        std::function<std::string()> command;
        std::string path;
        std::vector<Reply> replies;
        std::string answer;
    } const cases[] {
        { refresh_account, me, { { .status = 503 } }, "unavailable" },
        { refresh_account, mine, { { .status = 403 } }, "access_denied" },
        { refresh_account, mine, { { .body = "{}" } }, "invalid_response" },
        { refresh_account, mine, { competitions("1", "2026-09-12", "2026-09-12") }, "invalid_response" },
        { refresh_account, mine, { competitions(roster.competition.id, "2026-09-12", "2026-09-11") }, "invalid_response" },
        { refresh_account, mine, { competitions(roster.competition.id, "2026-9-12", "2026-09-12") }, "invalid_response" },
        { check_access, package, { { .status = 429 } }, "rate_limited" },
        { check_access, package, { { .body = R"({"nextActions":{"export":true},"secondFactorRequired":true})" } }, "invalid_response" },
        { download, package, { may_export, { .status = 409 } }, "rejected" },
        { download, package, { may_export, { .body = R"({"package":null,"transferCode":"a"})" } }, "invalid_response" },
        { download, package, { may_export, { .body = fmt::format(R"({{"package":{},"transferCode":"{}"}})", other_package, any_code) } }, "invalid_response" },
    };
    sign_in();
    for (auto const& [command, path, replies, answer] : cases) {
        ASSERT_EQ(refresh_account(), "done");
        // Replies queue up per path, and the GET and the POST of a package share one. For a
        // download the first reply answers whether the export is allowed, the second the download
        // itself.
        for (auto const& reply : replies)
            service.answer_next(path, reply);
        EXPECT_EQ(command(), answer) << replies.back().status << replies.back().body.substr(0, 200);
        EXPECT_EQ(json::write(account.status()), R"({"kind":"offline","channel":"test"})");
    }

    new_calls();
    EXPECT_EQ(check_access(), "unavailable");
    EXPECT_EQ(new_calls(), std::vector<std::string> {});
    ASSERT_EQ(refresh_account(), "done");
    new_calls();
    EXPECT_EQ(outcome(account.check_access({ 0, 1 })), "access_denied");
    EXPECT_EQ(new_calls(), std::vector<std::string> {});
    // A plain no is a sound answer. The row above that allows the export and still demands the
    // second factor contradicts itself and takes the account offline; this one keeps it connected,
    // and no POST follows.
    service.answer_next(package, { .body = R"({"nextActions":{"export":false},"secondFactorRequired":true})" });
    EXPECT_EQ(download(), "access_denied");
    EXPECT_EQ(new_calls(), std::vector { "GET " + package.substr(8) });
    EXPECT_EQ(state(), "connected");
}

TEST_F(AccountTest, ALogoutThatNobodyConfirmsIsALogout)
{
    sign_in();
    // A 200 with a body does not count as a confirmation, yet the account is signed out all the
    // same.
    service.answer_next("/api/v1/auth/logout", { .status = 200, .body = "{}" });
    EXPECT_EQ(json::write(account.log_out()), R"({"kind":"signedOut","logoutConfirmed":false})");
    // This login stops at the second factor, so there is no session to end and nothing that could
    // be confirmed: null, not false.
    ASSERT_EQ(log_in(), "done");
    EXPECT_EQ(json::write(account.log_out()), R"({"kind":"signedOut","logoutConfirmed":null})");
}
