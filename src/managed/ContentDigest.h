#pragma once

#include "database/WorkspaceDatabase.h"

// Whether two workspaces hold the same. What a workspace says of the computer that it lies on does not count, nor in which pages
// and in which order its rows are stored.
DatabaseResult<Bytes32> digest_workspace_content(Connection&);

struct WorkspaceFingerprint {
    bool is_readable;
    Bytes32 digest; // of the content, or of the very files where they are no workspace
};

// Nobody may have the database open, and it need not exist.
Result<WorkspaceFingerprint> fingerprint_workspace(std::filesystem::path const& database);
