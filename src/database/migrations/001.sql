CREATE TABLE local_workspace (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    name TEXT NOT NULL CHECK (length(trim(name)) BETWEEN 1 AND 120)
) STRICT;

CREATE TABLE local_operation (
    id INTEGER PRIMARY KEY,
    workspace_id INTEGER NOT NULL REFERENCES local_workspace (id),
    kind TEXT NOT NULL CHECK (kind = 'workspace_created'),
    recorded_at INTEGER NOT NULL DEFAULT (unixepoch())
) STRICT;

CREATE TRIGGER local_operation_no_update BEFORE UPDATE ON local_operation
BEGIN
    SELECT RAISE(ABORT, 'local operation log is append-only');
END;

CREATE TRIGGER local_operation_no_delete BEFORE DELETE ON local_operation
BEGIN
    SELECT RAISE(ABORT, 'local operation log is append-only');
END;
