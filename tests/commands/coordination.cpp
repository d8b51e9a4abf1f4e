#include <gtest/gtest.h>

#include "commands/Secretary.h"
#include "coordination/FollowedCoordinator.h"
#include "database/Query.h"
#include "platform/Files.h"

using namespace std::chrono_literals;

TEST(CoordinationCommands, LeadFromADrawToTheSameListEverywhere)
{
    OfficeNetwork const network;
    TestProgram office;
    TestProgram station;
    EXPECT_EQ(office.call("get_desktop_draw_lan_status"), json::Value());
    EXPECT_EQ(office.refusal("start_desktop_draw_lan", { { "address", "10.0.0.1" } }), "draw_locked");
    EXPECT_EQ(office.refusal("start_desktop_draw_lan", { { "address", "10.0.0.1:47652" } }), "draw_input_invalid");
    Secretary { office }.open_competition();
    Secretary { station }.open_competition();
    EXPECT_EQ(office.call("get_desktop_draw_lan_failover_state"), json::parse(R"({"protectedPrimary":false,"reserve":"none","awaitingReturn":false,"retired":false,"returned":false,"rearming":false})").value());

    auto const coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", " 10.0.0.1 " } });
    EXPECT_EQ(office.call<DrawLanEndpoint>("get_desktop_draw_lan_status"), coordinator);
    EXPECT_EQ(station.call("poll_desktop_draw_lan_confirmed", at(coordinator)), json::Value());

    auto const revision = Secretary { station }.draw('a');
    EXPECT_EQ(station.refusal("preview_desktop_draw_lan", at(coordinator, { { "revision", revision + 1 } })), "draw_revision_not_found");
    auto const lease_id = text_at(station.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId");
    EXPECT_EQ(text_at(station.call("release_desktop_draw_lan", at(coordinator, { { "leaseId", lease_id } })), "kind"), "released");
    auto const next_lease_id = text_at(station.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId");
    EXPECT_EQ(text_at(station.call("confirm_desktop_draw_lan", at(coordinator, { { "revision", revision }, { "leaseId", next_lease_id }, { "reason", "готово" } })), "kind"), "saved");

    auto const confirmed = station.call<DesktopDrawLanConfirmed>("poll_desktop_draw_lan_confirmed", at(coordinator));
    EXPECT_EQ(confirmed.revision, 1);
    auto const saved = office.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", morning } });
    EXPECT_EQ(confirmed.list, saved.current);
    EXPECT_EQ(confirmed.settings, saved.settings);
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 1);

    office.call("stop_desktop_draw_lan");
    EXPECT_EQ(office.call("get_desktop_draw_lan_status"), json::Value());
    EXPECT_EQ(station.refusal("poll_desktop_draw_lan_confirmed", at(coordinator)), "draw_unavailable");
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 1);
}

namespace {

// "done", the code of the refusal, or "asks" where the operator may decide that the orders of another coordinator go.
std::string try_call(TestClient& page, std::string const& name, TestClient::Arguments arguments, bool replace = false)
{
    if (replace)
        arguments.emplace("replaceOrders", true);
    auto const answer = page.start(name, std::move(arguments)).get();
    if (answer.ok)
        return "done";
    auto const refusal = json::parse(answer.json).value();
    auto const code = text_at(refusal, "code");
    return answer.json.find("\"replaceOrders\":true") == std::string::npos ? code : "asks";
}

}

// On the day before, somebody has started a coordinator on a station.
TEST(CoordinationCommands, LeaveAWrongCoordinatorWhenTheOperatorAgrees)
{
    OfficeNetwork const network;
    TestProgram office;
    TestProgram wrong;
    TestProgram station;
    for (auto* page : { &office, &wrong, &station })
        Secretary { *page }.open_competition();
    auto const received = [&] { return station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(); };
    TestClient::Arguments const office_address { { "address", "10.0.0.1" } };
    TestClient::Arguments const wrong_address { { "address", "10.0.0.2" } };
    TestClient::Arguments const station_address { { "address", "10.0.0.3" } };

    auto const by_mistake = wrong.call<DrawLanEndpoint>("start_desktop_draw_lan", wrong_address);
    EXPECT_EQ(Secretary { station }.confirm(by_mistake, 'a'), 1);
    wrong.call("poll_desktop_draw_lan_confirmed", at(by_mistake));
    wrong.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(wrong, "start_desktop_draw_lan", wrong_address), "done") << "it has only orders of its own";
    wrong.call("stop_desktop_draw_lan");

    // The right one has confirmed nothing yet.
    auto coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", office_address);
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator)), "asks");
    EXPECT_EQ(received(), 1);
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "done");
    EXPECT_EQ(received(), 0);
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "asks") << "it follows a coordinator without orders";

    // Or it has.
    EXPECT_EQ(Secretary { station }.confirm(coordinator, 'b'), 1);
    EXPECT_EQ(try_call(wrong, "poll_desktop_draw_lan_confirmed", at(coordinator)), "asks");
    EXPECT_EQ(try_call(wrong, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "done");
    EXPECT_EQ(try_call(wrong, "poll_desktop_draw_lan_confirmed", at(coordinator)), "done");
    office.call("stop_desktop_draw_lan");
    for (auto* page : { &wrong, &station })
        EXPECT_EQ(try_call(*page, "start_desktop_draw_lan", wrong_address), "asks");

    // The operator wants another coordinator after all.
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address, true), "done");
    EXPECT_EQ(received(), 0);
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "draw_lan_busy");
    station.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "done");
    station.call("stop_desktop_draw_lan");

    // It has heard nothing of its coordinator since the competition was opened.
    station.call("keep_desktop_draw_lan_coordinator", { { "coordinator", json::to_value(DrawLanAccess { "10.0.0.1", coordinator.code }) } });
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "asks");
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address, true), "done");
    station.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "done");
}

