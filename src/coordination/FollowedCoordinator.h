#pragma once

#include "roster/OpenCompetition.h"

// The coordinator that this computer follows. Its code is typed once and kept for the next time that the competition is opened:
// sealed, in a file beside the database, since it is this computer's alone and goes into no backup.

struct DrawLanAccess {
    std::string address;
    std::string code;

    static json::Table const fields;
};

// Nothing when none is kept, or when the file is of another roster.
Result<std::optional<DrawLanAccess>> read_followed_coordinator(OpenCompetition&);

// In place of the one that was kept. Nothing forgets it.
Result<> keep_followed_coordinator(OpenCompetition&, std::optional<DrawLanAccess> const&);
