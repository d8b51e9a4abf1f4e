#pragma once

#include "core/Decimal.h"
#include "platform/TimeZone.h"
#include "roster/Roster.h"

// How the cells and headings of a document write values. Dates and times that do not read are storage_unavailable.

// 68,125 with a comma, however the text writes its point.
std::string with_decimal_comma(std::string);
// The same with three digits behind the comma; an absent figure is an empty text.
std::string format_figure(std::optional<Decimal> const&);

// 2026-09-12 as 12.09.2026.
Result<std::string> format_report_date(std::string_view date);

// 12.09.2026 · Утренняя езда
Result<std::string> format_program_caption(DesktopRosterProgram const&);

// Says in the notes of a section where the program takes place, if the roster does: Арена: Главная.
void add_arena(std::vector<std::string>& notes, DesktopRosterProgram const&);

// The time of day in the zone, 09:30:00; on another day than the given one, 11.09.2026 23:30:00.
Result<std::string> format_report_timestamp(std::string_view time, TimeZone const&, std::string_view day);
