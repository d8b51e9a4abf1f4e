#include <set>

#include "commands/Secretary.h"
#include "results/Results.h"
#include "support/StandInDraws.h"
#include "support/StandInJournals.h"
#include "support/StandInOrganiser.h"
#include "support/TestClock.h"
#include "support/TestProgram.h"
#include "workspace/SavedFiles.h"

using namespace std::literals;

// The members depend on their order: organiser takes the service, and program takes the
// organiser's surroundings, so each must be declared after what it uses.
class ManagedCommands : public testing::Test {
protected:
    ManagedCommands()
    {
        // Turns the user's configuration directory into a temporary one, also when the variable
        // was set before. This has to happen before the first command is called.
        setenv("XDG_CONFIG_HOME", settings.path.c_str(), 1);
        service.has_second_factor = false;
        // All members exist once the body runs, so the roster can be lent although it is declared
        // after the program.
        organiser.lend(roster);
    }

    // The account is whatever the service's profile says at the moment; email and password stay
    // the same. The epoch is cleared, so a test that goes on with an earlier epoch must put it
    // back.
    void sign_in(std::string const& account = anna)
    {
        service.profile.account_id = account;
        program.epoch = {};
        program.call("login_desktop_account", { { "channel", "production" }, { "email", service.email }, { "password", service.password } });
    }

    // A copy for whoever is signed in, with a new code.
    std::string prepare(std::string& code)
    {
        // Handed back through the parameter, because the slot opens only with this code.
        code = program.call<std::string>("generate_managed_operator_code");
        return text_at(program.call("prepare_managed_workspace", { { "competitionId", roster.competition.id }, { "channel", "production" }, { "operatorCode", code } }), "slotId");
    }

    // Clears the epoch before the call and keeps the new one after it, so that later calls go to
    // this copy. The whole answer is returned for the sake of its roster and access mode.
    json::Value open(std::string const& slot, std::string const& code)
    {
        program.epoch = {};
        auto opened = program.call("open_managed_workspace", { { "slotId", slot }, { "operatorCode", code } });
        program.epoch = text_at(opened, "epoch");
        return opened;
    }

    // Fills one exercise of one judge and leaves the other three empty, so each save gives one
    // mark to exchange. The revision is the number of saves made before: 0 for the first, 1 for
    // the second.
    static void save_mark(TestClient& computer, std::string const& mark, std::uint32_t revision)
    {
        DesktopResultInput::Dressage const input { { { sketched_id("Езда: Орлова Вера"), { { "exercise_01", mark }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } } }, {} };
        DesktopResultSaveCommand const command { .expected_revision = revision, .input = { input } };
        computer.call("save_desktop_result", { { "programId", sketched_id("Езда") }, { "performanceId", sketched_performance_id("Езда", "Белова Анна", "Гранит") }, { "command", json::to_value(command) } });
    }

    // Counts the marks that came in. Sending marks of one's own doesn't raise the number.
    std::uint64_t exchange_marks(TestClient& computer) { return json::read<std::uint64_t>(json::write(*computer.call("exchange_managed_dressage_scores").find("received"))).value(); }

    std::string mode(json::Value const& answer) { return text_at(*answer.find("access"), "mode"); }

    static inline std::string const anna = "0a000000-0000-4000-8000-000000000001";
    static inline std::string const boris = "0a000000-0000-4000-8000-000000000002";
    static constexpr auto status_path = "/api/v1/desktop-offline-grants/";

    TemporaryFolder settings;
    TestClock clock;
    StandInService service;
    StandInOrganiser organiser { service };
    TestProgram program { organiser.surroundings() };
    DesktopRoster const roster = make_roster(R"({ "programs": [{ "name": "Езда", "startsAt": "2026-09-12T07:00:00Z", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]], "starts": [["Белова Анна", "Гранит"]] }] })");
    TestClient::Arguments const any_program { { "programId", sketched_id("Езда") } };
};

TEST_F(ManagedCommands, TakeACopyThroughItsLife)
{
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    auto const opened = open(slot, code);
    EXPECT_EQ(json::read<DesktopRoster>(*opened.find("roster")).value(), roster);
    EXPECT_EQ(mode(opened), "working");
    program.call("get_desktop_draw", any_program);

    // Without the service the copy goes on by what is known of it.
    service.end_session();
    auto refreshed = program.call("refresh_managed_workspace");
    // The right confirmed earlier still holds, and the epoch stays the same, so the page can work
    // on without opening the copy again.
    EXPECT_EQ(text_at(refreshed, "verification"), "confirmed");
    EXPECT_EQ(text_at(refreshed, "epoch"), program.epoch);

    // Someone else signs in: the copy is closed, and opens again all the same.
    auto const old_epoch = program.epoch;
    sign_in();
    // sign_in has cleared the epoch. Without this line the refusal would not show that the old one
    // has become stale.
    program.epoch = old_epoch;
    EXPECT_EQ(program.refusal("get_desktop_draw", any_program), "workspace_changed");
    open(slot, code);

    // The right is withdrawn while the copy is open: the page learns of it by a new epoch.
    organiser.withdraw();
    refreshed = program.call("refresh_managed_workspace");
    // The refresh succeeds in spite of the lost right: the copy stays open in the mode "handoff",
    // where the draw can still be read and a backup saved.
    EXPECT_EQ(mode(refreshed), "handoff");
    EXPECT_NE(text_at(refreshed, "epoch"), program.epoch);
    EXPECT_EQ(program.refusal("get_desktop_draw", any_program), "workspace_changed");
    program.epoch = text_at(refreshed, "epoch");
    program.call("get_desktop_draw", any_program);
    program.call("save_managed_workspace_backup");

    // Who has lost the right can't take it back.
    EXPECT_EQ(program.refusal("accept_managed_workspace_handoff", { { "operatorCode", code } }), "managed_access_denied");
    // The successor needs two codes: the old one opens the copy, and the one generated under his
    // own account takes its place when he accepts.
    sign_in(boris);
    auto const next_code = program.call<std::string>("generate_managed_operator_code");
    open(slot, code);
    EXPECT_EQ(text_at(program.call("accept_managed_workspace_handoff", { { "operatorCode", next_code } }), "slotId"), slot);
    // Accepting closes the copy, so it has to be opened again, and from then on only with the new
    // code.
    EXPECT_EQ(program.refusal("get_workspace_status"), "workspace_changed");
    program.epoch = {};
    EXPECT_EQ(program.refusal("open_managed_workspace", { { "slotId", slot }, { "operatorCode", code } }), "managed_operator_code_invalid");
    EXPECT_EQ(mode(open(slot, next_code)), "working");
}

