#pragma once

#include "session/ApplicationState.h"

// A workspace that the organiser manages belongs to the account that is signed in. Closes the open one, if it is such a
// workspace, before someone else signs in. workspace_busy while it is in use.
Result<> close_managed_workspace(ApplicationState&);
