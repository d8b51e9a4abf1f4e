#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/Bytes.h"
#include "base/Result.h"

// What a command answers: the JSON of its result, or of its error.
struct Answer {
    bool ok;
    std::string json;
};

// A command as the page calls it.
struct Call {
    std::string name;
    // A JSON object, by argument name.
    std::string arguments;
    // The content of a file, in place of the arguments.
    std::optional<Bytes> body;
    std::vector<std::pair<std::string, std::string>> headers;
    // Prints the report that the page shows and returns its PDF. Waits for the window; absent when there is none.
    std::function<Result<Bytes>()> print_report;
    // Called exactly once, on any thread.
    std::function<void(Answer)> answer;
};