// Marks come from an ordinary computer, and the copy's way to the service changes with what the service says.
TEST_F(ManagedCommands, ExchangeMarksUnderTheRightOfTheCopy)
{
    // Answers the requests of the score exchange, for the copy as well as for the ordinary
    // computer below.
    StandInJournals const journals(service);
    TestClient::Arguments const by_timer { { "discipline", "dressage" } };
    auto const exchange = [&] { return exchange_marks(program); };
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    open(slot, code);
    // The roster has a dressage programme only.
    EXPECT_EQ(program.refusal("exchange_managed_jumping_scores"), "jumping_sync_invalid");
    EXPECT_EQ(exchange(), 0);

    // Gets its surroundings from the service and not from the organiser, so it is a computer
    // without any lent copy.
    TestProgram office(service.surroundings());
    office.call("import_desktop_roster", package_and_code(roster, any_code));
    auto const send_from_office = [&](std::string const& mark, std::uint32_t revision) {
        save_mark(office, mark, revision);
        office.call("start_desktop_score_cloud", { { "origin", "https://localhost:" + std::to_string(service.server().port()) }, { "token", StandInJournals::code } });
        // Stopping while it still connects could end the exchange before the mark has been sent.
        while (text_at(office.call("get_desktop_score_cloud"), "state") == "connecting")
            std::this_thread::sleep_for(10ms);
        office.call("stop_desktop_score_cloud");
    };
    send_from_office("8", 0);
    EXPECT_EQ(exchange(), 1);
    EXPECT_EQ(exchange(), 0);

    // The path contains an identifier that the test doesn't know, so it is taken from the first
    // recorded managed call, beginning at the slash after the method. The lambda runs at once.
    auto const path = [&] {
        for (auto const& call : service.calls()) {
            if (call.find("/managed/") != call.npos)
                return call.substr(call.find('/'));
        }
        return ""s;
    }();
    // The refusal depends on more than the status: two of the 409 replies differ only in their
    // code, and the reply "{}" has no error status but lacks the expected content.
    struct {
        HttpsServer::Reply reply;
        std::string_view refusal;
    } const cases[] {
        { { .status = 503 }, "managed_access_unavailable" },
        { { .status = 403 }, "managed_access_denied" },
        { { .status = 409, .body = R"({"code":"score_cloud_roster_stale"})" }, "score_sync_stale" },
        { { .body = "{}" }, "score_sync_invalid" },
        { { .status = 409, .body = R"({"code":"desktop_offline_exchange_upgrade_required"})" }, "managed_exchange_upgrade_required" },
    };
    for (auto const& [reply, refusal] : cases) {
        service.answer_next(path, reply);
        // The automatic exchange reports the missing upgrade as a refusal; it doesn't go over to
        // the transfer code as the exchange by hand does.
        EXPECT_EQ(program.refusal("exchange_managed_scores_automatically", by_timer), refusal);
    }
    // By hand, a code takes the place of the right that the service does not know.
    service.answer_next(path, cases[4].reply);
    EXPECT_EQ(exchange(), 0);
    // The last request but one is the exchange by code; one more request follows it.
    EXPECT_EQ(service.server().requests().end()[-2].path, "/api/v1/desktop-score-sync/exchange");

    // The copy is closed after the marks have come and before they are stored.
    send_from_office("7", 1);
    // A hook is used up when it runs. The outer one merely sets the inner one, so the copy is
    // closed at the second occasion within the command and not at the first.
    organiser.meanwhile = [&] {
        organiser.meanwhile = [&] {
            // While one exchange is under way, another is refused instead of being queued.
            EXPECT_EQ(program.refusal("exchange_managed_dressage_scores"), "workspace_busy");
            program.call("lock_desktop_roster");
        };
    };
    EXPECT_EQ(program.refusal("exchange_managed_dressage_scores"), "workspace_changed");
    open(slot, code);
    // The mark comes once more: the broken exchange neither stored it nor noted it as received.
    EXPECT_EQ(exchange(), 1);
}

