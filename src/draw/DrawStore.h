#pragma once

#include "draw/DrawRecords.h"
#include "roster/OpenCompetition.h"

// The saved start orders of a workspace. Each program has revisions 1, 2, 3 and so on; the latest is its start order, and
// none is ever changed. A revision is the JSON text of a DesktopSavedDraw, sealed under the roster's key for one program,
// package and export. A program that the roster does not have is draw_program_invalid.

// The latest revision of a program, or nothing before the first.
Result<std::optional<DesktopSavedDraw>> load_desktop_draw(OpenCompetition&, std::string_view program_id);

// The program with its starts and its present order, as draw/ProgramStarts.h makes it of the latest revision.
Result<DesktopProgramDraw> load_roster_program(OpenCompetition&, std::string_view program_id);

// The latest revision, or the given one, if there is one.
Result<std::optional<DesktopSavedDraw>> read_latest_draw_revision(ProgramScope const&, std::optional<std::uint32_t> revision = {});

// Appends a revision, whose number must be the next one. Belongs into a transaction with whatever decided on it. A text of
// more than 4 MiB is draw_input_invalid.
Result<> insert_draw_revision(ProgramScope const&, DesktopSavedDraw const&);

// Appends what preview_draw_for_save allowed, in a transaction of its own. Saving the latest revision once more changes
// nothing; draw_stale when another one was saved meanwhile. Ends a coordination over the network that has promised the
// program to another computer and stands still; draw_lan_busy when it is running.
Result<> save_desktop_draw_revision(OpenCompetition&, std::string_view program_id, DesktopSavedDraw const&);

// Copies all revisions of a program, with their numbers and times, into the workspace of a newer roster. Belongs into a
// transaction on the new one.
Result<> copy_draw_revisions(OpenCompetition& from, OpenCompetition& to, std::string_view program_id);

// The identifier of the command that sends this revision on, the same each time. The purpose tells apart the kinds of
// commands.
std::string derive_draw_command_id(ProgramScope const&, std::string_view purpose, DesktopSavedDraw const&);
