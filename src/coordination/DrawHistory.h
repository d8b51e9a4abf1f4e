#pragma once

#include "roster/OpenCompetition.h"

// Everything that was drawn and confirmed for a roster, when it goes from one computer to another with the coordinator's
// role. A history only ever grows, so a copy of it is a beginning of the original.

// Brings the copy up to the original, within the caller's transaction on the copy. draw_lan_conflict when the two are of
// different lines of coordination, or when the copy has anything that the original has not.
Result<> collect_draw_revisions_for_line(Connection& copy, Connection& original, Bytes32 const& package_digest);

// Names the whole history, in hexadecimal digits. Two workspaces have the same digest when their histories are the same.
Result<std::string> derive_reserve_seed_digest(OpenCompetition&, std::string const& line_id);
