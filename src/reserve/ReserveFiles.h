#pragma once

#include "roster/OpenCompetition.h"
#include "workspace/SavedFiles.h"

// The files in which the journal of start orders goes from one computer to another with the coordinator's role
// (coordination/DrawRoles.h). What comes in one becomes this computer's copy, beside its own database, or goes into the copy.
// A new copy is there whole or not at all, and takes the place of none.
//
// The caller keeps every coordinator away from the databases meanwhile.

// Of the coordinator: its ordinary backup makes this computer a reserve.
Result<> prepare_reserve(OpenCompetition& own, std::filesystem::path const& database, ByteView file);

// Of a reserve that is lost together with the coordinator: this computer takes its place.
Result<> restore_reserve(OpenCompetition& own, std::filesystem::path const& database, ByteView file);

// Of the reserve that has released the role. The copy is null when this computer has none.
Result<> receive_returned_role(OpenCompetition& own, OpenCompetition* copy, std::filesystem::path const& database, ByteView file);

// Of the coordinator that has the role back and calls this reserve to service again.
Result<> receive_rearm_file(OpenCompetition& own, OpenCompetition& copy, ByteView file);
