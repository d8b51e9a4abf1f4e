#pragma once

#include "session/DesktopDrawSession.h"
#include "session/WorkspaceScopes.h"

// What the commands share for as long as the program runs. Each object guards itself with locks of its own.
struct ApplicationState {
    // Where the program keeps everything. The workspace that is not in a slot lies directly in it.
    std::filesystem::path data_folder;

    WorkspaceScopes scopes;
    DesktopDrawSession session;
};
