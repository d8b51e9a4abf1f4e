/*
 * Saves backups in one program and restores them in the same or in another one. What is compared
 * is what the commands answer: an office that was restored must give the same roster, draws,
 * results and histories, and must accept the next revision where the first one stopped. The
 * refusals are checked together with what they must not leave behind, and the last test reckons
 * how much a thousand protocols would take of the 64 MiB that are used as the limit throughout.
 */
#include <gtest/gtest.h>

#include "results/Results.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "workspace/SavedFiles.h"

namespace fs = std::filesystem;

// The restoring commands get the bytes of the backup beside empty arguments, so the transfer code
// comes in a header.
static TestClient::Headers const code_header { { "x-trevalon-transfer-code", any_code } };

static TestClient::Arguments spring_cup()
{
    auto roster = make_roster(R"({ "programs": [{ "name": "Езда", "starts": [["Белова Анна", "Гранит"]] }] })");
    return package_and_code(roster, any_code);
}

static Bytes read_backup(SavedFileLocation const& location)
{
    return read_file(fs::path(location.directory) / location.filename, 64 << 20).value();
}

TEST(Backups, AreRestoredIntoTheDataFolderOrIntoANewSlot)
{
    TestProgram office;
    // Nothing is open yet, and so there is nothing to save.
    EXPECT_EQ(office.refusal("save_desktop_backup"), "draw_locked");
    auto opened = office.call("import_desktop_roster", spring_cup());
    auto location = office.call<SavedFileLocation>("save_desktop_backup");
    EXPECT_EQ(location.directory, office.data_folder.path / "backups");
    auto const backup = read_backup(location);
    auto const path_of = [](SavedFileLocation const& saved) { return fs::path(saved.directory) / saved.filename; };
    EXPECT_EQ(office.dispatcher.find_backup_to_restore(".trevalon-backup"), path_of(location));
    EXPECT_EQ(office.dispatcher.find_backup_to_restore(".trevalon-managed-backup"), std::nullopt);
    // The data folder holds the competition that was imported above, and a restore doesn't
    // overwrite it, not even with its own backup.
    EXPECT_EQ(office.refusal("restore_desktop_backup", {}, code_header, backup), "backup_destination_not_empty");

    // The computer already has a competition, so the restored one gets a slot.
    auto slot = office.call("restore_workspace_slot", {}, code_header, backup);
    EXPECT_EQ(*slot.find("roster"), *opened.find("roster"));
    EXPECT_EQ(*slot.find("status"), *opened.find("status"));
    // The slot that was just restored is still open, and a second one can't be opened beside it.
    EXPECT_EQ(office.refusal("restore_workspace_slot", {}, code_header, backup), "workspace_busy");
    office.epoch = text_at(slot, "epoch");
    // The page now carries the epoch of the slot. That is looked at first: the command has neither
    // a code nor a backup, and still the answer is about the epoch.
    EXPECT_EQ(office.refusal("restore_desktop_backup"), "workspace_changed");
    auto const newer = office.call<SavedFileLocation>("save_desktop_backup");
    EXPECT_EQ(newer.directory, office.data_folder.path / "workspaces" / text_at(slot, "slotId") / "backups");
    // Nothing is offered while the slot is open. Once it is closed, the later backup is found in
    // the folder of the slot, and when that folder is gone, the earlier one in the data folder is
    // found again.
    EXPECT_EQ(office.dispatcher.find_backup_to_restore(".trevalon-backup"), std::nullopt);
    office.call("lock_desktop_roster");
    office.epoch.reset();
    EXPECT_EQ(office.dispatcher.find_backup_to_restore(".trevalon-backup"), path_of(newer));
    fs::remove_all(newer.directory);
    EXPECT_EQ(office.dispatcher.find_backup_to_restore(".trevalon-backup"), path_of(location));

    TestProgram other_office;
    // On an empty computer the restore answers exactly what the first import answered, roster and
    // status together.
    EXPECT_EQ(other_office.call("restore_desktop_backup", {}, code_header, backup), opened);
    EXPECT_EQ(other_office.call("get_workspace_status"), *opened.find("status"));
    other_office.call("save_desktop_backup");
}

