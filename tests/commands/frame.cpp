/*
 * Drives a dispatcher with a small command table defined here, so that argument reading, headers,
 * bodies, workspace scopes and the session are tested apart from real commands. A handler's first
 * parameter says what it works in: ApplicationCall needs nothing open, ScopedCall gets the folder
 * that the epoch leads to, and SessionCall gets the open roster. The other parameters are filled
 * from JSON, headers or body before the handler runs. open_folder returns an epoch, and scoped
 * calls are admitted by it until the folder is closed. The last test sends calls from eight
 * threads and closes the dispatcher under them.
 */
#include <gmock/gmock.h>

#include <semaphore>

#include <fmt/format.h>

#include "commands/Inputs.h"
#include "support/TestProgram.h"

using testing::HasSubstr;

// The road of a command, driven with commands of the test's own.
namespace {

// An error type beside ErrorCode, to show that a command may fail with an enumeration of its own.
enum class Failure : std::uint8_t {
    TryAgain,
};

// The parameter only selects the overload by its type. There is one spelling for the one
// enumerator, so TryAgain reaches the page as "try_again".
constexpr std::array<std::string_view, 1> spellings(Failure)
{
    return { "try_again" };
}

// Covers a number of limited range, a required text and an optional one. The dash marks an absent
// rest: number 2, text "a" and a null rest give "2a-".
Result<std::string> join(ApplicationCall&, std::uint32_t number, std::string const& text, std::optional<std::string> const& rest)
{
    return fmt::format("{}{}{}", number, text, rest.value_or("-"));
}

Result<std::string, Failure> fail_by_name(ApplicationCall&)
{
    return fail(Failure::TryAgain);
}

// The result adds both lengths, so a body of 1048576 bytes and the slot "abc" give 1048579. The
// transfer code has no name because its value isn't used, yet a malformed one still refuses the
// call.
Result<std::size_t> measure(ApplicationCall&, FileBody<1, ErrorCode::backup_invalid> const& file, TextHeader<"x-slot", ErrorCode::draw_stale> const& slot, TransferCodeHeader const&)
{
    return file.bytes.size() + slot.text.size();
}

// Returns the name of the folder it was admitted to, by which the tests see where an epoch led.
// The exception stands for a handler that fails without a Result; the page then gets
// storage_unavailable.
Result<std::string> tell_folder(ScopedCall& call, bool throws)
{
    if (throws)
        throw std::bad_alloc();
    return call.folder().filename();
}

// Claims the workspace before committing to the path. If the claim is refused, TRY returns that
// error and nothing is committed. Nothing here creates the directory, on which a later check
// relies.
Result<std::string> open_folder(ApplicationCall& call, std::string const& name)
{
    auto folder = call.state.data_folder / name;
    auto claim = TRY(call.state.scopes.claim_workspace_with_path(folder));
    return claim.commit(folder);
}

// Claims by epoch, so that a late request can't close a folder that was opened since. A missing
// epoch and an outdated one both end in workspace_changed.
Result<> close_folder(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    return TRY(call.state.scopes.claim_workspace_if_epoch(epoch.text)).release();
}

// The session is kept in the application state, where the SessionCall of a later use_roster finds
// it.
Result<> open_roster(ApplicationCall& call)
{
    return call.state.session.open({}, call.state.databases, workspace_database_in(call.state.data_folder));
}

// An exception costs more here than in tell_folder: the session counts as broken afterwards, and
// later calls are refused although they don't throw.
Result<std::size_t> use_roster(SessionCall& call, bool throws)
{
    if (throws)
        throw std::bad_alloc();
    return call.competition.roster.programs.size();
}

// The names in braces are the JSON keys, in the order of the parameters that are read from the
// arguments. Calls, headers and bodies have no key, so measure lists none although it takes three
// parameters after the call.
constexpr Command commands[] {
    command<join>("join", { "number", "text", "rest" }),
    command<fail_by_name>("fail_by_name"),
    command<measure>("measure"),
    command<tell_folder>("tell_folder", { "throws" }),
    command<open_folder>("open_folder", { "name" }),
    command<close_folder>("close_folder"),
    command<open_roster>("open_roster"),
    command<use_roster>("use_roster", { "throws" }),
};
CommandTable const table { commands };

// Passes the argument text on as it is, which broken JSON and repeated keys need, and blocks until
// the answer comes. The promise takes one value only, so a second answer to the same call would
// throw.
Answer run(Dispatcher& dispatcher, Call call)
{
    std::promise<Answer> answer;
    call.answer = [&](Answer given) { answer.set_value(std::move(given)); };
    dispatcher.dispatch(std::move(call));
    return answer.get_future().get();
}

}

