#include <gmock/gmock.h>

#include <fstream>

#include "exchange/ExchangeRecords.h"
#include "results/Results.h"
#include "support/OfficeNetwork.h"
#include "support/StandInJournals.h"
#include "support/TestProgram.h"

namespace {

using namespace std::chrono_literals;
using testing::EndsWith;
using testing::StartsWith;

// Built on the first call and then reused, so every program in the run imports the same package.
// It is made with the code that the import passes along.
std::string const& package()
{
    static auto const package = make_roster_package(make_roster(R"({ "programs": [
        { "name": "Шаг", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"]] },
        { "name": "Маршрут", "discipline": "show_jumping", "profile": "rider_kids_90cm_b2", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"]] }
    ] })"),
        any_code);
    return package;
}

void open_competition(TestClient& program)
{
    program.call("import_desktop_roster", { { "packageText", package() }, { "transferCode", any_code } });
}

// Saves a mark for the first line of a judge's sheet.
void enter_mark(TestClient& program, std::string const& mark, std::uint32_t revision = 0)
{
    DesktopResultInput::Dressage const input { { { sketched_id("Шаг: Орлова Вера"), { { "exercise_01", mark }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } } }, {} };
    // The expected revision is the number of saves already made for this start: 0 for the first,
    // which is why the loops further down pass their counter.
    DesktopResultSaveCommand const command { .expected_revision = revision, .input = { input } };
    program.call("save_desktop_result", { { "programId", sketched_id("Шаг") }, { "performanceId", sketched_performance_id("Шаг", "Белова", "Гранит") }, { "command", json::to_value(command) } });
}

// Reads in binary mode, so no byte is translated on the way. A file that cannot be opened gives
// empty content instead of an error.
Bytes content_of(std::filesystem::path const& path)
{
    std::ifstream file(path, std::ios::binary);
    return { std::istreambuf_iterator<char>(file), {} };
}

// Carries the revision of the cell as it was read, so a decision made on an outdated view can be
// recognised. An empty mark is passed on as such.
TestClient::Arguments decision(DesktopScoreCell const& cell, std::optional<std::string> const& mark)
{
    return { { "command", json::to_value(DesktopScoreSyncResolution { cell.program_id, cell.performance_id, cell.assignment_id, cell.element_id, cell.revision, mark }) } };
}

}

