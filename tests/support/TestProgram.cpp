/*
 * Turns the callback style of dispatch() into futures, for the program within the test and for the
 * separate process alike. start() sends a call and returns at once, while refusal() waits and
 * takes the error code out of the answer.
 */
#include "support/TestProgram.h"

std::future<Answer> TestClient::start(std::string name, Arguments arguments, Headers headers, std::optional<Bytes> file)
{
    if (epoch)
        headers.emplace_back("x-trevalon-workspace-epoch", *epoch);
    // Shared, because std::function needs a callable that can be copied and a promise cannot be.
    auto answer = std::make_shared<std::promise<Answer>>();
    dispatch({
        .name = std::move(name),
        .arguments = json::write(json::Value(std::move(arguments))),
        .body = std::move(file),
        .headers = std::move(headers),
        .answer = [answer](Answer given) { answer->set_value(std::move(given)); },
    });
    return answer->get_future();
}

std::string TestClient::refusal(std::string name, Arguments arguments, Headers headers, std::optional<Bytes> file)
{
    auto answer = start(std::move(name), std::move(arguments), std::move(headers), std::move(file)).get();
    EXPECT_FALSE(answer.ok) << answer.json;
    auto error = json::parse(answer.json).value();
    // An error is either an object, as {"code":"workspace_exists"}, or a bare text such as
    // "killed", which is then returned itself.
    auto const* code = error.find("code");
    return *(code ? *code : error).get<std::string>();
}

TestClient::Arguments package_and_code(DesktopRoster const& roster, std::string const& transfer_code)
{
    return { { "packageText", make_roster_package(roster, transfer_code) }, { "transferCode", transfer_code } };
}

std::string text_at(json::Value const& answer, std::string_view key)
{
    // A value that is present must be a text.
    auto const* value = answer.find(key);
    return value ? *value->get<std::string>() : "";
}

// The folder is declared before the dispatcher, so it exists when the dispatcher starts and is
// removed only after the dispatcher is gone.
TestProgram::TestProgram(CommandTable const& commands, Surroundings surroundings)
    : dispatcher(data_folder.path, commands, std::move(surroundings))
{
}
