#include "reports/ReportTexts.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/Time.h"

std::string with_decimal_comma(std::string text)
{
    std::ranges::replace(text, '.', ',');
    return text;
}

std::string format_figure(std::optional<Decimal> const& figure)
{
    return figure ? with_decimal_comma(figure->to_string()) : "";
}

static std::string format_date(std::chrono::year_month_day date)
{
    return fmt::format("{:02}.{:02}.{:04}", static_cast<unsigned>(date.day()), static_cast<unsigned>(date.month()), static_cast<int>(date.year()));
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

Result<std::string> format_report_timestamp(std::string_view text, TimeZone const& zone, std::string_view day)
{
    auto const time = parse_time(text);
    if (!time)
        return fail(ErrorCode::storage_unavailable);
    auto const local = zone.to_local(std::chrono::floor<std::chrono::seconds>(*time));
    auto const midnight = std::chrono::floor<std::chrono::days>(local);
    std::chrono::year_month_day const date { midnight };
    std::chrono::hh_mm_ss const clock_time { local - midnight };
    auto const written = fmt::format("{:02}:{:02}:{:02}", clock_time.hours().count(), clock_time.minutes().count(), clock_time.seconds().count());
    return date == TRY(read_date(day)) ? written : format_date(date) + " " + written;
}