TEST(ExchangeByFile, ShowsWhatDiffersAndTakesADecision)
{
    TestProgram anna;
    TestProgram vera;
    EXPECT_EQ(anna.refusal("desktop_score_sync_status"), "draw_locked");
    for (auto* program : { &anna, &vera })
        open_competition(*program);
    // Both marks are for the same start, judge and exercise, so the import has to report a
    // conflict instead of choosing one.
    enter_mark(anna, "7,5");
    enter_mark(vera, "8");

    auto const file = vera.call<DesktopScoreSyncExport>("export_desktop_score_sync");
    EXPECT_THAT(file.file_name, StartsWith("trevalon-scores-"));
    EXPECT_THAT(file.file_name, EndsWith(".tvsync"));
    EXPECT_EQ(file.path, vera.data_folder.path / "score-sync" / file.file_name);
    EXPECT_EQ(file.operation_count, 1);
    auto import = anna.call<DesktopScoreSyncImport>("import_desktop_score_sync", {}, {}, content_of(file.path));
    EXPECT_EQ(import.added, 1);
    // An assertion, because the next line would read past the end of an empty list.
    ASSERT_EQ(import.state.cells.size(), 1);
    auto const cell = import.state.cells[0];
    // The mark typed as "7,5" comes back as "7.500". The element label and the revision are copied
    // from the cell itself, so this comparison fixes their place but not their value.
    EXPECT_EQ(json::write(cell),
        R"({"programId":")" + sketched_id("Шаг") + R"(","programLabel":"Шаг","performanceId":")" + sketched_performance_id("Шаг", "Белова", "Гранит")
            + R"(","pairLabel":"Белова / Гранит","assignmentId":")" + sketched_id("Шаг: Орлова Вера")
            + R"(","judgeLabel":"Орлова Вера","elementId":"exercise_01","elementLabel":")" + cell.element_label
            + R"(","versions":["7.500","8.000"],"localMark":"7.500","conflicted":true,"revision":")" + cell.revision + R"("})");
    import = anna.call<DesktopScoreSyncImport>("import_desktop_score_sync", {}, {}, content_of(file.path));
    // Importing the same file again adds nothing; its single operation is counted as a duplicate.
    EXPECT_EQ(import.added, 0);
    EXPECT_EQ(import.duplicates, 1);

    // Text that is no mark fails as input. A valid mark that is not among the two versions, or no
    // mark at all, is refused as stale.
    EXPECT_EQ(anna.refusal("resolve_desktop_score_sync", decision(cell, "acht")), "results_input_invalid");
    EXPECT_EQ(anna.refusal("resolve_desktop_score_sync", decision(cell, "9")), "score_sync_stale");
    EXPECT_EQ(anna.refusal("resolve_desktop_score_sync", decision(cell, {})), "score_sync_stale");
    auto const state = anna.call<DesktopScoreSyncState>("resolve_desktop_score_sync", decision(cell, "8"));
    // Three operations: Anna's own mark, the one from Vera, and the decision.
    EXPECT_EQ(state.operation_count, 3);
    ASSERT_EQ(state.cells.size(), 1); // the saved result still has the other mark
    EXPECT_FALSE(state.cells[0].conflicted);
    // The decision itself has changed the cell, so the revision held in the old copy no longer
    // fits.
    EXPECT_EQ(anna.refusal("resolve_desktop_score_sync", decision(cell, "8")), "score_sync_stale");
    // Anna's result is now at revision 1. With 8 saved there too, nothing differs any more and the
    // cell disappears.
    enter_mark(anna, "8", 1);
    EXPECT_TRUE(anna.call<DesktopScoreSyncState>("desktop_score_sync_status").cells.empty());

    EXPECT_EQ(anna.refusal("import_desktop_score_sync", {}, {}, Bytes {}), "score_sync_invalid");
    auto const protocols = vera.call<std::string>("export_desktop_jumping_sync");
    EXPECT_THAT(protocols, EndsWith(".tvjump"));
    EXPECT_EQ(content_of(vera.data_folder.path / "jumping-sync" / protocols).size(), 54); // none yet
    // A file without protocols is still valid and brings in none, unlike the empty content refused
    // above.
    EXPECT_EQ(anna.call<std::uint32_t>("import_desktop_jumping_sync", {}, {}, content_of(vera.data_folder.path / "jumping-sync" / protocols)), 0);
    // The two journals do not accept each other's files.
    EXPECT_EQ(anna.refusal("import_desktop_jumping_sync", {}, {}, content_of(file.path)), "jumping_sync_invalid");
}

// They were written by another program, which knew nothing but the format.
TEST(ExchangeByFile, TakesTheFilesOfAnotherProgram)
{
    TestProgram program;
    auto const text_in = [](char const* path) { return std::string(text_of(content_of(path))); };
    // Only the first 43 characters are the code; whatever follows in the text file, such as a line
    // end, is cut off.
    program.call("import_desktop_roster", { { "packageText", text_in(TEST_DATA "/../../examples/weekend.trevalon") }, { "transferCode", text_in(TEST_DATA "/../../examples/weekend-code.txt").substr(0, 43) } });

    auto const marks = content_of(TEST_DATA "/exchange-files/weekend-marks.tvsync");
    EXPECT_EQ(program.call<DesktopScoreSyncImport>("import_desktop_score_sync", {}, {}, marks).added, 3);
    EXPECT_EQ(program.call<DesktopScoreSyncImport>("import_desktop_score_sync", {}, {}, marks).duplicates, 3);
    auto const protocols = content_of(TEST_DATA "/exchange-files/weekend-protocols.tvjump");
    // This import returns just the number of newly added protocols, so the repetition gives 0
    // where the score import reports duplicates.
    EXPECT_EQ(program.call<std::uint32_t>("import_desktop_jumping_sync", {}, {}, protocols), 3);
    EXPECT_EQ(program.call<std::uint32_t>("import_desktop_jumping_sync", {}, {}, protocols), 0);
}

