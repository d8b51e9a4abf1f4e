#include <gtest/gtest.h>

#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "update/RosterUpdate.h"

static std::string const new_code = "ICEiIyQlJicoKSorLC0uLzAxMjM0NTY3ODk6Ozw9Pj8";

static TestClient::Arguments package(std::string const& exported_at, std::string const& starts, std::string const& code)
{
    auto roster = make_roster(R"({ "exportedAt": ")" + exported_at + R"(", "programs": [{ "name": "Езда", "starts": [)" + starts + "] }] }");
    return package_and_code(roster, code);
}

TEST(RosterUpdateCommands, MakeABackupThatOpensWithTheNewerCode)
{
    auto const old_package = package("2026-09-10T15:00:00Z", R"(["Белова", "Гранит"])", any_code);
    auto new_package = package("2026-09-11T15:00:00Z", R"(["Белова", "Гранит"], ["Лаптева", "Туман"])", new_code);
    TestProgram office;
    for (auto const* command : { "compare_desktop_roster", "preview_desktop_roster_update" })
        EXPECT_EQ(office.refusal(command, new_package), "draw_locked");
    office.call("import_desktop_roster", old_package);

    auto const comparison = office.call<DesktopRosterComparison>("compare_desktop_roster", new_package);
    ASSERT_EQ(comparison.entries.size(), 1);
    EXPECT_EQ(comparison.entries[0].incoming, "Лаптева — Туман · Езда · Общий зачёт");
    auto const preview = office.call<DesktopRosterUpdatePreview>("preview_desktop_roster_update", new_package);
    EXPECT_EQ(preview.comparison, comparison);
    EXPECT_TRUE(preview.blockers.empty());

    new_package["token"] = std::string(64, '0');
    EXPECT_EQ(office.refusal("export_desktop_roster_update", new_package), "roster_conflict");
    EXPECT_FALSE(std::filesystem::exists(office.data_folder.path / "backups"));
    new_package["token"] = preview.token;
    auto const location = office.call<SavedFileLocation>("export_desktop_roster_update", new_package);

    auto const backup = read_file(std::filesystem::path(location.directory) / location.filename, 64 << 20).value();
    EXPECT_EQ(office.refusal("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", any_code } }, backup), "backup_invalid");
    auto const updated = office.call("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", new_code } }, backup);
    EXPECT_EQ(updated.find("roster")->find("entries")->get<json::Value::Array>()->size(), 2);
}