TEST(Backups, ThatAreRefusedLeaveNothingBehind)
{
    TestProgram program;
    // The cases are no body, an empty one, one byte over the limit, a body of zeros that just
    // fits, and a body without a code. A missing body is reported before a missing code, and a
    // missing code before a byte that is no backup.
    for (auto const* command : { "restore_desktop_backup", "restore_workspace_slot" }) {
        EXPECT_EQ(program.refusal(command), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, code_header, Bytes {}), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, code_header, Bytes((64 << 20) + 1)), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, code_header, Bytes(64 << 20)), "backup_invalid");
        EXPECT_EQ(program.refusal(command, {}, {}, Bytes(1)), "invalid_transfer_code");
    }
    EXPECT_EQ(program.call("list_workspace_slots"), json::Value(json::Value::Array {}));
    EXPECT_EQ(program.refusal("save_desktop_backup"), "draw_locked");

    TestProgram linked;
    // The link leads to a file that doesn't exist. Opening the database through it would create
    // that file, which the last check of this test would notice.
    fs::create_symlink(linked.data_folder.path / "elsewhere", linked.data_folder.path / "workspace.sqlite3");
    EXPECT_EQ(linked.refusal("restore_desktop_backup", {}, code_header, Bytes(1)), "storage_unavailable");
    EXPECT_FALSE(fs::exists(linked.data_folder.path / "elsewhere"));
}

