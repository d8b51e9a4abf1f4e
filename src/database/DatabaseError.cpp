#include "database/DatabaseError.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <map>
#include <mutex>

#include <fmt/format.h>

using namespace std::chrono_literals;

// Whoever looks into the program's output learns why a competition doesn't open. The engine names tables, columns and rules;
// values never stand in a statement, and so not in its message either. A page that asks again and again gets one line a minute.
static void tell_maintainer(DatabaseError const& failure)
{
    using Clock = std::chrono::steady_clock;
    static std::mutex mutex;
    static std::map<std::string, Clock::time_point> told;

    auto line = fmt::format("trevalon: database: {} ({})", failure.text, failure.value);
    std::ranges::replace_if(
        line, [](unsigned char character) { return std::iscntrl(character) != 0; }, ' ');
    auto const now = Clock::now();
    std::lock_guard const lock(mutex);
    std::erase_if(told, [&](auto const& line) { return now - line.second >= 1min; });
    if (told.emplace(line, now).second)
        std::fputs((line + '\n').c_str(), stderr); // where nobody listens, nothing fails
}

DatabaseError::operator WorkspaceError() const
{
    if (kind == EngineFailure)
        tell_maintainer(*this);
    return ErrorCode::storage_unavailable;
}
