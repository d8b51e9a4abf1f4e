#include "support/StandInService.h"
#include "support/TestProgram.h"

using namespace std::literals;

struct AccountCommandsTest : testing::Test {
    // Stands before the program and the login, because both are built from it and members are made
    // in the order of their declaration.
    StandInService service;
    TestProgram program { service.surroundings() };
    DesktopRoster const roster = make_roster(R"({ "programs": [{ "name": "Езда", "starts": [["Белова Анна", "Гранит"]] }] })");

    TestClient::Arguments const login { { "channel", "production" }, { "email", service.email }, { "password", service.password } };
};

TEST_F(AccountCommandsTest, TheSecretaryTakesACompetitionFromHerAccount)
{
    service.add_competition(roster);
    EXPECT_EQ(text_at(program.call("login_desktop_account", login), "kind"), "secondFactor");
    auto const account = program.call("complete_desktop_account_second_factor", { { "code", service.code }, { "recovery", false } });
    auto const competition = text_at(account.find("competitions")->get<json::Value::Array>()->front(), "id");
    // The id is taken with this prefix in mixed case here, and bare in the next command.
    EXPECT_EQ(*program.call("get_desktop_account_competition_access", { { "competitionId", "URN:uuid:" + competition } }).find("export"), true);
    auto const package = program.call("download_desktop_account_package", { { "competitionId", competition } });
    auto const opened = program.call("import_workspace_slot", *package.get<json::Value::Object>());
    EXPECT_EQ(json::read<DesktopRoster>(*opened.find("roster")).value(), roster);
    EXPECT_EQ(*program.call("logout_desktop_account").find("logoutConfirmed"), true);
}

TEST_F(AccountCommandsTest, FailuresAreBareNames)
{
    EXPECT_EQ(program.start("refresh_desktop_account").get().json, R"("sign_in_required")");
    // The second id has one digit too few in its last group, and the third has all 32 digits but
    // no hyphens.
    for (auto const* id : { "a", "0a000000-0000-4000-8000-00000000000", "{0a00000000004000800000000000000a}" })
        EXPECT_EQ(program.refusal("get_desktop_account_competition_access", { { "competitionId", id } }), "invalid_input") << id;
    EXPECT_NE(program.refusal("complete_desktop_account_second_factor", { { "code", "1" }, { "recovery", "false" } }).find("the argument recovery"), std::string::npos);
}

TEST_F(AccountCommandsTest, NothingElseWaitsForTheService)
{
    service.has_second_factor = false;
    service.answer_next("/api/v1/auth/login", { .manner = HttpsServer::Reply::Silent });
    auto login_answer = program.start("login_desktop_account", login);
    // The login must have reached the service before the others ask, or they could find nothing to
    // be busy with.
    while (service.calls().empty())
        std::this_thread::sleep_for(1ms);
    EXPECT_EQ(program.refusal("get_desktop_account"), "busy");
    EXPECT_EQ(program.refusal("refresh_desktop_account"), "busy");
    program.call("import_workspace_slot", package_and_code(roster, any_code));
    auto logout = program.start("logout_desktop_account");
    EXPECT_EQ(logout.wait_for(50ms), std::future_status::timeout);

    auto const start = std::chrono::steady_clock::now();
    program.dispatcher.close();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
    EXPECT_EQ(login_answer.get().json, R"("unavailable")");
    // The service has not answered, so the confirmation is null, and the program is signed out all
    // the same.
    EXPECT_EQ(logout.get().json, R"({"kind":"signedOut","logoutConfirmed":null})");
}