TEST(ExchangeOverTheNetwork, RunsBesideTheCommandsUntilItsCompetitionIsClosed)
{
    // Declared before the programs so that it is destroyed after them.
    OfficeNetwork const network;
    TestProgram anna;
    TestProgram vera;
    auto start = [](std::string mode, std::string address) { return TestClient::Arguments { { "mode", std::move(mode) }, { "address", std::move(address) } }; };
    // The address is checked before the competition: a loopback address or one with a port is
    // invalid even while locked, and only a fitting address gets as far as the lock.
    EXPECT_EQ(anna.refusal("start_desktop_score_lan", start("host", "127.0.0.1")), "score_sync_invalid");
    EXPECT_EQ(anna.refusal("start_desktop_score_lan", start("host", "10.0.0.1:47651")), "score_sync_invalid");
    EXPECT_EQ(anna.refusal("start_desktop_score_lan", start("host", "10.0.0.1")), "draw_locked");
    for (auto* program : { &anna, &vera })
        open_competition(*program);

    // Both journals run at the same time in the same two programs, each on its own port.
    for (std::string const journal : { "score", "jumping" }) {
        auto const command = "start_desktop_" + journal + "_lan";
        // The spaces around the address are dropped and the port is added by the program.
        EXPECT_EQ(anna.call<DesktopScoreLanStatus>(command, start("host", " 10.0.0.1 ")).address, journal == "score" ? "10.0.0.1:47651" : "10.0.0.1:47653");
        // The start answers before any connection exists, so the result has to be polled for
        // below.
        EXPECT_EQ(vera.call<DesktopScoreLanStatus>(command, start("peer", "10.0.0.1")).state, DesktopScoreLanState::Connecting);
    }
    enter_mark(vera, "8");
    auto has_received = [&] { return anna.call<DesktopScoreLanStatus>("get_desktop_score_lan").received == 1; };
    auto is_connected = [&] { return vera.call<DesktopScoreLanStatus>("get_desktop_jumping_lan").state == DesktopScoreLanState::Connected; };
    // Gives up after 500 pauses of 20 ms, about ten seconds, without an error of its own; the
    // expectations that follow then fail.
    for (int i = 0; i < 500 && !(has_received() && is_connected()); ++i)
        std::this_thread::sleep_for(20ms);
    EXPECT_EQ(anna.call<DesktopScoreSyncState>("desktop_score_sync_status").operation_count, 1);
    EXPECT_TRUE(is_connected());

    EXPECT_EQ(vera.call<DesktopScoreLanStatus>("stop_desktop_score_lan"), DesktopScoreLanStatus {});
    // Bringing in another competition closes the first one and its exchange. The client needs the
    // new epoch for its further calls.
    anna.epoch = text_at(anna.call("import_workspace_slot", package_and_code(make_roster(R"({ "name": "Кубок осени", "programs": [] })"), any_code)), "epoch");
    // All fields are back at their defaults except the revision. Anna had received a mark, whereas
    // Vera, who had received none, stopped with a wholly default status.
    EXPECT_EQ(anna.call<DesktopScoreLanStatus>("get_desktop_score_lan"), (DesktopScoreLanStatus { .revision = 1 }));
}