TEST_F(ManagedCommands, ExchangeNothingWithoutARight)
{
    StandInJournals const journals(service);
    sign_in();
    std::string code;
    // prepare fills code by reference and open takes it by reference too, so open sees the new
    // code in whatever order the arguments are evaluated.
    open(prepare(code), code);
    organiser.withdraw();
    EXPECT_EQ(program.refusal("exchange_managed_dressage_scores"), "managed_access_denied");
    // The last thing the service heard is the question about the right; no exchange request
    // followed.
    EXPECT_TRUE(service.calls().back().ends_with("/status"));
}

TEST_F(ManagedCommands, AskTheOperatorToSignInOnceHisSessionHasEnded)
{
    sign_in();
    std::string code;
    open(prepare(code), code);
    service.end_session();
    // Three commands that need the service for different ends must give the same advice. The
    // programme goes along with all of them, since an argument that a command doesn't know is
    // ignored.
    for (auto const* command : { "refresh_managed_web_draw", "create_managed_lan_invite", "prepare_managed_roster_update" }) {
        // Read in full, because the message for the operator is checked beside the code.
        auto const refusal = json::parse(program.start(command, any_program).get().json).value();
        EXPECT_EQ(text_at(refusal, "code"), "managed_access_denied") << command;
        EXPECT_EQ(text_at(refusal, "message"), "Войдите в кабинет и подтвердите второй фактор.") << command;
    }
}

// The successor's answer is lost on its way, and he asks again.
TEST_F(ManagedCommands, TakeUpABrokenHandoff)
{
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    open(slot, code);
    // The copy must have gone over to "handoff" before a successor can take it, so the refresh
    // comes before the change of account.
    organiser.withdraw();
    program.call("refresh_managed_workspace");
    sign_in(boris);
    auto const next_code = program.call<std::string>("generate_managed_operator_code");
    TestClient::Arguments const arguments { { "slotId", slot }, { "previousOperatorCode", code }, { "operatorCode", next_code } };
    // Builds the address of the handoff from a recorded one: the part after the last slash is cut
    // off, so ".../grants/ID/status" becomes ".../grants/ID/handoff".
    auto const path = [&] {
        for (auto const& call : service.calls()) {
            if (auto const start = call.find(status_path); start != call.npos)
                return call.substr(start, call.rfind('/') - start) + "/handoff";
        }
        return ""s;
    }();
    service.answer_next(path, { .manner = HttpsServer::Reply::BrokenOff });
    EXPECT_EQ(program.refusal("resume_managed_workspace_handoff", arguments), "managed_access_unavailable");
    // The same arguments lead to the same slot, so a lost answer costs the successor nothing but a
    // second try.
    EXPECT_EQ(text_at(program.call("resume_managed_workspace_handoff", arguments), "slotId"), slot);
    open(slot, next_code);
}

TEST_F(ManagedCommands, CloseACopyWhoseTimeIsOver)
{
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    open(slot, code);
    // A day is longer than the grant lasts. The program learns of it from its own clock, without a
    // word from the service.
    clock.pass(24h);
    EXPECT_EQ(program.refusal("get_workspace_status"), "managed_grant_expired");
    // The refresh is still answered with the outdated right and says that the copy is closed.
    // After that the epoch is gone, and a second refresh is refused as for any closed copy.
    EXPECT_EQ(text_at(program.call("refresh_managed_workspace"), "kind"), "closed");
    EXPECT_EQ(program.refusal("refresh_managed_workspace"), "workspace_changed");
    program.epoch = {};
    TestClient::Arguments const arguments { { "slotId", slot }, { "operatorCode", code } };
    EXPECT_EQ(program.refusal("open_managed_workspace", arguments), "managed_grant_expired");
    // Works on a closed slot and sends no epoch; the operator code shows who asks.
    program.call("renew_managed_workspace", arguments);
    open(slot, code);

    // The clock is set back, and the program started anew: only the service can say that it is right.
    program.call("lock_desktop_roster");
    // An hour back is enough to make the wall clock contradict what was seen before.
    clock.set_wall_clock_by(-1h);
    program.epoch = {};
    EXPECT_EQ(program.refusal("open_managed_workspace", arguments), "managed_access_denied");
    // The last recorded call is cut after its method and the space, five characters, to get its
    // path. With that path failing, the refusal turns from denied to unavailable, which shows that
    // the service is asked.
    service.answer_next(service.calls().back().substr(5), { .status = 503 });
    EXPECT_EQ(program.refusal("open_managed_workspace", arguments), "managed_access_unavailable");
    // With the right time the copy opens at once; no renewal is needed.
    clock.set_wall_clock_by(1h);
    open(slot, code);
}

// The program has met the wrong time before there was any copy, and no renewal can correct it.
TEST_F(ManagedCommands, LendToAComputerWhoseClockRanAhead)
{
    sign_in();
    clock.set_wall_clock_by(240h);
    TestClient::Arguments const arguments { { "competitionId", roster.competition.id }, { "channel", "production" }, { "operatorCode", "2222222222222222" } };
    // The code isn't one that was generated, so nothing is lent, but the attempt is made under the
    // wrong time.
    EXPECT_EQ(program.refusal("prepare_managed_workspace", arguments), "managed_operator_code_invalid");
    clock.set_wall_clock_by(-240h);
    std::string code;
    // The time ten days ahead must not be held against a copy that is made afterwards.
    open(prepare(code), code);
}

