-- Only the current set-up of a program is kept. It may change until the program has its first result.
CREATE TABLE local_result_setup (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    revision INTEGER NOT NULL CHECK (revision BETWEEN 1 AND 4294967295),
    sealed_record BLOB NOT NULL CHECK (length(sealed_record) BETWEEN 30 AND 4194333),
    recorded_at INTEGER NOT NULL DEFAULT (unixepoch()),
    PRIMARY KEY (workspace_id, package_digest, program_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TABLE local_result_revision (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    performance_id TEXT NOT NULL CHECK (length(performance_id) = 36),
    revision INTEGER NOT NULL CHECK (revision BETWEEN 1 AND 4294967295),
    sealed_record BLOB NOT NULL CHECK (length(sealed_record) BETWEEN 30 AND 4194333),
    recorded_at INTEGER NOT NULL DEFAULT (unixepoch()),
    PRIMARY KEY (workspace_id, package_digest, program_id, performance_id, revision),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TRIGGER local_result_revision_in_sequence BEFORE INSERT ON local_result_revision
WHEN NEW.revision <> 1 + coalesce((
    SELECT max(revision) FROM local_result_revision
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND program_id = NEW.program_id
        AND performance_id = NEW.performance_id
), 0)
BEGIN
    SELECT RAISE(ABORT, 'local result revisions must be appended in sequence');
END;

CREATE TRIGGER local_result_revision_no_update BEFORE UPDATE ON local_result_revision
BEGIN
    SELECT RAISE(ABORT, 'local result revisions are append-only');
END;

CREATE TRIGGER local_result_revision_no_delete BEFORE DELETE ON local_result_revision
BEGIN
    SELECT RAISE(ABORT, 'local result revisions are append-only');
END;

CREATE TRIGGER local_result_setup_initial_revision BEFORE INSERT ON local_result_setup
WHEN NEW.revision <> 1
    OR EXISTS (
        SELECT 1 FROM local_result_setup
        WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND program_id = NEW.program_id
    )
    OR EXISTS (
        SELECT 1 FROM local_result_revision
        WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND program_id = NEW.program_id
    )
BEGIN
    SELECT RAISE(ABORT, 'local result setup must start before result revisions');
END;

CREATE TRIGGER local_result_setup_update_before_results BEFORE UPDATE ON local_result_setup
WHEN NEW.workspace_id <> OLD.workspace_id
    OR NEW.package_digest <> OLD.package_digest
    OR NEW.program_id <> OLD.program_id
    OR NEW.revision <> OLD.revision + 1
    OR EXISTS (
        SELECT 1 FROM local_result_revision
        WHERE workspace_id = OLD.workspace_id AND package_digest = OLD.package_digest AND program_id = OLD.program_id
    )
BEGIN
    SELECT RAISE(ABORT, 'local result setup can only change before result revisions');
END;

CREATE TRIGGER local_result_setup_no_delete BEFORE DELETE ON local_result_setup
BEGIN
    SELECT RAISE(ABORT, 'local result setup cannot be deleted');
END;
