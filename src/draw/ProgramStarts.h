#pragma once

#include "core/scores/PerformanceLinks.h"
#include "draw/DrawRecords.h"
#include "roster/Roster.h"

// One start of a program: a rider and a horse, with the one or two entries for which they ride.
struct DrawStart {
    Uuid performance_id;
    Uuid athlete_id;
    Uuid horse_id;
    std::vector<EntryLink> entries; // in the order of the roster
    std::optional<std::string> start_number; // given by the organiser
};

// The starts of a program of the roster, ordered by rider and horse, so that the order of the roster's entries never
// matters. Every start has its identifier on every computer, also where the roster gives it none. draw_input_invalid when
// the entries of one pair do not make one start, or for more than 1000 starts.
Result<std::vector<DrawStart>> collect_program_starts(DesktopRoster const&, DesktopRosterProgram const&);

// The program with its starts and its current start order: the saved one, which the caller has read with
// load_desktop_draw, or else the one that came with the roster, if that holds every start. draw_program_invalid when the
// roster has no such program.
Result<DesktopProgramDraw> load_roster_program(DesktopRoster const&, std::string_view program_id, std::optional<DesktopSavedDraw> const& saved);