class ExchangeWithTheWeb : public testing::Test {
protected:
    TestClient::Arguments connection(std::string const& code = StandInJournals::code) const
    {
        return { { "origin", "https://localhost:" + std::to_string(service.server().port()) }, { "token", code } };
    }

    // The status as soon as it is like that, or after half a minute.
    static WebExchangeStatus wait_for(TestClient& program, std::function<bool(WebExchangeStatus const&)> const& is_expected, std::string const& journal = "score")
    {
        WebExchangeStatus status;
        for (int i = 0; i < 1500; ++i) {
            status = program.call<WebExchangeStatus>("get_desktop_" + journal + "_cloud");
            if (is_expected(status))
                return status;
            std::this_thread::sleep_for(20ms);
        }
        // Records the failure without ending the test, and the last status is still returned for
        // the caller's own comparison.
        ADD_FAILURE() << json::write(status);
        return status;
    }

    // Connecting is the state right after a start, so any other state means that the first attempt
    // is over, well or badly.
    static bool has_tried(WebExchangeStatus const& status) { return status.state != WebExchangeState::Connecting; }

    // The members are built in this order and destroyed in reverse. The journals and both programs
    // take the service in their constructors, so it has to stay first.
    StandInService service;
    StandInJournals journals { service };
    TestProgram anna { service.surroundings() };
    TestProgram vera { service.surroundings() };
};

TEST_F(ExchangeWithTheWeb, BringsOfficesTogetherAfterAFailure)
{
    EXPECT_EQ(anna.refusal("start_desktop_score_cloud", connection()), "draw_locked");
    for (auto* program : { &anna, &vera })
        open_competition(*program);
    // The address must not be plain http, and the code in the next line is refused for its form,
    // both before any exchange begins.
    EXPECT_EQ(anna.refusal("start_desktop_score_cloud", { { "origin", "http://localhost" }, { "token", StandInJournals::code } }), "score_sync_invalid");
    EXPECT_EQ(anna.refusal("start_desktop_score_cloud", connection("код")), "score_sync_invalid");
    enter_mark(anna, "7,5");
    enter_mark(vera, "8");

    // Set before the start, because the exchange sends its first request by itself.
    service.answer_next("/api/v1/desktop-score-sync/exchange", { .status = 503 });
    EXPECT_EQ(anna.call<WebExchangeStatus>("start_desktop_score_cloud", connection()), (WebExchangeStatus { .state = WebExchangeState::Connecting }));
    EXPECT_EQ(wait_for(anna, has_tried).state, WebExchangeState::Unavailable);
    // An unavailable exchange is still running and will try again, so a second start is refused.
    // Anna is not restarted below, yet she must end up connected.
    EXPECT_EQ(anna.refusal("start_desktop_score_cloud", connection()), "score_sync_invalid");
    for (std::string const journal : { "score", "jumping" })
        vera.call("start_desktop_" + journal + "_cloud", connection());

    auto const has_received = [](WebExchangeStatus const& status) { return status.received == 1; };
    for (auto* program : { &anna, &vera }) {
        auto const status = wait_for(*program, has_received);
        // The time of the last success cannot be known beforehand, so it is copied from the status
        // itself; the next line checks that there is one.
        EXPECT_EQ(status, (WebExchangeStatus { WebExchangeState::Connected, 1, 1, status.last_successful_at, {} }));
        EXPECT_TRUE(status.last_successful_at);
        // Each office holds its own mark and the other's.
        EXPECT_EQ(program->call<DesktopScoreSyncState>("desktop_score_sync_status").operation_count, 2);
    }
    EXPECT_EQ(wait_for(vera, has_tried, "jumping").state, WebExchangeState::Connected);
    EXPECT_EQ(vera.call<WebExchangeStatus>("stop_desktop_score_cloud"), (WebExchangeStatus { .revision = 1 }));
}

