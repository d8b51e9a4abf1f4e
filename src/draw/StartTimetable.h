#pragma once

#include "draw/DrawRecords.h"
#include "roster/Roster.h"

// The times of a program's starts, in UTC.
struct StartTimetable {
    std::vector<std::string> starts_at;
    std::string finishes_at;
};

// Dressage programs have a schedule and jumping programs have none. Its start time is local to the competition, and must
// happen exactly once on the program's day there. Everything else is draw_time_invalid.
Result<std::optional<StartTimetable>> make_start_timetable(DesktopRosterCompetition const&, DesktopRosterProgram const&, std::optional<DesktopDrawSchedule> const&, std::size_t starts);
