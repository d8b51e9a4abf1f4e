/*
 * Follows competitions through import, opening, closing and finding by their code, both in slots
 * and in the data folder itself. Opening or importing a slot gives an epoch, which the test
 * program sends with its later commands, and an epoch of a former opening is refused. Other tests
 * check that a refused import leaves nothing on the disk, that no plain secret lies there, that
 * closing doesn't wait for the file manager, and that two processes sharing a folder end up with
 * one competition.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "database/WorkspaceDatabase.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

namespace fs = std::filesystem;

// Has the form of a good code and differs only in its first character, so it gets past the check
// of the form and fails at the package.
static std::string const other_code = 'B' + any_code.substr(1);

static TestClient::Arguments package(std::string_view sketch)
{
    return package_and_code(make_roster(sketch), any_code);
}

// Reads each regular file as a whole and looks for the bytes as they are. It finds plain text in
// databases too, but nothing that is stored in another encoding.
static std::vector<std::string> files_with(fs::path const& folder, std::string_view secret)
{
    std::vector<std::string> names;
    for (auto const& entry : fs::recursive_directory_iterator(folder)) {
        if (!entry.is_regular_file())
            continue;
        std::ifstream file(entry.path());
        if (std::string(std::istreambuf_iterator(file), {}).find(secret) != std::string::npos)
            names.push_back(entry.path());
    }
    return names;
}

TEST(Competitions, AreAddedClosedAndFoundAgain)
{
    TestProgram program;
    EXPECT_EQ(program.call("list_workspace_slots"), json::Value(json::Value::Array {}));
    auto spring = package(R"({ "name": "Кубок весны", "programs": [{ "name": "Езда", "starts": [["Белова Анна", "Гранит"]] }] })");

    auto opening = program.call("import_workspace_slot", spring);
    auto slot = text_at(opening, "slotId");
    auto first_epoch = text_at(opening, "epoch");
    EXPECT_EQ(text_at(*opening.find("roster")->find("competition"), "name"), "Кубок весны");
    // The whole text is compared, so a new field in the status has to be added here. The workspace
    // has a general name, and the name of the competition isn't in the status.
    EXPECT_EQ(json::write(*opening.find("status")), R"({"operationCount":2,"rosterImported":true,"schemaVersion":)" + std::to_string(workspace_schema_version) + R"(,"workspace":{"name":"Локальный состав"}})");
    program.epoch = first_epoch;
    program.call("get_workspace_status");

    // While a competition is open, no other one is.
    EXPECT_EQ(program.refusal("import_workspace_slot", spring), "workspace_busy");
    EXPECT_EQ(program.refusal("open_workspace_slot", { { "slotId", "legacy" }, { "transferCode", any_code } }), "workspace_busy");
    // The page carries the epoch of a slot, so the command for the data folder is refused for that
    // reason and not as busy.
    EXPECT_EQ(program.refusal("import_desktop_roster", spring), "workspace_changed");

    // Opening it anew leaves the page behind that still shows the former opening.
    program.epoch = text_at(program.call("open_workspace_slot", { { "slotId", slot }, { "transferCode", any_code } }), "epoch");
    EXPECT_NE(program.epoch, first_epoch);
    program.call("get_workspace_status");
    program.epoch = first_epoch;
    EXPECT_EQ(program.refusal("get_workspace_status"), "workspace_changed");
    EXPECT_EQ(program.refusal("lock_desktop_roster"), "workspace_changed");

    program.epoch = text_at(program.call("open_workspace_slot", { { "slotId", slot }, { "transferCode", any_code } }), "epoch");
    // Closing ends even the epoch that was given a moment ago, and a page without an epoch doesn't
    // get in either.
    program.call("lock_desktop_roster");
    EXPECT_EQ(program.refusal("get_workspace_status"), "workspace_changed");
    program.epoch.reset();
    EXPECT_EQ(program.refusal("get_workspace_status"), "workspace_changed");

    // The code alone is enough to find the slot, without knowing its id and while nothing is open.
    auto found = program.call("find_workspace_slots_by_code", { { "transferCode", any_code } });
    EXPECT_EQ(json::write(found), R"([{"endsOn":"2026-09-13","id":")" + slot + R"(","name":"Кубок весны","startsOn":"2026-09-12"}])");
    program.call("open_workspace_slot", { { "slotId", slot }, { "transferCode", any_code } });

    // Checked while the competition is open, so that working files of the database are searched as
    // well.
    EXPECT_THAT(files_with(program.data_folder.path, any_code), testing::IsEmpty());
    EXPECT_THAT(files_with(program.data_folder.path, text_of(any_key)), testing::IsEmpty());
    EXPECT_THAT(files_with(program.data_folder.path, "Кубок весны"), testing::IsEmpty());
}

TEST(Competitions, CanBeClosedWhileTheFileManagerStarts)
{
    TestProgram program;
    program.epoch = text_at(program.call("import_workspace_slot", package(R"({ "programs": [] })")), "epoch");
    auto const tools = program.data_folder.path / "tools";
    fs::create_directory(tools);
    // Stands in for the file manager: it leaves a mark that it has started, and then takes a
    // second to end.
    std::ofstream(tools / "xdg-open") << "#!/bin/sh\ntouch '" + tools.native() + "/started'; sleep 1";
    fs::permissions(tools / "xdg-open", fs::perms::owner_all);
    // The folder goes to the front, so that this script is found before one of the system. The
    // change holds for the whole test process and isn't taken back.
    setenv("PATH", (tools.native() + ":" + std::getenv("PATH")).c_str(), 1);

    auto shown = program.start("open_desktop_backup_folder");
    // Also ends when the command has answered without starting the script, or a failure would keep
    // the test here forever.
    while (!exists(tools / "started") && shown.wait_for(std::chrono::milliseconds(1)) == std::future_status::timeout) {
    }
    program.call("lock_desktop_roster");
    // The script is still asleep, so closing the competition has not waited for it.
    EXPECT_EQ(shown.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    EXPECT_TRUE(shown.get().ok);
}

TEST(Competitions, ComeInWholeOrNotAtAll)
{
    TestProgram program;
    auto spring = make_roster_package(make_roster(R"({ "programs": [] })"), any_code);
    struct Case {
        std::string package;
        std::string code;
        std::string expected;
    };
    Case const cases[] {
        { spring.substr(1), any_code, "invalid_roster_package" },
        { spring, "", "invalid_transfer_code" },
        { spring, other_code, "invalid_roster_package" },
    };
    for (auto const& [text, transfer_code, expected] : cases) {
        for (auto const* command : { "import_workspace_slot", "import_desktop_roster" })
            EXPECT_EQ(program.refusal(command, { { "packageText", text }, { "transferCode", transfer_code } }), expected);
    }
    EXPECT_EQ(program.call("list_workspace_slots"), json::Value(json::Value::Array {}));
    // Not even the empty folder for the slots may have been created.
    EXPECT_FALSE(fs::exists(program.data_folder.path / "workspaces"));
    // The missing roster is reported before the empty code.
    EXPECT_EQ(program.refusal("open_desktop_roster", { { "transferCode", "" } }), "roster_not_imported");
}

TEST(Competitions, MayLieInTheDataFolderItself)
{
    TestProgram program;
    auto spring = package(R"({ "programs": [] })");
    auto imported = program.call("import_desktop_roster", spring);
    // Importing the same package again is no error and answers the same as the first time.
    EXPECT_EQ(program.call("import_desktop_roster", spring), imported);
    EXPECT_EQ(program.call("open_desktop_roster", { { "transferCode", any_code } }), *imported.find("roster"));
    EXPECT_EQ(program.refusal("open_desktop_roster", { { "transferCode", other_code } }), "invalid_roster_package");
    // Its code is the right one, but the data folder holds only one competition, and another one
    // doesn't replace it.
    EXPECT_EQ(program.refusal("import_desktop_roster", package(R"({ "name": "Другой", "programs": [] })")), "roster_different_competition");

    // The data folder can be opened like a slot under this id, and then has an epoch as well.
    auto opening = program.call("open_workspace_slot", { { "slotId", "legacy" }, { "transferCode", any_code } });
    EXPECT_EQ(text_at(opening, "slotId"), "legacy");
    program.epoch = text_at(opening, "epoch");
    EXPECT_EQ(program.call("get_workspace_status"), *imported.find("status"));
}

// Both programs may ask at the same moment, and then the slower one is told to wait.
TEST(Competitions, ImportedByTwoProgramsAtOnceAreOne)
{
    TemporaryFolder folder;
    // One process gets the folder by its absolute path and the other by a relative one, and they
    // still have to notice that they share it.
    TestProcess programs[] { TestProcess(folder.path), TestProcess(fs::relative(folder.path)) };
    auto spring = package(R"({ "programs": [] })");
    std::future<Answer> answers[2];
    for (int round = 0; round < 5; ++round) {
        for (int i : { 0, 1 })
            answers[i] = programs[i].start("import_workspace_slot", spring);
        int imports = 0;
        for (int i : { 0, 1 }) {
            auto answer = answers[i].get();
            imports += answer.ok;
            if (!answer.ok) {
                EXPECT_THAT(answer.json, testing::HasSubstr("workspace_busy"));
                continue;
            }
            programs[i].epoch = text_at(json::parse(answer.json).value(), "epoch");
            // The competition has to be closed before the next answer is awaited and the next
            // round begins, or the other process would find it busy.
            programs[i].call("lock_desktop_roster");
            programs[i].epoch.reset();
        }
        // Both may succeed if one has closed the competition before the other opens it, but they
        // can't both be refused.
        EXPECT_GE(imports, 1);
        // The later rounds import what is already there, and that must not make a second slot.
        EXPECT_EQ(programs[0].call("list_workspace_slots").get<json::Value::Array>()->size(), 1u);
    }
}