TEST_F(ExchangeWithTheWeb, SaysWhatIsWrongAndEndsWithTheAccess)
{
    open_competition(anna);
    enter_mark(anna, "8");
    // Unavailable exchanges keep trying, denied ones end. The status code alone does not decide:
    // 409 is a passing failure unless the body names the outdated roster.
    struct {
        HttpsServer::Reply reply;
        WebExchangeState state;
        std::string_view message;
    } const cases[] {
        { { .body = R"({"operations":[],"accepted":1})" }, WebExchangeState::Unavailable, "Не удалось сверить данные. Приложение повторит попытку." },
        { { .status = 409 }, WebExchangeState::Unavailable, "Сайт отклонил обмен. Приложение повторит попытку." },
        { { .body = "{}", .manner = HttpsServer::Reply::BrokenOff }, WebExchangeState::Unavailable, "Связь с сайтом прервана. Обмен продолжится автоматически." },
        { { .status = 409, .body = R"({"code":"score_cloud_roster_stale"})" }, WebExchangeState::Denied,
            "Состав изменился или соревнование отменено. Проверьте соревнование на сайте и сверьте новую выгрузку состава. Локальные записи сохранены." },
        { { .status = 403 }, WebExchangeState::Denied, "Доступ к обмену завершился. Получите новый код на сайте." },
    };
    for (auto const& [reply, state, message] : cases) {
        service.answer_next("/api/v1/desktop-score-sync/exchange", reply);
        anna.call("start_desktop_score_cloud", connection());
        EXPECT_EQ(wait_for(anna, has_tried), (WebExchangeStatus { .state = state, .message = std::string(message) }));
        // What has ended by itself can be started anew.
        if (state == WebExchangeState::Denied)
            continue;
        // Unavailable exchanges still run and would block the next start. The two denied cases
        // stand one after the other, so the second start shows that no stop is needed between
        // them.
        EXPECT_EQ(anna.call<WebExchangeStatus>("stop_desktop_score_cloud"), WebExchangeStatus {});
    }
    // None of the failures may cost the locally saved mark.
    EXPECT_EQ(anna.call<DesktopScoreSyncState>("desktop_score_sync_status").operation_count, 1);
}

TEST_F(ExchangeWithTheWeb, EndsAtOnceWithItsCompetition)
{
    open_competition(anna);
    service.answer_next("/api/v1/desktop-score-sync/exchange", { .manner = HttpsServer::Reply::Silent });
    anna.call("start_desktop_score_cloud", connection());
    // Waits until the request has reached the silent server. Locking earlier might find no open
    // request, and the test would show nothing.
    while (service.calls().empty())
        std::this_thread::sleep_for(1ms);
    auto const begin = std::chrono::steady_clock::now();
    anna.call("lock_desktop_roster");
    // The lock has to cut the hanging request short instead of waiting for a reply that does not
    // come.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 5s);
    EXPECT_EQ(anna.call<WebExchangeStatus>("get_desktop_score_cloud"), WebExchangeStatus {});
}

TEST(ExchangeByFile, IsWholeOrDidNotHappenWhenTheProgramIsKilled)
{
    TestProgram vera;
    open_competition(vera);
    constexpr std::uint32_t marks = 300;
    // Alternates 8 and 7 so that each save changes the mark. This gives 300 operations for one
    // start, enough work for a kill to land inside the import.
    for (std::uint32_t i = 0; i < marks; ++i)
        enter_mark(vera, i % 2 ? "7" : "8", i);
    auto const file = content_of(vera.call<DesktopScoreSyncExport>("export_desktop_score_sync").path);

    auto duration = 0ns;
    for (int kill = 0; kill < 8; ++kill) {
        TemporaryFolder const folder;
        TestProcess anna(folder.path);
        open_competition(anna);
        auto const begin = std::chrono::steady_clock::now();
        auto import = anna.start("import_desktop_score_sync", {}, {}, file);
        // Round 0 lets the import finish and measures it. The later rounds kill after 1/7 to 7/7
        // of that time: with 70 ms measured, after 10, 20 and so on up to 70.
        if (kill == 0) {
            import.wait();
            duration = std::chrono::steady_clock::now() - begin;
        }
        std::this_thread::sleep_for(duration * kill / 7);
        anna.kill();
        // Asked only after the kill, so it tells whether the answer had come through before the
        // process ended.
        bool const has_answered = import.get().ok;

        TestProcess again(folder.path);
        // The roster is already stored in the folder, so it is opened and not imported again.
        again.call("open_desktop_roster", { { "transferCode", any_code } });
        auto const count = again.call<DesktopScoreSyncState>("desktop_score_sync_status").operation_count;
        // All 300 operations or none, and none only if success was not reported. All of them
        // without an answer is fine: the kill then fell between storing and answering.
        EXPECT_TRUE(count == marks || (count == 0 && !has_answered)) << count;
    }
}