TEST_F(ManagedCommands, GoBackToABackup)
{
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    open(slot, code);
    auto const saved = program.call<SavedFileLocation>("save_managed_workspace_backup");
    auto const path = std::filesystem::path(saved.directory) / saved.filename;
    // The limit of 64 MiB is for reading the file here in the test.
    auto const file = read_file(path, 64 << 20).value();
    // The body is the file itself, so the slot and the code travel in headers.
    TestClient::Headers headers { { "x-trevalon-slot-id", slot }, { "x-trevalon-operator-code", code } };
    // Even the preview wants the workspace free; the copy has to be closed first.
    EXPECT_EQ(program.refusal("preview_managed_workspace_restore", {}, headers, file), "workspace_busy");
    program.call("lock_desktop_roster");
    program.epoch = {};
    // The saved file is found again by its extension alone.
    EXPECT_EQ(program.dispatcher.find_backup_to_restore(path.extension().native()), path);

    auto const preview = program.call("preview_managed_workspace_restore", {}, headers, file);
    EXPECT_EQ(text_at(preview, "currentCopy"), "same");
    // Without the confirmation from the preview nothing is restored, although the file is right.
    EXPECT_EQ(program.refusal("restore_managed_workspace_backup", {}, headers, file), "backup_invalid");
    headers.emplace_back("x-trevalon-restore-confirmation", text_at(preview, "confirmation"));
    // The confirmation doesn't help a body that is not the backup.
    EXPECT_EQ(program.refusal("restore_managed_workspace_backup", {}, headers, Bytes(100)), "backup_invalid");
    // The restored copy gets a slot of its own and keeps the operator code. The old slot no longer
    // opens with it.
    auto const restored = text_at(program.call("restore_managed_workspace_backup", {}, headers, file), "slotId");
    EXPECT_EQ(program.refusal("open_managed_workspace", { { "slotId", slot }, { "operatorCode", code } }), "managed_operator_code_invalid");
    open(restored, code);
}

TEST_F(ManagedCommands, TakeANewerRosterIntoACopyOfItsOwn)
{
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    open(slot, code);
    // The organiser still lends the same roster, so the preview names at least one reason against
    // an update.
    EXPECT_EQ(program.call("prepare_managed_roster_update").find("blockers")->get<json::Value::Array>()->empty(), false);
    // The token has to come from a preview; a code of another kind is refused even with the right
    // operator code.
    EXPECT_EQ(program.refusal("apply_managed_roster_update", { { "token", any_code }, { "operatorCode", code } }), "roster_conflict");

    // Version 2 has one more start in the same programme, by which the two copies are told apart
    // at the end.
    auto const newer = make_roster(R"({ "rosterVersion": "2", "exportedAt": "2026-09-11T15:00:00Z",
        "programs": [{ "name": "Езда", "startsAt": "2026-09-12T07:00:00Z", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]],
            "starts": [["Белова Анна", "Гранит"], ["Ким Олег", "Туман"]] }] })");
    organiser.lend(newer);
    auto const preview = program.call("prepare_managed_roster_update");
    EXPECT_TRUE(preview.find("blockers")->get<json::Value::Array>()->empty());
    TestClient::Arguments arguments { { "token", text_at(preview, "token") }, { "operatorCode", "2222222222222222" } };
    // A wrong operator code doesn't use up the token: the same one succeeds two lines later.
    EXPECT_EQ(program.refusal("apply_managed_roster_update", arguments), "managed_operator_code_invalid");
    arguments["operatorCode"] = code;
    auto const next_slot = text_at(program.call("apply_managed_roster_update", arguments), "slotId");
    // A token is good for one update. A second copy can't come of sending the request twice.
    EXPECT_EQ(program.refusal("apply_managed_roster_update", arguments), "roster_conflict");

    // The update has left the old copy open, so it is closed before the new slot is opened.
    program.call("lock_desktop_roster");
    EXPECT_EQ(json::read<DesktopRoster>(*open(next_slot, code).find("roster")).value(), newer);
    program.call("lock_desktop_roster");
    // The old slot still opens with its own roster: the update has made a second copy beside it.
    EXPECT_EQ(json::read<DesktopRoster>(*open(slot, code).find("roster")).value(), roster);
}

// Two computers of the office, each with an account of its own.
class ManagedLanCommands : public ManagedCommands {
protected:
    // Opens a copy whose computer invites others.
    void coordinate()
    {
        // The order matters: an invitation can be made only from an open copy, and making it also
        // brings this computer its permit.
        sign_in();
        slot = prepare(code);
        open(slot, code);
        invitation = text_at(program.call("create_managed_lan_invite"), "code");
    }

    // Changes the account that the service reports and signs in on the second computer only, so
    // the first stays with its own. The invitation is read when this runs, so coordinate() has to
    // come first if the arguments are to be redeemed.
    TestClient::Arguments redemption_for_boris()
    {
        service.profile.account_id = boris;
        invited.call("login_desktop_account", { { "channel", "production" }, { "email", service.email }, { "password", service.password } });
        return { { "channel", "production" }, { "code", invitation }, { "operatorCode", invited.call<std::string>("generate_managed_operator_code") } };
    }

