/*
 * Reads and writes dates and times as text of fixed width. The helpers share one string_view by
 * reference and cut what they accept off its front, so each goes on where the one before it
 * stopped. A failed helper may leave the text partly consumed, so the callers give up and don't
 * try another reading. The parse functions work on their own copy of the view and refuse text that
 * has anything left over.
 */
#include "base/Time.h"

#include <fmt/format.h>

namespace {

// Takes exactly `count` digits off the front of the text.
std::optional<int> take_number(std::string_view& text, std::size_t count)
{
    // Checked first, so that a short text fails as a whole: "5" is no two-digit number.
    if (text.size() < count)
        return {};
    int number = 0;
    for (char character : text.substr(0, count)) {
        // Only ASCII digits pass, so a sign or a blank inside a number makes it fail.
        if (character < '0' || character > '9')
            return {};
        number = number * 10 + (character - '0');
    }
    text.remove_prefix(count);
    return number;
}

// Takes one character if it is among those given; otherwise the text stays as it was, which lets
// callers use it to test for optional parts.
bool take(std::string_view& text, std::string_view any_of)
{
    if (text.empty() || any_of.find(text.front()) == std::string_view::npos)
        return false;
    text.remove_prefix(1);
    return true;
}

std::optional<std::chrono::year_month_day> take_date(std::string_view& text)
{
    auto year = take_number(text, 4);
    if (!year || !take(text, "-"))
        return {};
    auto month = take_number(text, 2);
    if (!month || !take(text, "-"))
        return {};
    auto day = take_number(text, 2);
    if (!day)
        return {};
    std::chrono::year_month_day date {
        std::chrono::year(*year), std::chrono::month(static_cast<unsigned>(*month)), std::chrono::day(static_cast<unsigned>(*day))
    };
    // The numbers alone may name a day that doesn't exist: 2026-02-29 is refused here, 2028-02-29
    // passes.
    return date.ok() ? std::optional(date) : std::nullopt;
}

// Hours and minutes with a colon between them.
std::optional<std::chrono::minutes> take_clock_time(std::string_view& text)
{
    auto hours = take_number(text, 2);
    if (!hours || *hours > 23 || !take(text, ":"))
        return {};
    auto minutes = take_number(text, 2);
    if (!minutes || *minutes > 59)
        return {};
    return std::chrono::hours(*hours) + std::chrono::minutes(*minutes);
}

// A point and at least one digit; digits behind the ninth do not count.
std::optional<std::chrono::nanoseconds> take_fraction(std::string_view& text)
{
    if (!take(text, "."))
        return std::chrono::nanoseconds(0);
    std::int64_t nanoseconds = 0;
    std::int64_t weight = 100'000'000;
    bool has_digits = false;
    while (auto digit = take_number(text, 1)) {
        // For ".25" this adds 2 * 100'000'000 and 5 * 10'000'000, together 250'000'000. After nine
        // digits the weight has become 0, so further digits are consumed but add nothing.
        nanoseconds += *digit * weight;
        weight /= 10;
        has_digits = true;
    }
    return has_digits ? std::optional(std::chrono::nanoseconds(nanoseconds)) : std::nullopt;
}

std::optional<std::chrono::minutes> take_offset(std::string_view& text)
{
    if (take(text, "Zz"))
        return std::chrono::minutes(0);
    // Looked at before take removes the sign.
    bool is_west = text.starts_with('-');
    if (!take(text, "+-"))
        return {};
    auto offset = take_clock_time(text);
    // "-03:30" becomes -210 minutes. An empty offset passes through as the failure.
    return offset && is_west ? -*offset : offset;
}

}

std::optional<std::chrono::year_month_day> parse_date(std::string_view text)
{
    auto date = take_date(text);
    return text.empty() ? date : std::nullopt;
}

std::optional<std::chrono::seconds> parse_clock_time(std::string_view text)
{
    auto time = take_clock_time(text);
    // "09:30" ends here as 34200 seconds; a failed time leaves the same way, still empty.
    if (!time || text.empty())
        return time;
    // Anything but a colon after the minutes gives no seconds and so a refusal, as with "09:30x".
    auto seconds = take(text, ":") ? take_number(text, 2) : std::nullopt;
    if (!seconds || *seconds > 59 || !text.empty())
        return {};
    return *time + std::chrono::seconds(*seconds);
}

std::optional<TimePoint> parse_time(std::string_view text)
{
    auto date = take_date(text);
    if (!date || !take(text, "Tt "))
        return {};
    auto clock_time = take_clock_time(text);
    if (!clock_time || !take(text, ":"))
        return {};
    auto seconds = take_number(text, 2);
    if (!seconds || *seconds > 60) // 60 is a leap second
        return {};
    auto fraction = take_fraction(text);
    if (!fraction)
        return {};
    auto offset = take_offset(text);
    if (!offset || !text.empty())
        return {};
    // The offset is what local time is ahead of UTC, so it is subtracted: 09:30 at +03:00 is 06:30
    // UTC. A leap second simply runs on, 23:59:60 giving the next midnight.
    return TimePoint(std::chrono::sys_days(*date)) + *clock_time + std::chrono::seconds(*seconds) + *fraction - *offset;
}

std::optional<TimePoint> parse_utc_time(std::string_view text)
{
    return text.ends_with('Z') ? parse_time(text) : std::nullopt;
}

std::string format_date(std::chrono::year_month_day date)
{
    return fmt::format("{:02}.{:02}.{:04}", static_cast<unsigned>(date.day()), static_cast<unsigned>(date.month()), static_cast<int>(date.year()));
}

// The formatter that fmt has for times writes them in the computer's own zone.
std::string format_clock_time(std::chrono::seconds since_midnight)
{
    std::chrono::hh_mm_ss const time { since_midnight };
    return fmt::format("{:02}:{:02}:{:02}", time.hours().count(), time.minutes().count(), time.seconds().count());
}

std::optional<std::string> format_utc_time(std::chrono::sys_seconds time)
{
    // Rounds towards the earlier day also before 1970, so the rest is never negative: one second
    // before the epoch is 1969-12-31 and 23:59:59.
    auto day = std::chrono::floor<std::chrono::days>(time);
    std::chrono::year_month_day date { day };
    if (date.year() < std::chrono::year(0) || date.year() > std::chrono::year(9999))
        return {};
    return fmt::format("{:04}-{:02}-{:02}T{}Z",
        static_cast<int>(date.year()), static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()), format_clock_time(time - day));
}