TEST(ExchangeOverTheNetwork, GoesOnAfterAComputerWasKilledInTheMiddle)
{
    OfficeNetwork const network;
    TestProgram vera;
    open_competition(vera);
    for (std::uint32_t i = 0; i < 200; ++i)
        enter_mark(vera, i % 2 ? "7" : "8", i);

    auto const start = [](TestClient& program, std::string mode) { program.call("start_desktop_score_lan", { { "mode", std::move(mode) }, { "address", "10.0.0.1" } }); };
    auto const count = [](TestClient& program) { return program.call<DesktopScoreSyncState>("desktop_score_sync_status").operation_count; };
    // Has no time limit of its own: it polls until a first successful exchange is recorded.
    auto const wait_for_exchange = [](TestClient& program) {
        while (!program.call<DesktopScoreLanStatus>("get_desktop_score_lan").last_successful_at)
            std::this_thread::sleep_for(1ms);
    };
    auto duration = 0ns;
    for (int kill = 0; kill < 7; ++kill) {
        // Vera lives through all rounds while Anna starts afresh in each, so Vera's count grows by
        // Anna's one mark per round: 200, then 201, and so on.
        auto const before = count(vera);
        TemporaryFolder const folder;
        TestProcess anna(folder.path);
        open_competition(anna);
        enter_mark(anna, "6");
        // Even rounds kill the peer, odd rounds the host, so both sides of the connection are
        // broken off.
        bool const kills_host = kill % 2;
        // The two programs have different types, so one is cast to the common base to give the
        // conditional a single type.
        start(kills_host ? static_cast<TestClient&>(anna) : vera, "host");
        start(kills_host ? static_cast<TestClient&>(vera) : anna, "peer");
        auto const begin = std::chrono::steady_clock::now();
        if (kill == 0) {
            wait_for_exchange(anna);
            duration = std::chrono::steady_clock::now() - begin;
        }
        // Counted from the start of the exchange, in sixths of the time measured in round 0. For
        // that round the moment has already passed and the kill follows at once.
        std::this_thread::sleep_until(begin + duration * kill / 6);
        anna.kill();

        // Each has what it had, or all.
        TestProcess again(folder.path);
        again.call("open_desktop_roster", { { "transferCode", any_code } });
        // Anna has her own mark alone or everything; in round 0 that is 1 or 201. Any number
        // between would mean that part of an exchange was stored.
        EXPECT_THAT(count(again), testing::AnyOf(1, before + 1));
        EXPECT_THAT(count(vera), testing::AnyOf(before, before + 1));
        // The restarted program takes the role of the killed one. Vera's exchange was not touched,
        // so it has to find the new partner by itself.
        start(again, kills_host ? "host" : "peer");
        wait_for_exchange(again);
        EXPECT_EQ(count(again), before + 1);
        EXPECT_EQ(count(vera), before + 1);
        // Vera changes between host and peer from round to round, so her exchange is stopped
        // before the next start.
        vera.call("stop_desktop_score_lan");
    }
}
