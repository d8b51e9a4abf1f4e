#pragma once

#include "coordination/ConfirmedOrders.h"
#include "coordination/Coordinator.h"
#include "draw/DrawRecords.h"
#include "support/OfficeNetwork.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

// The same file at every computer of the office.
inline TestClient::Arguments const& roster_file()
{
    static auto const file = package_and_code(make_roster(R"({ "programs": [
        { "name": "Утро", "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Ветер"]] }
    ] })"),
        any_code);
    return file;
}

inline std::string const morning = sketched_id("Утро");

inline TestClient::Arguments at(DrawLanEndpoint const& coordinator, TestClient::Arguments more = {})
{
    more.insert({ { "address", coordinator.address.substr(0, coordinator.address.find(':')) }, { "code", coordinator.code }, { "programId", morning } });
    return more;
}

// What an operator does at one of the office's computers.
struct Secretary {
    TestClient& page;
    std::string program_id = morning;

    void open_competition() { page.epoch = text_at(page.call("import_workspace_slot", roster_file()), "epoch"); }

    // Draws anew and answers the number of the saved revision.
    std::uint32_t draw(char seed)
    {
        auto const saved = page.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", program_id } }).revision;
        DesktopDrawProposal const proposal { .expected_revision = saved, .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, seed) };
        auto const preview = page.call<DesktopDrawPreview>("preview_desktop_draw", { { "programId", program_id }, { "proposal", json::to_value(proposal) } });
        page.call("save_desktop_draw", { { "programId", program_id }, { "proposal", json::to_value(preview.proposal) }, { "token", preview.token }, { "reason", "иначе" }, { "replaceConfirmed", true } });
        return saved + 1;
    }

    // Draws anew, has it confirmed, and answers the coordinator's number.
    std::uint32_t confirm(DrawLanEndpoint const& coordinator, char seed)
    {
        auto const revision = draw(seed);
        auto const lease_id = text_at(page.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId");
        page.call("confirm_desktop_draw_lan", at(coordinator, { { "revision", revision }, { "leaseId", lease_id }, { "reason", "готово" } }));
        return page.call<DesktopDrawLanConfirmed>("poll_desktop_draw_lan_confirmed", at(coordinator)).revision;
    }
};