    // Whether the open copy may take part, coordinate, and get a newer permit.
    static std::string state(TestClient& computer) { return computer.start("get_managed_lan_state").get().json; }
    // Compared with the answer as text, so the order of the keys counts here.
    static constexpr auto nothing = R"({"ready":false,"canCoordinate":false,"canRefresh":false})";
    static constexpr auto coordinator = R"({"ready":true,"canCoordinate":true,"canRefresh":false})";
    static constexpr auto peer = R"({"ready":true,"canCoordinate":false,"canRefresh":false})";
    static constexpr auto outdated = R"({"ready":false,"canCoordinate":false,"canRefresh":true})";

    std::string slot;
    std::string code;
    std::string invitation;
    // A second program with the same organiser, service and clock, but with a data folder and an
    // epoch of its own.
    TestProgram invited { organiser.surroundings() };
};

TEST_F(ManagedLanCommands, InviteAnotherComputer)
{
    sign_in();
    open(prepare(code), code);
    EXPECT_EQ(state(program), nothing);
    // A permit can be renewed only where there was one. The first comes with an invitation, made
    // or redeemed.
    EXPECT_EQ(program.refusal("refresh_managed_lan_permit"), "managed_access_denied");
    invitation = text_at(program.call("create_managed_lan_invite"), "code");
    EXPECT_EQ(state(program), coordinator);

    auto arguments = redemption_for_boris();
    // The service's answer is lost, so the computer can't know whether the invitation was
    // accepted.
    service.answer_next("/api/v1/desktop-lan/invites/redeem", { .manner = HttpsServer::Reply::BrokenOff });
    EXPECT_EQ(invited.refusal("redeem_managed_lan_invite", arguments), "managed_access_unavailable");
    // Blanks and line breaks around a pasted code are dropped.
    arguments["code"] = " " + invitation + "\n";
    // Runs while the second attempt waits for the service, and shows that a parallel one is turned
    // away.
    organiser.meanwhile = [&] { EXPECT_EQ(invited.refusal("redeem_managed_lan_invite", arguments), "workspace_busy"); };
    auto const invited_slot = text_at(invited.call("redeem_managed_lan_invite", arguments), "slotId");
    // Redeeming the same invitation again gives the same slot and not another copy.
    EXPECT_EQ(text_at(invited.call("redeem_managed_lan_invite", arguments), "slotId"), invited_slot);
    // Collects the bodies of all attempts, also of the one broken off. A single entry means that
    // every retry repeated the same request word for word.
    std::set<std::string> redemptions;
    for (auto const& request : service.server().requests()) {
        if (request.path.ends_with("/redeem"))
            redemptions.insert(request.body);
    }
    EXPECT_EQ(redemptions.size(), 1);

    auto const opened = invited.call("open_managed_workspace", { { "slotId", invited_slot }, { "operatorCode", arguments["operatorCode"] } });
    EXPECT_EQ(json::read<DesktopRoster>(*opened.find("roster")).value(), roster);
    invited.epoch = text_at(opened, "epoch");
    EXPECT_EQ(state(invited), peer);
    EXPECT_EQ(state(program), coordinator);
    // As long as a copy is open no further one can be taken in, not even by an invitation that was
    // redeemed before.
    EXPECT_EQ(invited.refusal("redeem_managed_lan_invite", arguments), "workspace_busy");
}

TEST_F(ManagedLanCommands, RenewThePermitAfterTheGrant)
{
    coordinate();
    program.call("lock_desktop_roster");
    program.call("renew_managed_workspace", { { "slotId", slot }, { "operatorCode", code } });
    open(slot, code);
    // The permit belongs to the grant before the renewal. The copy opens, but has to fetch a newer
    // permit before it can take part.
    EXPECT_EQ(state(program), outdated);
    // The parsed answer is written with its keys in alphabetical order, hence the different text
    // for the same state.
    EXPECT_EQ(json::write(program.call("refresh_managed_lan_permit")), R"({"canCoordinate":true,"canRefresh":false,"ready":true})");
    EXPECT_EQ(state(program), coordinator);
}

TEST_F(ManagedLanCommands, RefuseWhatGivesNoPermit)
{
    // Called before any invitation was made, so the first redemption has none to offer.
    auto arguments = redemption_for_boris();
    EXPECT_EQ(invited.refusal("redeem_managed_lan_invite", arguments), "managed_access_denied");
    arguments["channel"] = "prod";
    EXPECT_EQ(invited.refusal("redeem_managed_lan_invite", arguments), "managed_access_denied");
    // The second computer has no copy open, so the state of one can't be asked.
    EXPECT_EQ(invited.refusal("get_managed_lan_state"), "workspace_changed");

    coordinate();
    // coordinate() ends with the invitation, so its path is in the last recorded call, after the
    // five characters of the method and the space.
    auto const invite = service.calls().back().substr(5);
    service.answer_next(invite, { .status = 503 });
    EXPECT_EQ(program.refusal("create_managed_lan_invite"), "managed_access_unavailable");
    // The copy is closed before the invitation comes.
    organiser.meanwhile = [&] { organiser.meanwhile = [&] { program.call("lock_desktop_roster"); }; };
    // The closing is put off to the second occasion, after the right has been checked. The
    // invitation that arrives then belongs to no open copy and is dropped.
    EXPECT_EQ(program.refusal("create_managed_lan_invite"), "workspace_changed");
    open(slot, code);
    organiser.withdraw();
    // Without the right neither inviting nor renewing the permit nor asking for its state is
    // possible, although the copy is still open.
    EXPECT_EQ(program.refusal("create_managed_lan_invite"), "managed_access_denied");
    EXPECT_EQ(program.refusal("refresh_managed_lan_permit"), "managed_access_denied");
    EXPECT_EQ(program.refusal("get_managed_lan_state"), "managed_access_denied");
}