// Anna's marks, two start orders and a round under the second norms of time are entered in one office; the other one reads
// the same answers and goes on.
TEST(Backups, LetAnotherOfficeGoOnWhereTheFirstOneStopped)
{
    auto const roster = make_roster(R"({ "programs": [
        { "name": "Шаг", "judges": [["C", "Орлова Вера"], ["H", "Ким Олег"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"]] },
        { "name": "Две фазы", "discipline": "show_jumping", "profile": "rider_kids_two_phase_b2", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"]] }
    ] })");
    auto of = [](std::string const& program) { return TestClient::Arguments { { "programId", sketched_id(program) } }; };
    auto ride = [](std::string const& program) { return TestClient::Arguments { { "programId", sketched_id(program) }, { "performanceId", sketched_performance_id(program, "Белова", "Гранит") } }; };
    // The expected revision is the number of draws saved before, 0 for the first. The preview
    // answers with a completed proposal and a token, and the saving has to send back both of them.
    auto draw = [&](TestClient& office, std::uint32_t expected_revision) {
        auto arguments = of("Шаг");
        arguments["proposal"] = json::to_value(DesktopDrawProposal { .expected_revision = expected_revision, .schedule = DesktopDrawSchedule { "09:00", 420, {} } });
        auto const preview = office.call("preview_desktop_draw", arguments);
        arguments["proposal"] = *preview.find("proposal");
        arguments["token"] = *preview.find("token");
        arguments["reason"] = "Новая жеребьёвка";
        arguments["replaceConfirmed"] = true;
        office.call("save_desktop_draw", arguments);
    };
    auto save = [&](TestClient& office, std::string const& program, DesktopResultSaveCommand const& command) {
        auto arguments = ride(program);
        arguments["command"] = json::to_value(command);
        office.call("save_desktop_result", arguments);
    };
    // Only one of the three judges has a sheet, and only its first exercise has a mark, so this
    // remains an unfinished protocol that can be saved again and again.
    auto marks = [](std::uint32_t revision, std::string const& mark) {
        DesktopResultSheet sheet { sketched_id("Шаг: Ким Олег"), { { "exercise_01", mark }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } };
        return DesktopResultSaveCommand { .expected_revision = revision, .input = { DesktopResultInput::Dressage { { sheet }, {} } } };
    };

    TestProgram office;
    office.call("import_desktop_roster", package_and_code(roster, any_code));
    draw(office, 0);
    draw(office, 1);
    save(office, "Шаг", marks(0, "8"));
    save(office, "Шаг", marks(1, "7.5"));
    // The first pass sets the norms 45 and 40 and the second one 45 and 45. This makes two
    // revisions of the setup, and the round below has to name the second.
    for (std::uint32_t revision : { 0, 1 }) {
        auto norms = of("Две фазы");
        norms["expectedRevision"] = revision;
        norms["timing"] = "electronic";
        norms["timeAllowed"] = json::to_value(std::vector<std::string> { "45", revision == 0 ? "40" : "45" });
        office.call("configure_desktop_jumping", norms);
    }
    // The time of 44.10 is over the earlier norm of 40 for the second phase, but within the later
    // one of 45. An office that came back with the earlier norms would judge this round
    // differently.
    DesktopJumpPhase const phase { "44.10", 0, 0, 0, false };
    DesktopResultSaveCommand const round { .expected_setup_revision = 2, .input = { DesktopResultInput::ShowJumping { { phase, phase }, DesktopJumpDecision {} } }, .paper_confirmed = true, .operator_name = "Анна" };
    save(office, "Две фазы", round);
    auto const backup = read_backup(office.call<SavedFileLocation>("save_desktop_backup"));

    TestProgram other_office;
    other_office.call("restore_desktop_backup", {}, code_header, backup);
    for (std::string const program : { "Шаг", "Две фазы" }) {
        for (auto const* question : { "get_desktop_draw", "get_desktop_results" })
            EXPECT_EQ(other_office.call(question, of(program)), office.call(question, of(program)));
        EXPECT_EQ(other_office.call("get_desktop_result_history", ride(program)), office.call("get_desktop_result_history", ride(program)));
    }
    EXPECT_EQ(other_office.call("get_desktop_readiness"), office.call("get_desktop_readiness"));
    // Both drafts came over, not just the latest one.
    EXPECT_EQ(other_office.call<std::vector<DesktopSavedResult>>("get_desktop_result_history", ride("Шаг")).size(), 2);

    // The revisions go on counting from the backup: two draws and two sheets were saved, so the
    // next of each expects 2, and the round was saved once, so its correction expects 1. An office
    // that began anew would refuse them.
    draw(other_office, 2);
    save(other_office, "Шаг", marks(2, "9"));
    auto correction = round;
    correction.expected_revision = 1;
    correction.reason = "Ошибка переноса";
    save(other_office, "Две фазы", correction);
}

// Each is saved as a draft, and then confirmed. The test enters a few of the longest ones and reckons up.
TEST(Backups, HoldAThousandDressageProtocols)
{
    ProgramSketch program { .name = "Езда", .profile = "pony_1_4_2016", .judges = { { JudgingPanel::C, "Орлова" }, { JudgingPanel::H, "Ким" }, { JudgingPanel::B, "Ершов" } } };
    for (auto const* horse : { "Гранит", "Туман", "Вереск", "Изюм", "Янтарь", "Полночь", "Кекс", "Маркиза", "Буран", "Алмаз" })
        program.starts.push_back({ "Белова Анна", horse });
    TestProgram office;
    office.call("import_desktop_roster", package_and_code(make_roster(RosterSketch { .programs = { program } }), any_code));
    auto size_of_backup = [&] { return read_backup(office.call<SavedFileLocation>("save_desktop_backup")).size(); };
    auto const size_before = size_of_backup();

    auto const view = office.call<DesktopResultsView>("get_desktop_results", { { "programId", sketched_id("Езда") } });
    DesktopResultInput::Dressage input;
    // Each judge gets a full sheet with a mark for every element, so that the protocols are as
    // long as the profile allows.
    for (auto const& judge : view.profile.assignments) {
        auto& sheet = input.sheets.emplace_back(judge.id);
        for (auto const& element : view.profile.elements)
            sheet.marks.push_back({ element.id, "7.500" });
    }
    for (auto const& row : view.rows) {
        // The first pass has no official record and expects revision 0. The second one adds an
        // empty record, confirms the paper and expects revision 1.
        for (auto record : { std::optional<DesktopDressageRecord> {}, std::optional(DesktopDressageRecord {}) }) {
            input.official_record = record;
            DesktopResultSaveCommand const command { .expected_revision = record ? 1U : 0U, .input = { input }, .paper_confirmed = record.has_value(), .operator_name = "Константинова Анна" };
            office.call("save_desktop_result", { { "programId", sketched_id("Езда") }, { "performanceId", row.performance_id }, { "command", json::to_value(command) } });
        }
    }
    // The growth is divided by the rows, one for each horse, before it is multiplied. With
    // 67,108,864 bytes as the limit, a protocol with its draft and its confirmation may take
    // 67,108 bytes on average, but not 67,109.
    EXPECT_LT((size_of_backup() - size_before) / view.rows.size() * 1000, 64 << 20);
}
