/*
 * Checks how a newer roster package replaces an imported one, and how a program without a start
 * list fares beside one that has it. Each test sketches a roster, packs it with a transfer code
 * and hands both to a program run within the test. The first goes from import through comparison,
 * preview and export to a restore, and the token from the preview is what lets the export through.
 * The second asks for readiness, reports and an update preview.
 */
#include <gtest/gtest.h>

#include "reports/Report.h"
#include "results/Readiness.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "update/RosterUpdate.h"

static std::string const new_code = "ICEiIyQlJicoKSorLC0uLzAxMjM0NTY3ODk6Ozw9Pj8";

static TestClient::Arguments package(std::string const& exported_at, std::string const& starts, std::string const& code)
{
    // The starts are pasted in as JSON, so a caller writes the brackets of each pair and the
    // commas between them.
    auto roster = make_roster(R"({ "exportedAt": ")" + exported_at + R"(", "programs": [{ "name": "Езда", "starts": [)" + starts + "] }] }");
    return package_and_code(roster, code);
}

TEST(RosterUpdateCommands, MakeABackupThatOpensWithTheNewerCode)
{
    auto const old_package = package("2026-09-10T15:00:00Z", R"(["Белова", "Гранит"])", any_code);
    auto new_package = package("2026-09-11T15:00:00Z", R"(["Белова", "Гранит"], ["Лаптева", "Туман"])", new_code);
    TestProgram office;
    // With no roster imported yet there is nothing to compare with, and both commands refuse.
    for (auto const* command : { "compare_desktop_roster", "preview_desktop_roster_update" })
        EXPECT_EQ(office.refusal(command, new_package), "draw_locked");
    office.call("import_desktop_roster", old_package);

    auto const comparison = office.call<DesktopRosterComparison>("compare_desktop_roster", new_package);
    ASSERT_EQ(comparison.entries.size(), 1);
    EXPECT_EQ(comparison.entries[0].incoming, "Лаптева — Туман · Езда · Общий зачёт");
    auto const preview = office.call<DesktopRosterUpdatePreview>("preview_desktop_roster_update", new_package);
    EXPECT_EQ(preview.comparison, comparison);
    EXPECT_TRUE(preview.blockers.empty());

    // A token other than the preview's is refused before anything is written, so not even the
    // backups folder appears.
    new_package["token"] = std::string(64, '0');
    EXPECT_EQ(office.refusal("export_desktop_roster_update", new_package), "roster_conflict");
    EXPECT_FALSE(std::filesystem::exists(office.data_folder.path / "backups"));
    new_package["token"] = preview.token;
    auto const location = office.call<SavedFileLocation>("export_desktop_roster_update", new_package);

    auto const backup = read_file(std::filesystem::path(location.directory) / location.filename, 64 << 20).value();
    // The backup opens with the code of the newer package, not with the one under which the first
    // roster was imported.
    EXPECT_EQ(office.refusal("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", any_code } }, backup), "backup_invalid");
    auto const updated = office.call("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", new_code } }, backup);
    // One entry from the first roster and one added by the update make two.
    EXPECT_EQ(updated.find("roster")->find("entries")->get<json::Value::Array>()->size(), 2);
}

// A pair that stands in two individual classes makes no start, and its program has neither starts nor results.
TEST(RosterUpdateCommands, AreNotHeldUpByAProgramWithoutStarts)
{
    auto roster = make_roster(R"({ "programs": [
        { "name": "Езда", "starts": [["Белова", "Гранит"], ["Белова", "Гранит", "Юниоры"]] },
        { "name": "Шаг", "startsAt": "2026-09-12T06:00:00Z", "minutesBetweenDrawnStarts": 6, "starts": [["Лаптева", "Туман"]] }
    ] })");
    TestProgram office;
    office.call("import_desktop_roster", package_and_code(roster, any_code));
    EXPECT_EQ(office.refusal("get_desktop_draw", { { "programId", sketched_id("Езда") } }), "draw_input_invalid");

    auto const readiness = office.call<DesktopReadiness>("get_desktop_readiness").programs;
    ASSERT_EQ(readiness.size(), 2);
    EXPECT_FALSE(readiness[0].has_start_list);
    // Both entries of the pair count as admitted, though they give no start.
    EXPECT_EQ(readiness[0].admitted_count, 2);
    EXPECT_TRUE(readiness[1].has_start_list);

    auto report = [](char const* kind) { return TestClient::Arguments { { "selection", json::Value::Object { { "kind", kind } } } }; };
    auto const master_list = office.call<DesktopReportPreview>("prepare_desktop_report", report("master_list")).model;
    EXPECT_EQ(master_list.sections.at(0).rows.size(), 2);
    EXPECT_EQ(office.refusal("prepare_desktop_report", report("final_protocol")), "draw_input_invalid");

    roster.exported_at = "2026-09-11T15:00:00Z";
    // The new class belongs to the second program, and the first one's lack of starts must not
    // block the update.
    roster.programs[1].classes.push_back({ sketched_id("Дети"), "Дети" });
    EXPECT_TRUE(office.call<DesktopRosterUpdatePreview>("preview_desktop_roster_update", package_and_code(roster, new_code)).blockers.empty());
}