// The same two in a local network.
class ManagedDrawCommands : OfficeNetwork, public ManagedLanCommands {
protected:
    // Opens a copy on the invited computer too.
    void take_part()
    {
        // Signs in on the invited computer and must run after an invitation was made.
        auto const arguments = redemption_for_boris();
        // Kept for later, because the tests close this copy, renew its grant and open it again
        // with the same slot and code.
        invited_copy = { { "slotId", text_at(invited.call("redeem_managed_lan_invite", arguments), "slotId") }, { "operatorCode", arguments.at("operatorCode") } };
        open_invited();
    }

    void open_invited()
    {
        invited.epoch = {};
        invited.epoch = text_at(invited.call("open_managed_workspace", invited_copy), "epoch");
    }

    DrawLanEndpoint start() { return program.call<DrawLanEndpoint>("start_managed_draw_lan", { { "address", "10.0.0.1" } }); }

    // Hides the free function of the same name, which is why that one is called with "::". The
    // programme is added only if the caller hasn't given one, as emplace leaves an existing key
    // alone.
    static TestClient::Arguments at(DrawLanEndpoint const& coordinator, TestClient::Arguments more = {})
    {
        more.emplace("programId", sketched_id("Езда"));
        return ::at(coordinator, std::move(more));
    }

    TestClient::Arguments invited_copy;
};

TEST_F(ManagedDrawCommands, LeadToTheSameListAndMarksOnBothComputers)
{
    StandInJournals const journals(service);
    coordinate();
    save_mark(program, "8", 0);
    // Sends the mark and receives nothing, since no other computer has entered any. The invited
    // one then receives exactly this mark.
    EXPECT_EQ(exchange_marks(program), 0);
    take_part();
    EXPECT_EQ(exchange_marks(invited), 1);

    // A lent copy can't use the ordinary draw in the network, and of the two computers only the
    // inviting one may coordinate.
    EXPECT_EQ(program.refusal("start_desktop_draw_lan", { { "address", "10.0.0.1" } }), "managed_access_denied");
    EXPECT_EQ(invited.refusal("start_managed_draw_lan", { { "address", "10.0.0.2" } }), "managed_access_denied");
    auto const coordinator = start();
    EXPECT_EQ(program.call<DrawLanEndpoint>("get_managed_draw_lan_status"), coordinator);
    EXPECT_EQ(program.call("poll_managed_draw_lan_confirmed", at(coordinator)), json::Value()) << "its own";
    // The coordinator follows nobody else, not even with a valid code.
    EXPECT_EQ(program.refusal("poll_managed_draw_lan_confirmed", at({ "10.0.0.2", coordinator.code })), "managed_access_denied");

    // Nothing has been confirmed yet, so the answer is null.
    EXPECT_EQ(invited.call("poll_managed_draw_lan_confirmed", at(coordinator)), json::Value());
    auto const revision = Secretary { invited, sketched_id("Езда") }.draw('a');
    // Takes a new lease at each call. The first is given back at once, which leaves the programme
    // free for the second, the one that is confirmed.
    auto const preview = [&] { return text_at(invited.call("preview_managed_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId"); };
    EXPECT_EQ(text_at(invited.call("release_managed_draw_lan", at(coordinator, { { "leaseId", preview() } })), "kind"), "released");
    invited.call("confirm_managed_draw_lan", at(coordinator, { { "revision", revision }, { "leaseId", preview() }, { "reason", "готово" } }));
    auto const confirmed = invited.call<DesktopDrawLanConfirmed>("poll_managed_draw_lan_confirmed", at(coordinator));
    // The list was drawn on the invited computer. That the coordinator's own draw equals it shows
    // that the confirmation was stored on both sides.
    EXPECT_EQ(confirmed.list, program.call<DesktopProgramDraw>("get_desktop_draw", any_program).current);
    EXPECT_EQ(invited.call<std::vector<DesktopDrawLanConfirmed>>("list_managed_draw_lan_confirmed").size(), 1);

    // The right of one computer is renewed while the other coordinates.
    invited.call("lock_desktop_roster");
    // Only the invited copy is closed and renewed; the coordinator goes on listening with the same
    // address and code.
    invited.call("renew_managed_workspace", invited_copy);
    open_invited();
    // The renewed grant has outdated the permit. Once that is refreshed the confirmed list is
    // there again, unchanged.
    EXPECT_EQ(invited.refusal("poll_managed_draw_lan_confirmed", at(coordinator)), "managed_access_denied");
    invited.call("refresh_managed_lan_permit");
    EXPECT_EQ(invited.call<DesktopDrawLanConfirmed>("poll_managed_draw_lan_confirmed", at(coordinator)).list, confirmed.list);

    program.call("stop_managed_draw_lan");
    EXPECT_EQ(program.call("get_managed_draw_lan_status"), json::Value());
}

TEST_F(ManagedDrawCommands, EndWithTheCopyAndItsRight)
{
    sign_in();
    open(prepare(code), code);
    EXPECT_EQ(program.refusal("start_managed_draw_lan", { { "address", "10.0.0.1" } }), "managed_access_denied") << "there is no permit yet";
    // The invitation brings the permit, so the start that was refused above succeeds now.
    invitation = text_at(program.call("create_managed_lan_invite"), "code");
    take_part();

    auto coordinator = start();
    invited.call("poll_managed_draw_lan_confirmed", at(coordinator));
    program.call("lock_desktop_roster");
    // Closing the coordinator's copy ends its listening too, and the peer finds nobody there.
    EXPECT_EQ(invited.refusal("poll_managed_draw_lan_confirmed", at(coordinator)), "draw_unavailable");

    // This test hasn't kept the slot from prepare, so it is looked up in the list of copies.
    slot = program.call<std::vector<ManagedWorkspaceEntry>>("list_managed_workspaces").front().id;
    open(slot, code);
    clock.pass(1min);
    coordinator = start();
    invited.call("poll_managed_draw_lan_confirmed", at(coordinator));
    clock.set_wall_clock_by(-10s); // and right again, as the organiser says when he is asked
    // Real time, unlike the clock of the test: what the coordinator does on its own under the
    // wrong time gets a chance to happen. It must not stop for that.
    std::this_thread::sleep_for(1500ms);
    // Both computers have their time confirmed by the service before they speak to each other
    // again.
    for (auto* computer : { &program, &invited })
        computer->call("refresh_managed_workspace");
    invited.call("poll_managed_draw_lan_confirmed", at(coordinator));
    clock.pass(24h);
    EXPECT_EQ(invited.refusal("poll_managed_draw_lan_confirmed", at(coordinator)), "managed_grant_expired");
    auto const begin = std::chrono::steady_clock::now();
    // Opening a listener on the same address fails as long as the coordinator holds it, so the
    // loop ends once it has let go. The ten seconds keep a failing test from running on for ever.
    while (!Listener::open(parse_draw_lan_address("10.0.0.1").value(), {}) && std::chrono::steady_clock::now() - begin < 10s)
        std::this_thread::sleep_for(20ms);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 3s) << "the coordinator listens on";
}

