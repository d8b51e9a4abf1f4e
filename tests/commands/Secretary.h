/*
 * Gives the coordination tests a shared roster file and a secretary who works at one computer
 * through its page. Opening the competition comes first, since it imports the roster and gives the
 * page its epoch. After that a draw can be saved, and confirming saves a new draw and takes it
 * through the coordinator. Both answer with a revision number, one local and one of the
 * coordinator.
 */
#pragma once

#include "coordination/ConfirmedOrders.h"
#include "coordination/Coordinator.h"
#include "draw/DrawRecords.h"
#include "platform/Files.h"
#include "support/OfficeNetwork.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "workspace/SavedFiles.h"

// The same file at every computer of the office.
inline TestClient::Arguments const& roster_file()
{
    static auto const file = package_and_code(make_roster(R"({ "programs": [
        { "name": "Утро", "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Ветер"]] },
        { "name": "Вечер", "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Ветер"], ["Юдина", "Алмаз"], ["Зорин", "Буран"]] }
    ] })"),
        any_code);
    return file;
}

// The ids follow from the program names, so these must match the names in the roster above.
inline std::string const morning = sketched_id("Утро");
inline std::string const evening = sketched_id("Вечер");

inline TestClient::Arguments at(DrawLanEndpoint const& coordinator, TestClient::Arguments more = {})
{
    // The address is cut at the colon, which leaves the host; one without a colon stays whole.
    // Inserting keeps keys that are already there, so a caller can bring another program than the
    // morning one.
    more.insert({ { "address", coordinator.address.substr(0, coordinator.address.find(':')) }, { "code", coordinator.code }, { "programId", morning } });
    return more;
}

// What an operator carries to another computer.
inline Bytes read_saved_file(SavedFileLocation const& file)
{
    return read_file(std::filesystem::path(file.directory) / file.filename, 64 << 20).value();
}

// What an operator does at one of the office's computers.
struct Secretary {
    TestClient& page;
    std::string program_id = morning;

    void open_competition() { page.epoch = text_at(page.call("import_workspace_slot", roster_file()), "epoch"); }

    // Draws anew and answers the number of the saved revision.
    std::uint32_t draw(char seed)
    {
        // The proposal names the revision it replaces, and the preview returns the proposal
        // together with a token. Both go into the save as they came. With revision 2 saved, the
        // new one is 3.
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
        auto const of_program = [&](TestClient::Arguments more = {}) {
            // Set before the call, so that the morning default does not take its place.
            more.emplace("programId", program_id);
            return at(coordinator, std::move(more));
        };
        // The lease from the preview ties the confirmation to it, so both name the same revision.
        // The number is then read back from the coordinator's confirmed draw, as it need not equal
        // the local one.
        auto const lease_id = text_at(page.call("preview_desktop_draw_lan", of_program({ { "revision", revision } })), "leaseId");
        page.call("confirm_desktop_draw_lan", of_program({ { "revision", revision }, { "leaseId", lease_id }, { "reason", "готово" } }));
        return page.call<DesktopDrawLanConfirmed>("poll_desktop_draw_lan_confirmed", of_program()).revision;
    }
};
