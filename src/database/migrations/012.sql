-- How far the exchange of a program's start order with the web service has come.
CREATE TABLE local_managed_draw_web (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    sealed_state BLOB NOT NULL CHECK (length(sealed_state) BETWEEN 30 AND 8388637),
    PRIMARY KEY (workspace_id, package_digest, program_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;
