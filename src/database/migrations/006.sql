-- This computer's claim to coordinate the start orders of the roster.
CREATE TABLE local_draw_lan_coordinator (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    epoch_id TEXT NOT NULL CHECK (length(epoch_id) = 36),
    PRIMARY KEY (workspace_id, package_digest),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

-- The one change of a program's order that the coordinator lets another computer prepare. A lease ends with the claim.
CREATE TABLE local_draw_lan_lease (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    lease_id TEXT NOT NULL CHECK (length(lease_id) = 36),
    command_id TEXT NOT NULL CHECK (length(command_id) = 36),
    candidate_digest BLOB NOT NULL CHECK (length(candidate_digest) = 32),
    expected_revision INTEGER NOT NULL CHECK (expected_revision BETWEEN 0 AND 4294967294),
    preview_token TEXT NOT NULL CHECK (length(preview_token) = 64),
    expires_tick_ms INTEGER NOT NULL CHECK (expires_tick_ms > 0),
    PRIMARY KEY (workspace_id, package_digest, program_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_coordinator (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE CASCADE
) STRICT;

-- The draw revision that a confirmed command has made.
CREATE TABLE local_draw_lan_receipt (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    command_id TEXT NOT NULL CHECK (length(command_id) = 36),
    candidate_digest BLOB NOT NULL CHECK (length(candidate_digest) = 32),
    confirmation_digest BLOB NOT NULL CHECK (length(confirmation_digest) = 32),
    revision INTEGER NOT NULL CHECK (revision BETWEEN 1 AND 4294967295),
    PRIMARY KEY (workspace_id, package_digest, program_id, command_id),
    UNIQUE (workspace_id, package_digest, program_id, revision),
    FOREIGN KEY (workspace_id, package_digest, program_id, revision)
        REFERENCES local_draw_revision (workspace_id, package_digest, program_id, revision)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TRIGGER local_draw_lan_receipt_no_update BEFORE UPDATE ON local_draw_lan_receipt
BEGIN
    SELECT RAISE(ABORT, 'local draw LAN receipts are append-only');
END;

CREATE TRIGGER local_draw_lan_receipt_no_delete BEFORE DELETE ON local_draw_lan_receipt
BEGIN
    SELECT RAISE(ABORT, 'local draw LAN receipts are append-only');
END;
