/*
 * Runs the command host as a child process and talks to it in lines of JSON over two pipes.
 * dispatch() numbers each call, keeps its callback in m_waiting and writes the line; a reader
 * thread matches answers to callbacks by number, in whatever order they come. When the output
 * ends, the callbacks still waiting are told "killed".
 */
#include <csignal>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fmt/format.h>

#include "support/Base64.h"
#include "support/TestProgram.h"

TestProcess::TestProcess(std::filesystem::path const& data_folder, std::vector<std::string> words, std::vector<std::string> const& options)
{
    words.insert(words.end(), { COMMAND_HOST, "--data-folder", data_folder });
    words.insert(words.end(), options.begin(), options.end());
    std::vector<char*> arguments;
    // These pointers lead into the strings of words, which must not change before the process is
    // spawned.
    for (auto& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);

    int input[2];
    int output[2];
    // O_CLOEXEC keeps the child from inheriting the original ends, while the copies made as its
    // standard input and output stay open. If it held the writing end of its own input, it would
    // never see that input end.
    EXPECT_EQ(pipe2(input, O_CLOEXEC) | pipe2(output, O_CLOEXEC), 0);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
    EXPECT_EQ(posix_spawnp(&m_process, arguments[0], &actions, nullptr, arguments.data(), environ), 0);
    posix_spawn_file_actions_destroy(&actions);
    ::close(input[0]);
    ::close(output[1]);

    m_input = fdopen(input[1], "w");
    m_reader = std::thread([this, output = fdopen(output[0], "r")] { take_answers(output); });
}

void TestProcess::dispatch(Call call)
{
    std::lock_guard lock(m_mutex);
    auto id = ++m_calls;
    // Entered before the line is sent, since the answer may come at once.
    m_waiting.emplace(id, std::move(call.answer));
    json::Value::Object headers;
    for (auto const& [name, value] : call.headers)
        headers.emplace(name, value);
    auto body = call.body ? fmt::format(",\"body\":\"{}\"", encode_base64(*call.body)) : "";
    fmt::print(m_input, "{{\"id\":{},\"command\":\"{}\",\"arguments\":{},\"headers\":{}{}}}\n",
        id, call.name, call.arguments, json::write(json::Value(headers)), body);
    std::fflush(m_input);
}

// Every line is {"id":1,"ok":…} or {"id":1,"error":…}.
void TestProcess::take_answers(std::FILE* output)
{
    char* line = nullptr;
    std::size_t capacity = 0;
    for (ssize_t size; (size = getline(&line, &capacity, output)) > 0;) {
        // For {"id":12,"ok":{"a":1}} this drops the last brace and the newline. The number starts
        // after six characters, and the cuts at the first comma and the next colon leave {"a":1}.
        std::string_view text(line, size - 2);
        auto id = std::stoull(line + 6);
        text.remove_prefix(text.find(',') + 1);
        bool ok = text.starts_with("\"ok\"");
        text.remove_prefix(text.find(':') + 1);
        std::unique_lock lock(m_mutex);
        auto answer = m_waiting.extract(id).mapped();
        // Released first, so that the callback may dispatch another call.
        lock.unlock();
        answer({ ok, std::string(text) });
    }
    std::free(line);
    std::fclose(output);
    std::lock_guard lock(m_mutex);
    for (auto& [id, answer] : std::exchange(m_waiting, {}))
        answer({ false, "\"killed\"" });
}

void TestProcess::kill()
{
    // After close() the number is 0, and signalling that would hit the test's own process group.
    if (m_process)
        ::kill(m_process, SIGKILL);
    close();
}

bool TestProcess::close()
{
    if (!m_process)
        return true;
    // The order matters: the end of input makes the host finish, which ends its output and lets
    // the reader thread return. Joining first would wait forever.
    std::fclose(m_input);
    m_reader.join();
    int status = 0;
    waitpid(std::exchange(m_process, 0), &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}
