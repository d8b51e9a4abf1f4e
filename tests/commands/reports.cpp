/*
 * Saves reports through a test program and looks at the files that result. The fixture imports a
 * small roster, replaces the printing with canned bytes and prepares a report once; the token from
 * that preparation goes into the arguments of each later save. Tests then swap the printing
 * function to fail, to block or to change the data meanwhile, and count the files in the report
 * folder to see whether anything was left there.
 */
#include <gtest/gtest.h>

#include "platform/Files.h"
#include "results/Results.h"
#include "support/Base64.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "workspace/SavedFiles.h"

namespace {

namespace fs = std::filesystem;

constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Шаг", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"]] }
] })";

// An empty ZIP in outline: a local header signature, then the end record of 22 bytes, which is its
// 4-byte signature and 18 zeros.
std::string const workbook = "PK\3\4PK\5\6" + std::string(18, '\0');
std::string const print = "%PDF-1.4\n%%EOF\n";

Result<Bytes> print_whole()
{
    return Bytes(bytes_of(print).begin(), bytes_of(print).end());
}

class SavedReports : public testing::Test {
protected:
    SavedReports()
    {
        program.call("import_desktop_roster", package_and_code(make_roster(sketch), any_code));
        program.print_report = print_whole;
        // The token has to come from the preparation, and from after the import: it ties the save
        // to the results as they stood then.
        save.emplace("token", *program.call("prepare_desktop_report", save).find("token"));
    }

    TestClient::Arguments xlsx(std::string_view bytes = workbook) const
    {
        auto arguments = save;
        arguments.emplace("bytesBase64", encode_base64(bytes_of(bytes)));
        return arguments;
    }

    void enter_a_mark()
    {
        DesktopResultSheet sheet { sketched_id("Шаг: Ким Олег"), { { "exercise_01", "7" }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } };
        DesktopResultSaveCommand const command { .input = { DesktopResultInput::Dressage { { sheet }, {} } } };
        program.call("save_desktop_result", { { "programId", sketched_id("Шаг") }, { "performanceId", sketched_performance_id("Шаг", "Белова", "Гранит") }, { "command", json::to_value(command) } });
    }

    // The folder need not exist before the first save, and iterating over a missing one would
    // throw, so that case counts as 0.
    std::ptrdiff_t count_files() const { return fs::exists(folder) ? std::distance(fs::directory_iterator(folder), {}) : 0; }

    TestProgram program;
    // Built from the program's data folder, so it has to be declared after the program.
    fs::path const folder = program.data_folder.path / "reports";
    TestClient::Arguments save { { "selection", json::Value::Object { { "kind", "final_protocol" } } } };
};

}

TEST_F(SavedReports, AreFilesOfTheirOwn)
{
    for (auto const& [command, arguments, extension, content] : std::vector<std::tuple<std::string, TestClient::Arguments, std::string, std::string>> {
             { "save_desktop_report_xlsx", xlsx(), ".xlsx", workbook },
             { "save_desktop_report_pdf", save, ".pdf", print },
         }) {
        auto const first = program.call<SavedFileLocation>(command, arguments);
        auto const second = program.call<SavedFileLocation>(command, arguments);
        // The same arguments twice give two names, so the second save does not overwrite the
        // first. Two commands with two saves each make the 4 files counted below.
        EXPECT_NE(first, second);
        EXPECT_EQ(first.directory, folder);
        EXPECT_TRUE(first.filename.starts_with("trevalon-final-protocol-") && first.filename.ends_with(extension)) << first.filename;
        EXPECT_EQ(text_of(read_file(folder / first.filename, 100).value()), content);
    }
    EXPECT_EQ(count_files(), 4);
}

// Whoever closes the window while it prints finds the report all the same.
TEST_F(SavedReports, AreWholeWhenTheProgramIsClosedMeanwhile)
{
    std::promise<void> prints;
    program.print_report = [&] {
        prints.set_value();
        // Asks until commands are refused, which shows that the closing has begun, and prints a
        // little later still.
        while (program.start("list_workspace_slots").get().ok) { }
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return print_whole();
    };
    auto saved = program.start("save_desktop_report_pdf", save);
    // The program may be closed only once printing has begun; otherwise the save itself could be
    // refused.
    prints.get_future().wait();
    program.dispatcher.close();
    EXPECT_TRUE(saved.get().ok);
    EXPECT_EQ(count_files(), 1);
}

TEST_F(SavedReports, LeaveNothingBehindWhenTheyFail)
{
    EXPECT_EQ(program.refusal("save_desktop_report_xlsx", xlsx("PK")), "report_writing_failed");
    program.print_report = [] { return Bytes {}; };
    EXPECT_EQ(program.refusal("save_desktop_report_pdf", save), "report_writing_failed");
    program.print_report = []() -> Result<Bytes> { return fail(ErrorCode::report_stale); };
    EXPECT_EQ(program.refusal("save_desktop_report_pdf", save), "report_stale");
    program.print_report = {};
    EXPECT_EQ(program.refusal("save_desktop_report_pdf", save), "report_writing_failed");
    EXPECT_EQ(count_files(), 0);
}

TEST_F(SavedReports, ShowWhatThePreviewShowed)
{
    // Another operator enters a mark while the window prints.
    program.print_report = [this] {
        // The mark comes after the token was prepared and before the bytes are returned. It stays
        // entered, so the workbook is refused below with the same token.
        enter_a_mark();
        return print_whole();
    };
    EXPECT_EQ(program.refusal("save_desktop_report_pdf", save), "report_stale");
    EXPECT_EQ(program.refusal("save_desktop_report_xlsx", xlsx()), "report_stale");
    EXPECT_EQ(count_files(), 0);
}