TEST_F(ManagedDrawCommands, AreNothingForAnOrdinaryCompetition)
{
    Secretary { program }.open_competition();
    // The open competition is an ordinary one without a grant, so neither leading nor following is
    // allowed.
    EXPECT_EQ(program.refusal("start_managed_draw_lan", { { "address", "10.0.0.1" } }), "managed_access_denied");
    EXPECT_EQ(program.refusal("poll_managed_draw_lan_confirmed", at({ "10.0.0.1", std::string(22, 'A') })), "managed_access_denied");
}

// Everything may be different once the service has answered.
TEST_F(ManagedCommands, DropAnAnswerThatCameTooLate)
{
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    // Closes and opens the same slot while a call is on its way, then puts the old epoch back, so
    // that the test goes on as the page that asked.
    auto const reopen = [&] {
        auto const epoch = program.epoch;
        program.call("lock_desktop_roster");
        open(slot, code);
        program.epoch = epoch;
    };
    std::string epoch;
    // Sets the hook, runs the command and looks whether the hook was used. If it is still set the
    // command never waited, and its refusal would prove nothing.
    auto const expect_refusal = [&](char const* command, TestClient::Arguments const& arguments, std::function<void()> const& meanwhile, char const* refusal) {
        program.epoch = epoch;
        organiser.meanwhile = meanwhile;
        EXPECT_EQ(program.refusal(command, arguments), refusal) << command;
        EXPECT_FALSE(organiser.meanwhile);
    };
    epoch = text_at(open(slot, code), "epoch");
    // The answer arrives 121 seconds after the question, too late to vouch for the right, although
    // it is favourable.
    expect_refusal(
        "refresh_managed_workspace", {}, [&] { clock.pass(121s); }, "managed_access_denied");
    // The same slot is open, but under another epoch. The answer belongs to the earlier opening
    // and must not change the present one.
    expect_refusal("refresh_managed_workspace", {}, reopen, "workspace_changed");
}

// A silent service holds up nobody: the operator works on, and can close the copy and open it again.
TEST_F(ManagedCommands, WorkOnWhileTheServiceIsSilent)
{
    StandInJournals const journals(service);
    StandInDraws draws(service, organiser);
    draws.add(roster);
    sign_in();
    std::string code;
    auto const slot = prepare(code);
    open(slot, code);
    program.call("refresh_managed_workspace");
    // The refresh has just asked for the status, so the last call, without method and space, gives
    // the path to be silenced later.
    auto const status = service.calls().back().substr(5);

    std::vector<std::future<Answer>> waiting;
    // Has the service keep silent on one path and starts the command that asks there. It returns
    // once the request has arrived, so that the commands are known to be waiting.
    auto const start = [&](std::string const& command, TestClient::Arguments const& arguments, std::string const& path, std::string const& end) {
        service.answer_next(path, { .manner = HttpsServer::Reply::Silent });
        waiting.push_back(program.start(command, arguments));
        // Also ends if the command is answered early, or a command that never reached the service
        // would keep the loop going. The wait of a millisecond serves as the pause between looks.
        while (!service.calls().back().ends_with(end) && waiting.back().wait_for(1ms) == std::future_status::timeout) { }
    };
    // Turns the exchange away from the managed path, so that it goes on to the one by code, which
    // is the one kept silent.
    service.answer_next("/api/v1/desktop-score-sync/managed/*/exchange", { .status = 409, .body = R"({"code":"desktop_offline_exchange_upgrade_required"})" });
    start("exchange_managed_dressage_scores", {}, "/api/v1/desktop-score-sync/exchange", "-sync/exchange");
    start("refresh_managed_web_draw", any_program, "/api/v1/desktop-draw-sync/managed/*/programs/*/current", "/current");
    start("refresh_managed_workspace", {}, status, "/status");
    // Reading, saving a backup, closing and opening all succeed while three requests hang.
    program.call("get_desktop_draw", any_program);
    program.call("save_managed_workspace_backup");
    program.call("lock_desktop_roster");
    open(slot, code);
    // Closing has to end the waiting calls. The service never answers them, so get() below would
    // otherwise block.
    program.dispatcher.close();
    for (auto& answer : waiting)
        EXPECT_FALSE(answer.get().ok);
}