TEST(CoordinationCommands, KeepNothingOpenForAPageThatIsGone)
{
    OfficeNetwork const network;
    TestProgram office;
    Secretary { office }.open_competition();
    office.call("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
    remove_all(office.data_folder.path / "workspaces"); // where the coordinator would have to sign off

    std::promise<void> closed;
    office.dispatcher.close_workspace([&] { closed.set_value(); });
    closed.get_future().wait();
    office.epoch = {};
    Secretary { office }.open_competition();
}

TEST(CoordinationCommands, KeepTheCodeOfTheCoordinatorSealed)
{
    TestProgram station;
    Secretary { station }.open_competition();
    EXPECT_EQ(station.call("get_desktop_draw_lan_coordinator"), json::Value());
    auto const access = json::to_value(DrawLanAccess { "10.0.0.1", "a-code-of-22-characters" });
    for (int i = 0; i < 2; ++i)
        station.call("keep_desktop_draw_lan_coordinator", { { "coordinator", access } });

    station.call("lock_desktop_roster");
    station.epoch = {};
    Secretary { station }.open_competition();
    EXPECT_EQ(station.call("get_desktop_draw_lan_coordinator"), access);
    for (auto const& entry : std::filesystem::recursive_directory_iterator(station.data_folder.path)) {
        if (entry.is_regular_file()) {
            EXPECT_EQ(text_of(read_file(entry.path(), 1 << 20).value()).find("a-code-of"), std::string::npos) << entry.path();
        }
    }

    station.call("keep_desktop_draw_lan_coordinator");
    EXPECT_EQ(station.call("get_desktop_draw_lan_coordinator"), json::Value());
}

// The coordinator's computer answers the connection and nothing else.
TEST(CoordinationCommands, EndWithTheCompetitionAndHoldUpNobody)
{
    OfficeNetwork const network;
    TestProgram station;
    Secretary { station }.open_competition();
    auto const revision = Secretary { station }.draw('a');
    auto silent = Listener::open(parse_draw_lan_address("10.0.0.1").value(), {}).value();
    DrawLanEndpoint const coordinator { "10.0.0.1", std::string(22, 'A') };

    auto preview = station.start("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } }));
    auto poll = station.start("poll_desktop_draw_lan_confirmed", at(coordinator));
    auto const first = silent.accept(5s).value();
    auto const second = silent.accept(5s).value();
    EXPECT_EQ(station.refusal("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "draw_lan_busy");
    station.call("start_desktop_draw_lan", { { "address", "10.0.0.2" } });

    auto const begin = std::chrono::steady_clock::now();
    station.call("lock_desktop_roster");
    for (auto* waiting : { &preview, &poll })
        EXPECT_NE(waiting->get().json.find("draw_locked"), std::string::npos);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 1s);
    EXPECT_TRUE(Listener::open(parse_draw_lan_address("10.0.0.2").value(), {})) << "the own coordinator has ended as well";
}

TEST(KilledCoordinator, ConfirmsEveryOrderOnceOrNotAtAll)
{
    OfficeNetwork const network;
    TemporaryFolder const folder;
    TestProgram station;
    Secretary { station }.open_competition();
    auto office = std::make_unique<TestProcess>(folder.path);
    office->call("import_desktop_roster", roster_file());

    constexpr int kills = 20;
    std::chrono::nanoseconds duration {};
    for (int kill = 0; kill <= kills; ++kill) {
        auto coordinator = office->call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
        auto const revision = Secretary { station }.draw("abcdef"[kill % 6]);
        auto const review = [&] { return text_at(station.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId"); };
        auto const confirm = [&](std::string const& lease_id) {
            return station.start("confirm_desktop_draw_lan", at(coordinator, { { "revision", revision }, { "leaseId", lease_id }, { "reason", "готово" } }));
        };

        // The first is left alone. The others are cut off somewhere between their beginning and their answer.
        auto const lease_id = review();
        auto const begin = std::chrono::steady_clock::now();
        auto answer = confirm(lease_id);
        if (kill == 0) {
            answer.wait();
            duration = std::chrono::steady_clock::now() - begin;
        }
        std::this_thread::sleep_for(duration * kill / kills);
        office->kill();
        bool const is_known = answer.get().ok;

        // The coordinator comes back, and the station repeats its confirmation.
        office = std::make_unique<TestProcess>(folder.path);
        office->call("open_desktop_roster", { { "transferCode", any_code } });
        coordinator = office->call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
        auto repeated = confirm(lease_id).get();
        if (!repeated.ok) {
            EXPECT_FALSE(is_known);
            EXPECT_NE(repeated.json.find("draw_lan_lease_expired"), std::string::npos) << repeated.json;
            repeated = confirm(review()).get();
        }
        EXPECT_EQ(repeated.json, "{\"kind\":\"saved\",\"revision\":" + std::to_string(kill + 1) + "}");
        office->call("stop_desktop_draw_lan");
    }
}
