-- The reserve that may take the coordinator's place. The coordinator's own database says proxied; the reserve's says
-- prepared, then paired, then promoted.
CREATE TABLE local_draw_lan_failover (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    mode TEXT NOT NULL CHECK (mode IN ('proxied', 'prepared', 'paired', 'promoted')),
    coordinator_id TEXT NOT NULL CHECK (length(coordinator_id) = 36),
    reserve_id TEXT NOT NULL CHECK (length(reserve_id) = 36),
    seed_digest TEXT NOT NULL CHECK (length(seed_digest) = 64),
    PRIMARY KEY (workspace_id, package_digest),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_line (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TRIGGER local_draw_lan_failover_no_replace BEFORE INSERT ON local_draw_lan_failover
WHEN EXISTS (
    SELECT 1 FROM local_draw_lan_failover
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest
)
BEGIN
    SELECT RAISE(ABORT, 'local draw LAN authority already exists');
END;

CREATE TRIGGER local_draw_lan_failover_guard_transition BEFORE UPDATE ON local_draw_lan_failover
WHEN NEW.workspace_id <> OLD.workspace_id
    OR NEW.package_digest <> OLD.package_digest
    OR NEW.coordinator_id <> OLD.coordinator_id
    OR NEW.reserve_id <> OLD.reserve_id
    OR NEW.seed_digest <> OLD.seed_digest
    OR (OLD.mode, NEW.mode) NOT IN (VALUES ('prepared', 'paired'), ('paired', 'promoted'))
BEGIN
    SELECT RAISE(ABORT, 'invalid local draw LAN authority transition');
END;

CREATE TRIGGER local_draw_lan_failover_no_delete BEFORE DELETE ON local_draw_lan_failover
BEGIN
    SELECT RAISE(ABORT, 'local draw LAN authority cannot be removed');
END;
