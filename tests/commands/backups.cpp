#include <gmock/gmock.h>

#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "workspace/SavedFiles.h"

namespace fs = std::filesystem;

static std::string const code = "AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8";
static TestClient::Headers const code_header { { "x-trevalon-transfer-code", code } };

static std::string text_at(json::Value const& answer, std::string_view key)
{
    auto const* value = answer.find(key);
    return value ? *value->get<std::string>() : "";
}

static TestClient::Arguments spring_cup()
{
    auto roster = make_roster(R"({ "programs": [{ "name": "Езда", "starts": [["Белова Анна", "Гранит"]] }] })");
    return { { "packageText", make_roster_package(roster, code) }, { "transferCode", code } };
}

static Bytes read_backup(SavedFileLocation const& location)
{
    return read_file(fs::path(location.directory) / location.filename, 64 << 20).value();
}

TEST(Backups, AreRestoredIntoTheDataFolderOrIntoANewSlot)
{
    TestProgram office;
    EXPECT_EQ(office.refusal("save_desktop_backup"), "draw_locked");
    auto opened = office.call("import_desktop_roster", spring_cup());
    auto location = office.call<SavedFileLocation>("save_desktop_backup");
    EXPECT_EQ(location.directory, office.data_folder.path / "backups");
    auto const backup = read_backup(location);
    EXPECT_EQ(office.refusal("restore_desktop_backup", {}, code_header, backup), "backup_destination_not_empty");

    // The computer already has a competition, so the restored one gets a slot.
    auto slot = office.call("restore_workspace_slot", {}, code_header, backup);
    EXPECT_EQ(*slot.find("roster"), *opened.find("roster"));
    EXPECT_EQ(*slot.find("status"), *opened.find("status"));
    EXPECT_EQ(office.refusal("restore_workspace_slot", {}, code_header, backup), "workspace_busy");
    office.epoch = text_at(slot, "epoch");
    EXPECT_EQ(office.refusal("restore_desktop_backup", {}, code_header, backup), "workspace_changed");
    EXPECT_EQ(office.call<SavedFileLocation>("save_desktop_backup").directory, office.data_folder.path / "workspaces" / text_at(slot, "slotId") / "backups");

    TestProgram other_office;
    EXPECT_EQ(other_office.call("restore_desktop_backup", {}, code_header, backup), opened);
    EXPECT_EQ(other_office.call("get_workspace_status"), *opened.find("status"));
    other_office.call("save_desktop_backup");
}

TEST(Backups, ThatAreRefusedLeaveNothingBehind)
{
    TestProgram program;
    for (auto const* command : { "restore_desktop_backup", "restore_workspace_slot" }) {
        EXPECT_EQ(program.refusal(command), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, code_header, Bytes {}), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, code_header, Bytes((64 << 20) + 1)), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, code_header, Bytes(64 << 20)), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, {}, Bytes(1)), "invalid_transfer_code");
    }
    EXPECT_EQ(program.call("list_workspace_slots"), json::Value(json::Value::Array {}));
    EXPECT_EQ(program.refusal("save_desktop_backup"), "draw_locked");
}
