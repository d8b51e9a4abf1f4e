#pragma once

#include <gtest/gtest.h>

#include <future>
#include <memory>

#include "commands/Dispatcher.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

// Calls commands as the page does and waits for their answers:
//
//     TestProgram program;
//     program.call("create_local_workspace", { { "name", "Кубок" } });
//     EXPECT_EQ(program.refusal("create_local_workspace", { { "name", "Кубок" } }), "workspace_exists");
class TestClient {
public:
    using Arguments = json::Value::Object;
    using Headers = std::vector<std::pair<std::string, std::string>>;

    virtual ~TestClient() = default;

    // The epoch of the open workspace. It goes with every call, as from the page.
    std::optional<std::string> epoch;

    // The answer of a command that must succeed, as a tree or as a record.
    template<typename T = json::Value>
    T call(std::string name, Arguments arguments = {}, Headers headers = {}, std::optional<Bytes> file = {})
    {
        auto answer = start(std::move(name), std::move(arguments), std::move(headers), std::move(file)).get();
        EXPECT_TRUE(answer.ok) << answer.json;
        return answer.ok ? json::read<T>(answer.json).value() : json::blank<T>();
    }

    // The error code of a command that must fail, or the text that it answers in place of a WorkspaceError.
    std::string refusal(std::string name, Arguments arguments = {}, Headers headers = {}, std::optional<Bytes> file = {});

    // For several commands at once.
    std::future<Answer> start(std::string name, Arguments arguments = {}, Headers headers = {}, std::optional<Bytes> file = {});

protected:
    virtual void dispatch(Call) = 0;
};

// What the commands take that bring a competition in.
TestClient::Arguments package_and_code(DesktopRoster const&, std::string const& transfer_code);

// A text in an answer, or an empty one where there is none.
std::string text_at(json::Value const& answer, std::string_view key);

// The program within the test.
class TestProgram : public TestClient {
public:
    explicit TestProgram(CommandTable const& = all_commands(), Surroundings = {});
    explicit TestProgram(Surroundings surroundings)
        : TestProgram(all_commands(), std::move(surroundings))
    {
    }

    TemporaryFolder const data_folder;
    // In place of the window that prints what the page shows.
    std::function<Result<Bytes>()> print_report;
    Dispatcher dispatcher;

private:
    void dispatch(Call call) override
    {
        call.print_report = print_report;
        dispatcher.dispatch(std::move(call));
    }
};

// The program as a process of its own, which a test may kill.
class TestProcess : public TestClient {
public:
    // The process starts with the words in front, such as { "ip", "netns", "exec", "office-2" }, and takes more options of
    // support/HostOptions.h.
    explicit TestProcess(std::filesystem::path const& data_folder, std::vector<std::string> front = {}, std::vector<std::string> const& options = {});
    ~TestProcess() { kill(); }

    // Commands that have not answered are refused as "killed".
    void kill();

    // Closes the program as the window does, and waits for its end. False when that was no ordinary one.
    bool close();

private:
    void dispatch(Call) override;
    void take_answers(std::FILE* output);

    pid_t m_process { 0 };
    std::FILE* m_input { nullptr };
    std::thread m_reader;
    std::mutex m_mutex; // guards all below
    std::map<std::uint64_t, std::function<void(Answer)>> m_waiting;
    std::uint64_t m_calls { 0 };
};
