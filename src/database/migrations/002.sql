CREATE TABLE local_roster_import (
    workspace_id INTEGER PRIMARY KEY CHECK (workspace_id = 1) REFERENCES local_workspace (id),
    competition_id TEXT NOT NULL CHECK (length(competition_id) = 36),
    encrypted_package BLOB NOT NULL CHECK (length(encrypted_package) BETWEEN 1 AND 5600000),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32)
) STRICT;
