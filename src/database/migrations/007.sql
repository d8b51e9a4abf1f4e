-- The coordinator whose confirmed orders this computer follows.
CREATE TABLE local_draw_lan_line (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    coordinator_id TEXT NOT NULL CHECK (length(coordinator_id) = 36),
    PRIMARY KEY (workspace_id, package_digest),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

-- The latest confirmed order received for each program.
CREATE TABLE local_draw_lan_confirmed (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    coordinator_id TEXT NOT NULL CHECK (length(coordinator_id) = 36),
    revision INTEGER NOT NULL CHECK (revision BETWEEN 1 AND 4294967295),
    sealed_snapshot BLOB NOT NULL CHECK (length(sealed_snapshot) >= 30),
    PRIMARY KEY (workspace_id, package_digest, program_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;
