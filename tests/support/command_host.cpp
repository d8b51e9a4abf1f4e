#include <iostream>

#include <fmt/format.h>

#include "base/Base64Url.h"
#include "commands/Dispatcher.h"
#include "support/HostOptions.h"

// The program without its window, with the options of HostOptions.h. Every line of the input is a call,
//     {"id":1,"command":"get_desktop_draw","arguments":{…},"headers":{…},"body":"base64 of a raw body"}
// of which only id and command are needed, and every line of the output is an answer,
//     {"id":1,"ok":…} or {"id":1,"error":…}
// given as soon as its command ends. A line that cannot be read is answered with the id null. The end of the input closes the
// program as closing its window does.

namespace {

struct Line {
    json::Value id;
    std::string command;
    json::Value arguments { json::Value::Object {} };
    json::Value headers { json::Value::Object {} };
    std::optional<std::string> body;

    static json::Table const fields;
};

constexpr json::Field line_fields[] {
    json::field<&Line::id>("id"),
    json::field<&Line::command>("command"),
    json::field<&Line::arguments>("arguments").or_default(),
    json::field<&Line::headers>("headers").or_default(),
    json::field<&Line::body>("body"),
};
json::Table const Line::fields { "Line", json::closed, line_fields };

void print_answer(std::string const& id, Answer const& answer)
{
    fmt::print("{{\"id\":{},\"{}\":{}}}\n", id, answer.ok ? "ok" : "error", answer.json);
    std::fflush(stdout);
}

Call call_of(Line const& line)
{
    Call call { .name = line.command, .arguments = json::write(line.arguments) };
    if (line.body)
        call.body = decode_base64(*line.body).value();
    for (auto const& [name, value] : *line.headers.get<json::Value::Object>())
        call.headers.emplace_back(name, *value.get<std::string>());
    call.answer = [id = json::write(line.id)](Answer const& answer) { print_answer(id, answer); };
    return call;
}

}

int main(int argument_count, char** arguments)
{
    auto const options = HostOptions::read(argument_count, arguments);
    Dispatcher dispatcher(options.data_folder, all_commands(), options.surroundings);
    for (std::string text; std::getline(std::cin, text);) {
        if (auto line = json::read<Line>(text))
            dispatcher.dispatch(call_of(*line));
        else
            print_answer("null", { false, json::write(json::Value(line.error().message)) });
    }
}