TEST(Commands, ReadTheirArgumentsByKey)
{
    TestProgram program(table);
    struct Case {
        char const* arguments;
        char const* answer;
    };
    // A number must be written as an integer from 0 to 4294967295, so 3.0, 4294967296 and "1"
    // fail. The last of two equal keys counts, and unknown keys are ignored. An array or broken
    // text yields no keys, so the first parameter is reported.
    Case const cases[] {
        { R"({"number":4294967295,"text":"a","rest":"b","more":1})", "4294967295ab" },
        { R"({"number":1,"number":2,"text":"a","rest":null})", "2a-" },
        { R"({"number":3.0,"text":"a"})", "join: the argument number" },
        { R"({"number":4294967296,"text":"a"})", "join: the argument number" },
        { R"({"number":"1","text":"a"})", "join: the argument number" },
        { R"({"number":1})", "join: the argument text" },
        { R"({"number":1,"text":"a","rest":2})", "join: the argument rest" },
        { R"(["number"])", "join: the argument number" },
        { R"({"number":1)", "join: the argument number" },
    };
    for (auto const& expected : cases) {
        auto answer = run(program.dispatcher, { .name = "join", .arguments = expected.arguments });
        EXPECT_EQ(answer.ok, std::isdigit(expected.answer[0])) << expected.arguments;
        EXPECT_THAT(json::read<std::string>(answer.json).value(), HasSubstr(expected.answer));
    }
    // With raw bytes as the body the arguments don't reach the command, so number is missing
    // although it was given.
    EXPECT_THAT(program.refusal("join", { { "number", 1 }, { "text", "a" } }, {}, Bytes { 1 }), HasSubstr("number"));
    EXPECT_EQ(program.refusal("fail_by_name"), "try_again");
    EXPECT_EQ(program.refusal("Join"), "Command Join not allowed by ACL");
}

TEST(Commands, TakeFilesAndHeaders)
{
    TestProgram program(table);
    // A transfer code has 43 characters; the last check adds one more and is refused. "X-Slot" is
    // in capitals here because header names are compared without regard to case.
    std::string const code(43, 'A');
    TestClient::Headers const headers { { "X-Slot", "abc" }, { "x-trevalon-transfer-code", code } };
    EXPECT_EQ(program.call<int>("measure", {}, headers, Bytes(1 << 20)), (1 << 20) + 3);
    EXPECT_EQ(program.refusal("measure", {}, headers), "backup_invalid");
    EXPECT_EQ(program.refusal("measure", {}, headers, Bytes {}), "backup_invalid");
    EXPECT_EQ(program.refusal("measure", {}, headers, Bytes((1 << 20) + 1)), "backup_invalid");
    // A slot header that is missing and one of 129 characters get the same error, the one named in
    // the handler's TextHeader.
    EXPECT_EQ(program.refusal("measure", {}, { { "x-trevalon-transfer-code", code } }, Bytes(1)), "draw_stale");
    EXPECT_EQ(program.refusal("measure", {}, { { "x-slot", std::string(129, 'a') }, { "x-trevalon-transfer-code", code } }, Bytes(1)), "draw_stale");
    EXPECT_EQ(program.refusal("measure", {}, { { "x-slot", "a" }, { "x-trevalon-transfer-code", code + "A" } }, Bytes(1)), "invalid_transfer_code");
}

