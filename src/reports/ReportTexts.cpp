/*
 * Formats dates, times and figures for the cells and headings of documents. Text that cannot be
 * parsed becomes storage_unavailable, so a damaged value stops the document instead of being
 * printed.
 */
#include "reports/ReportTexts.h"

#include <algorithm>

#include "base/Time.h"

std::string with_decimal_comma(std::string text)
{
    // Replaces every point in the text, so it suits figures but not dates.
    std::ranges::replace(text, '.', ',');
    return text;
}

std::string format_figure(std::optional<Decimal> const& figure)
{
    return figure ? with_decimal_comma(figure->to_string()) : "";
}

static Result<std::chrono::year_month_day> read_date(std::string_view text)
{
    auto const date = parse_date(text);
    if (!date)
        return fail(ErrorCode::storage_unavailable);
    return *date;
}

Result<std::string> format_report_date(std::string_view date)
{
    return format_date(TRY(read_date(date)));
}

Result<std::string> format_program_caption(DesktopRosterProgram const& program)
{
    return TRY(format_report_date(program.day)) + " · " + program.name;
}

void add_arena(std::vector<std::string>& notes, DesktopRosterProgram const& program)
{
    if (program.arena)
        notes.push_back("Арена: " + *program.arena + ".");
}

Result<std::string> format_report_timestamp(std::string_view text, TimeZone const& zone, std::string_view day)
{
    auto const time = parse_time(text);
    if (!time)
        return fail(ErrorCode::storage_unavailable);
    // The shift into the zone comes before the day is cut off, as it can change the date: 21:30
    // UTC on the 11th is 00:30:00 on the 12th at UTC+3. For a program on the 12th only the clock
    // time is then shown. Fractions of a second are dropped, not rounded.
    auto const local = zone.to_local(std::chrono::floor<std::chrono::seconds>(*time));
    auto const midnight = std::chrono::floor<std::chrono::days>(local);
    std::chrono::year_month_day const date { midnight };
    auto const clock_time = format_clock_time(local - midnight);
    return date == TRY(read_date(day)) ? clock_time : format_date(date) + " " + clock_time;
}
