-- What is made from a roster refers to it by this pair.
CREATE UNIQUE INDEX local_roster_import_workspace_digest ON local_roster_import (workspace_id, package_digest);

CREATE TABLE local_draw_revision (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    revision INTEGER NOT NULL CHECK (revision BETWEEN 1 AND 4294967295),
    sealed_record BLOB NOT NULL CHECK (length(sealed_record) BETWEEN 30 AND 4194333),
    recorded_at INTEGER NOT NULL DEFAULT (unixepoch()),
    PRIMARY KEY (workspace_id, package_digest, program_id, revision),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TRIGGER local_draw_revision_in_sequence BEFORE INSERT ON local_draw_revision
WHEN NEW.revision <> 1 + coalesce((
    SELECT max(revision) FROM local_draw_revision
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND program_id = NEW.program_id
), 0)
BEGIN
    SELECT RAISE(ABORT, 'local draw revisions must be appended in sequence');
END;

CREATE TRIGGER local_draw_revision_no_update BEFORE UPDATE ON local_draw_revision
BEGIN
    SELECT RAISE(ABORT, 'local draw revisions are append-only');
END;

CREATE TRIGGER local_draw_revision_no_delete BEFORE DELETE ON local_draw_revision
BEGIN
    SELECT RAISE(ABORT, 'local draw revisions are append-only');
END;
