#include <gtest/gtest.h>

#include "coordination/ConfirmedOrders.h"
#include "coordination/Coordinator.h"
#include "database/Query.h"
#include "draw/DrawRecords.h"
#include "support/OfficeNetwork.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

using namespace std::chrono_literals;

namespace {

// The same file at every computer of the office.
TestClient::Arguments const& roster_file()
{
    static auto const file = package_and_code(make_roster(R"({ "programs": [
        { "name": "Утро", "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Ветер"]] }
    ] })"),
        any_code);
    return file;
}

std::string const morning = sketched_id("Утро");

// What a secretary does at one of the office's computers.
struct Secretary {
    TestClient& page;

    void open_competition() { page.epoch = text_at(page.call("import_workspace_slot", roster_file()), "epoch"); }

    // Draws anew and answers the number of the saved revision.
    std::uint32_t draw(char seed)
    {
        auto const saved = page.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", morning } }).revision;
        DesktopDrawProposal const proposal { .expected_revision = saved, .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, seed) };
        auto const preview = page.call<DesktopDrawPreview>("preview_desktop_draw", { { "programId", morning }, { "proposal", json::to_value(proposal) } });
        page.call("save_desktop_draw", { { "programId", morning }, { "proposal", json::to_value(preview.proposal) }, { "token", preview.token }, { "reason", "иначе" }, { "replaceConfirmed", true } });
        return saved + 1;
    }
};

TestClient::Arguments at(DrawLanEndpoint const& coordinator, TestClient::Arguments more = {})
{
    more.insert({ { "address", coordinator.address.substr(0, coordinator.address.find(':')) }, { "code", coordinator.code }, { "programId", morning } });
    return more;
}

}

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
    EXPECT_EQ(confirmed.list, office.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", morning } }).current);
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 1);

    office.call("stop_desktop_draw_lan");
    EXPECT_EQ(office.call("get_desktop_draw_lan_status"), json::Value());
    EXPECT_EQ(station.refusal("poll_desktop_draw_lan_confirmed", at(coordinator)), "draw_unavailable");
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 1);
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
        printf("%d known %d\n", kill, is_known);
    }
}
