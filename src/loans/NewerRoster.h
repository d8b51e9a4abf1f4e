#pragma once

#include "session/ApplicationState.h"
#include "update/RosterUpdate.h"

// A newer roster for the open copy on loan. The organiser issues it with a grant of its own, and it becomes a copy of its own, which
// takes over what was entered in the open one. The open copy stays as it is.

// Fetches the roster and compares it. Its operator has ten minutes to take it over, unless there are blockers.
Result<DesktopRosterUpdatePreview> prepare_managed_roster_update(ApplicationState&, std::string const& epoch);

// roster_conflict for another comparison than the latest, or one that is too old.
Result<SlotAccess> apply_managed_roster_update(ApplicationState&, std::string const& epoch, std::string const& token, std::string const& operator_code);