TEST(Commands, WorkInTheWorkspaceThatThePageNames)
{
    TestProgram program(table);
    std::string const header = "x-trevalon-workspace-epoch";
    // With nothing open and no epoch sent, the scope is the data folder itself.
    EXPECT_EQ(program.call<std::string>("tell_folder", { { "throws", false } }), program.data_folder.path.filename());
    EXPECT_EQ(program.refusal("close_folder"), "workspace_changed");

    auto const epoch = program.call<std::string>("open_folder", { { "name", "a" } });
    auto upper_case = epoch;
    std::ranges::transform(upper_case, upper_case.begin(), [](char character) { return std::toupper(character); });
    EXPECT_EQ(program.call<std::string>("tell_folder", { { "throws", false } }, { { header, epoch } }), "a");
    // The scope comes before the arguments.
    for (TestClient::Headers const& headers : std::vector<TestClient::Headers> {
             {}, { { header, "" } }, { { header, upper_case } }, { { header, "{" + epoch + "}" } }, { { header, epoch }, { header, epoch } } })
        EXPECT_EQ(program.refusal("tell_folder", {}, headers), "workspace_changed");

    program.epoch = epoch;
    // The folder of a slot that vanished is not made anew.
    EXPECT_EQ(program.refusal("use_roster", { { "throws", false } }), "storage_unavailable");
    EXPECT_FALSE(exists(program.data_folder.path / "a"));

    // However a command ends, the workspace is free again.
    EXPECT_THAT(program.refusal("tell_folder"), HasSubstr("throws"));
    EXPECT_EQ(program.refusal("tell_folder", { { "throws", true } }), "storage_unavailable");
    // Succeeds only if neither the missing argument nor the exception before it has left a claim
    // on the workspace.
    program.call("close_folder");
    EXPECT_EQ(program.refusal("tell_folder", { { "throws", false } }), "workspace_changed");
    EXPECT_EQ(program.refusal("close_folder"), "workspace_changed");

    program.epoch = {};
    program.epoch = program.call<std::string>("open_folder", { { "name", "managed-workspaces/a" } });
    // The path under managed-workspaces is enough to have scoped commands refused, while
    // open_folder itself went through.
    EXPECT_EQ(program.refusal("tell_folder", { { "throws", false } }), "managed_access_denied");

    // The page crashed: the next one finds nothing open, and can open what it likes.
    std::promise<void> closed;
    // Takes no epoch, since a crashed page can't send one. The test waits for the callback, or the
    // next call could overtake the closing.
    program.dispatcher.close_workspace([&] { closed.set_value(); });
    closed.get_future().wait();
    EXPECT_EQ(program.refusal("tell_folder", { { "throws", false } }), "workspace_changed");
    program.call("open_folder", { { "name", "b" } });
}

TEST(Commands, UseTheOpenRosterUntilTheSessionBreaks)
{
    TestProgram program(table);
    EXPECT_EQ(program.refusal("use_roster", { { "throws", false } }), "draw_locked");
    program.call("open_roster");
    EXPECT_EQ(program.call<int>("use_roster", { { "throws", false } }), 0);
    EXPECT_EQ(program.refusal("use_roster", { { "throws", true } }), "storage_unavailable");
    EXPECT_EQ(program.refusal("use_roster", { { "throws", false } }), "storage_unavailable");
}

// Pages that open, use and close folders at once: whoever is admitted is in the folder that its epoch stands for. The
// program is closed in the middle of it, and every call is answered.
TEST(Commands, KeepApartUnderLoadUntilTheEnd)
{
    TestProgram program(table);
    std::mutex mutex;
    // Maps an epoch to the name opened under it. The mutex guards this map and latest.
    std::map<std::string, std::string> folders;
    std::string latest;
    std::counting_semaphore<> admissions(0);
    std::atomic<bool> closed { false };
    std::vector<std::thread> pages;
    for (int page = 0; page < 8; ++page) {
        pages.emplace_back([&, page] {
            for (int round = 0; !closed; ++round) {
                std::unique_lock lock(mutex);
                auto epoch = latest;
                lock.unlock();
                TestClient::Headers headers { { "x-trevalon-workspace-epoch", epoch } };
                // Pages 0 and 1 open and close in turn, and the other six only ask where they are.
                // Every seventh round throws, to mix failing handlers into the load.
                if (page > 1) {
                    auto answer = program.start("tell_folder", { { "throws", round % 7 == 0 } }, headers).get();
                    if (answer.ok) {
                        admissions.release();
                        lock.lock();
                        // latest and its entry in folders are set under one lock, so whoever was
                        // admitted by an epoch finds its name here.
                        EXPECT_EQ(json::read<std::string>(answer.json), folders[epoch]);
                    }
                } else if (round % 2) {
                    program.start("close_folder", {}, headers).get();
                } else {
                    auto name = std::to_string(page) + std::to_string(round % 5);
                    auto answer = program.start("open_folder", { { "name", name } }).get();
                    if (answer.ok) {
                        lock.lock();
                        latest = json::read<std::string>(answer.json).value();
                        folders[latest] = name;
                    }
                }
            }
        });
    }
    // Waits for 200 successful answers, so that the closing falls into real traffic.
    for (int admission = 0; admission < 200; ++admission)
        admissions.acquire();
    // The flag is set after the closing, so calls still arrive at a closed dispatcher. A call
    // without an answer would keep its thread in get(), and the joins below would hang.
    program.dispatcher.close();
    closed = true;
    for (auto& page : pages)
        page.join();
    EXPECT_EQ(program.refusal("tell_folder"), "workspace_busy");
}
