-- Who this computer is among the replicas of the log.
CREATE TABLE local_jumping_replica (
    workspace_id INTEGER PRIMARY KEY CHECK (workspace_id = 1) REFERENCES local_workspace (id),
    replica_id TEXT NOT NULL CHECK (length(replica_id) = 36)
) STRICT;

-- The operations of all replicas, which arrive in any order.
CREATE TABLE local_jumping_operation (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    replica_id TEXT NOT NULL CHECK (length(replica_id) = 36),
    counter INTEGER NOT NULL CHECK (counter > 0),
    sealed_record BLOB NOT NULL CHECK (length(sealed_record) BETWEEN 30 AND 262173),
    PRIMARY KEY (workspace_id, package_digest, replica_id, counter),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_roster_import (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

-- The operation whose protocol the operator has chosen for a performance.
CREATE TABLE local_jumping_review (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    program_id TEXT NOT NULL CHECK (length(program_id) = 36),
    performance_id TEXT NOT NULL CHECK (length(performance_id) = 36),
    replica_id TEXT NOT NULL CHECK (length(replica_id) = 36),
    counter INTEGER NOT NULL CHECK (counter > 0),
    PRIMARY KEY (workspace_id, package_digest, program_id, performance_id),
    FOREIGN KEY (workspace_id, package_digest, replica_id, counter)
        REFERENCES local_jumping_operation (workspace_id, package_digest, replica_id, counter)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TRIGGER local_jumping_operation_no_replace BEFORE INSERT ON local_jumping_operation
WHEN EXISTS (
    SELECT 1 FROM local_jumping_operation
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND replica_id = NEW.replica_id
        AND counter = NEW.counter
)
BEGIN
    SELECT RAISE(ABORT, 'local jumping operations are append-only');
END;

CREATE TRIGGER local_jumping_operation_no_update BEFORE UPDATE ON local_jumping_operation
BEGIN
    SELECT RAISE(ABORT, 'local jumping operations are append-only');
END;

CREATE TRIGGER local_jumping_operation_no_delete BEFORE DELETE ON local_jumping_operation
BEGIN
    SELECT RAISE(ABORT, 'local jumping operations are append-only');
END;