TEST_F(ManagedCommands, AdmitWhatTheOperatorMayDo)
{
    // What a copy allows even in "handoff". The next set is added while its holder may work, and
    // every other command is denied in both modes.
    std::set<std::string_view> const view { "get_workspace_status", "get_last_entry", "get_desktop_draw", "get_desktop_results", "get_desktop_readiness", "get_desktop_result_history", "save_managed_workspace_backup" };
    std::set<std::string_view> const work { "preview_desktop_roster_update", "preview_desktop_draw", "save_desktop_draw", "export_desktop_draw", "desktop_score_sync_status",
        "resolve_desktop_score_sync", "configure_desktop_jumping", "desktop_jumping_sync_status", "confirm_desktop_jumping_sync", "save_desktop_result", "prepare_desktop_report",
        "save_desktop_report_xlsx", "save_desktop_report_pdf", "open_desktop_report_folder", "start_managed_draw_lan", "stop_managed_draw_lan", "get_managed_draw_lan_status",
        "preview_managed_draw_lan", "confirm_managed_draw_lan", "release_managed_draw_lan", "list_managed_draw_lan_confirmed", "poll_managed_draw_lan_confirmed", "get_desktop_draw_lan_coordinator",
        "keep_desktop_draw_lan_coordinator" };
    std::vector<std::string> scoped;
    for (auto family : { workspace_commands(), roster_commands(), draw_commands(), coordination_commands(), result_commands(), exchange_commands(), report_commands(), backup_commands() }) {
        for (auto const& command : family) {
            // lock_desktop_roster would close the copy in the middle of the round, and all
            // commands after it would fail for that reason.
            if (command.name != "lock_desktop_roster" && command.name != "open_desktop_report_folder")
                scoped.emplace_back(command.name);
        }
    }
    scoped.emplace_back("save_managed_workspace_backup");

    sign_in();
    std::string code;
    open(prepare(code), code);
    auto const check = [&](bool may_work) {
        for (auto const& name : scoped) {
            bool const is_admitted = view.contains(name) || (may_work && work.contains(name));
            // Called without arguments, so an admitted command may well fail, but for another
            // reason. The scope is checked first, and therefore only managed_access_denied tells
            // that it was kept out.
            auto const answer = program.start(name).get();
            EXPECT_EQ(answer.json.find("managed_access_denied") == std::string::npos, is_admitted) << name << answer.json;
        }
    };
    check(true);
    organiser.withdraw();
    // The withdrawal changes the epoch, and with the old one every command would be refused as
    // workspace_changed.
    program.epoch = text_at(program.call("refresh_managed_workspace"), "epoch");
    check(false);
    // With the clock behind the time already seen the grant can't be relied on, so even the
    // commands for viewing are refused.
    clock.set_wall_clock_by(-1h);
    for (auto const& name : scoped)
        EXPECT_EQ(program.refusal(name), "managed_grant_expired") << name;
}

// The shipped program knows no organiser: nothing is asked, and nothing stored.
TEST_F(ManagedCommands, LendNothingWithoutAnOrganiser)
{
    TestProgram shipped(service.surroundings());
    // The identifier in braces, the channel "test" and a null code are all accepted in form, so
    // the refusal concerns the absent organiser and not the arguments.
    TestClient::Arguments arguments { { "competitionId", "{" + roster.competition.id + "}" }, { "channel", "test" }, { "operatorCode", json::Value {} } };
    EXPECT_EQ(shipped.refusal("prepare_managed_workspace", arguments), "managed_access_unavailable");
    // The channel is compared with its case, and this is found out before an organiser is looked
    // for.
    arguments["channel"] = "Test";
    EXPECT_EQ(shipped.refusal("prepare_managed_workspace", arguments), "managed_access_denied");
    EXPECT_EQ(shipped.refusal("generate_managed_operator_code"), "managed_access_denied");
    EXPECT_EQ(shipped.refusal("redeem_managed_lan_invite", { { "channel", "test" }, { "code", any_code }, { "operatorCode", "2222222222222222" } }), "managed_access_unavailable");
    shipped.call("login_desktop_account", { { "channel", "production" }, { "email", service.email }, { "password", service.password } });
    // Before signing in the same command was denied. Now the account is there, and what is missing
    // is the organiser.
    EXPECT_EQ(shipped.refusal("generate_managed_operator_code"), "managed_access_unavailable");
    EXPECT_TRUE(shipped.call<std::vector<ManagedWorkspaceEntry>>("list_managed_workspaces").empty());
    // None of the refused calls has left so much as the directory for copies behind.
    EXPECT_FALSE(exists(shipped.data_folder.path / "managed-workspaces"));
}
