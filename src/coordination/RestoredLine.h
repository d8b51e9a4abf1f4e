#pragma once

#include "roster/OpenCompetition.h"

// A restored backup brings the line of coordination of the computer that saved it, and that one may still go on with it. A file
// beside the database remembers the line, since what travels in a backup can't tell. It counts until the workspace has begun a line
// of its own.

// For a workspace that is being restored, before its content counts.
Result<> remember_restored_line(std::filesystem::path const& database, std::string const& line_id);

Result<bool> has_restored_line(OpenCompetition&);
