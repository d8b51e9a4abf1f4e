/*
 * Signs an account in to a test service and checks what the requests for permits, invites,
 * pairing, scores and draws send, and which answers they accept. A test queues an answer for a
 * path, makes the request and looks at its result or at the body that arrived. The shared access
 * holds a grant that fits the account signed in, and tests spoil one field at a time to get a
 * refusal. Where it matters, the service's count of calls shows whether it was asked at all.
 */
#include "loans/LoanRequests.h"

#include "managed/ManagedTest.h"
#include "support/StandInService.h"

// What a copy says to the service, and which answers count.
class LoanRequests : public ManagedTest {
protected:
    LoanRequests()
    {
        // Without a second factor the password alone completes the sign-in, and the account id is
        // set to the one that the tests expect in the grant.
        service.has_second_factor = false;
        service.profile.account_id = account;
        EXPECT_TRUE(signed_in.log_in("production", service.email, service.password));
        access.status_key = any_code;
        access.grant = grant_for("Кубок", package);
    }

    void answer(std::string const& path, std::string const& body, unsigned status = 200) { service.answer_next(path, { status, body }); }

    // The last request's body.
    json::Value said() { return json::parse(service.server().requests().back().body).value(); }

    // Takes the grant's id at the time of the call, so a path made earlier does not follow a later
    // change of the grant.
    std::string path_of(std::string const& before, std::string const& behind) { return before + access.grant.grant_id + behind; }

    StandInService service;
    // Each of these is built from the one before: the connection needs the service's certificate
    // authority, and the account needs the web service.
    HttpsClient https { service.surroundings().certificate_authority };
    WebService web_service { https, service.surroundings().web_service_port };
    Account signed_in { web_service };

    std::string const package = make_roster_package(roster("Кубок"), any_code);
    SlotAccess access;
    SignedOfflineDocument const permit { "eyJ9", std::string(86, 'A') };
};

TEST_F(LoanRequests, SpeakForTheGrantsAccountAlone)
{
    access.grant.account_id = successor;
    auto const calls = service.calls().size();
    EXPECT_EQ(create_lan_permit(signed_in, access, roster("Кубок"), {}, permit).error(), AccountError::AccessDenied);
    EXPECT_EQ(exchange_managed_scores(signed_in, access, mark_exchange, "{}").error(), ManagedScoreFailure::Denied);
    // One call for each of the two attempts.
    EXPECT_EQ(service.calls().size(), calls + 2); // who is signed in, and nothing else
    access.grant.account_id = account;
    // The account is right again, but it signed in to production, so a grant of the test channel
    // is refused as well.
    access.grant.channel = Channel::Test;
    EXPECT_EQ(pair_score_sync(signed_in, access.grant, roster("Кубок"), mark_exchange).error(), AccountError::AccessDenied);
    // The channel is still the wrong one, yet the answer is now InvalidInput: the form of the id
    // is checked before the access.
    access.grant.grant_id = "{" + access.grant.grant_id + "}";
    EXPECT_EQ(create_lan_permit(signed_in, access, roster("Кубок"), {}, permit).error(), AccountError::InvalidInput);
}

TEST_F(LoanRequests, InviteWithTheRosterOfTheGrant)
{
    auto const path = path_of("/api/v1/desktop-lan/managed/", "/invite");
    // Queues an invite with the given end and asks for one at once, so each call uses up its own
    // answer.
    auto const invite_until = [&](std::uint64_t expires_at) {
        answer(path, json::write(ManagedLanInvite { any_code, expires_at, permit }));
        return create_lan_invite(signed_in, access, package, any_key, {});
    };
    EXPECT_EQ(invite_until(access.grant.expires_at)->lan_permit, permit);
    EXPECT_EQ(*said().find("packageText")->get<std::string>(), package);
    // An invite has to end after the grant was issued and no later than the grant does. The end
    // itself was accepted above; one more is too late.
    EXPECT_EQ(invite_until(access.grant.issued_at).error(), AccountError::InvalidResponse);
    EXPECT_EQ(invite_until(access.grant.expires_at + 1).error(), AccountError::InvalidResponse);
    answer(path, R"({"code":"desktop_offline_exchange_mismatch"})", 409);
    EXPECT_EQ(create_lan_invite(signed_in, access, package, any_key, {}).error(), AccountError::RosterStale);
    // One blank more and the package is no longer the grant's. No answer is queued for this, as
    // the input itself is refused.
    EXPECT_EQ(create_lan_invite(signed_in, access, package + " ", any_key, {}).error(), AccountError::InvalidInput);
    EXPECT_EQ(create_lan_invite(signed_in, access, package, {}, {}).error(), AccountError::InvalidInput);
}

TEST_F(LoanRequests, PairUntilTheSessionEnds)
{
    auto const path = "/api/v1/competitions/" + access.grant.competition_id + "/score-sync/jumping/pair";
    auto const pair = [&] { return pair_score_sync(signed_in, access.grant, roster("Кубок"), protocol_exchange); };
    auto const token = "tvscore_" + std::string(43, 'a');
    answer(path, json::write(ScoreCloudPairReply { token, "2026-09-12T07:00:00Z" }));
    auto const pairing = pair().value();
    EXPECT_EQ(pairing.service_url, "https://trevalon.invalid");
    EXPECT_EQ(pairing.token, token);
    // The same moment as before, but written with an offset instead of Z, which is not accepted.
    answer(path, json::write(ScoreCloudPairReply { token, "2026-09-12T07:00:00+00:00" }));
    EXPECT_EQ(pair().error(), AccountError::InvalidResponse);
    answer(path, "", 401);
    EXPECT_EQ(pair().error(), AccountError::SignInRequired);
    // The 401 has also ended the session on this side, so the account does not go on believing
    // that it is signed in.
    EXPECT_EQ(json::write(signed_in.status()), R"({"kind":"signedOut","logoutConfirmed":null})");
}

TEST_F(LoanRequests, AddWhatProvesTheRight)
{
    answer(path_of("/api/v1/desktop-score-sync/managed/", "/exchange"), "[1]");
    EXPECT_EQ(exchange_managed_scores(signed_in, access, mark_exchange, R"({"operations":[]})").value(), "[1]");
    // The caller gave only the operations; the grant's revision and the status key were added to
    // them.
    EXPECT_EQ(json::write(said()), R"({"grantRevision":1,"operations":[],"statusKey":")" + any_code + R"("})");

    Uuid const program { 1, 2 };
    answer(path_of("/api/v1/desktop-draw-sync/managed/", "/programs/" + program.to_string() + "/current"), R"({"a":1})");
    EXPECT_EQ(json::write(send_managed_draw(signed_in, access, program, DrawAction::Current, {}).value()), R"({"a":1})");
    EXPECT_EQ(json::write(said()), R"({"grantRevision":1,"statusKey":")" + any_code + R"("})");
    // A caller may not bring a statusKey of its own, which would collide with the one that is
    // added.
    EXPECT_EQ(send_managed_draw(signed_in, access, program, DrawAction::Current, { { "statusKey", "" } }).error().kind, ManagedDrawFailure::Kind::Stale);
    auto const calls = service.calls().size();
    access.grant.revision = 0;
    EXPECT_EQ(send_managed_draw(signed_in, access, program, DrawAction::Current, {}).error().kind, ManagedDrawFailure::Kind::Stale);
    // Revision 0 is refused here already, without the service being asked.
    EXPECT_EQ(service.calls().size(), calls);
}
