-- A coordinator may have one reserve after another, and the role may come back from each: requests and markers are now
-- kept per reserve.
DROP TRIGGER local_draw_lan_coordinator_return_fence;
DROP TRIGGER local_draw_lan_failover_guard_transition;
ALTER TABLE local_draw_lan_return_request RENAME TO local_draw_lan_return_request_v9;
ALTER TABLE local_draw_lan_return RENAME TO local_draw_lan_return_v9;

CREATE TABLE local_draw_lan_return_request (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    reserve_id TEXT NOT NULL CHECK (length(reserve_id) = 36),
    request_id TEXT NOT NULL CHECK (length(request_id) = 36),
    sealed_request TEXT NOT NULL CHECK (length(sealed_request) BETWEEN 32 AND 1024),
    PRIMARY KEY (workspace_id, package_digest, reserve_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_line (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT, WITHOUT ROWID;

INSERT INTO local_draw_lan_return_request (workspace_id, package_digest, reserve_id, request_id, sealed_request)
SELECT workspace_id, package_digest, reserve_id, request_id, sealed_request
FROM local_draw_lan_return_request_v9 JOIN local_draw_lan_failover USING (workspace_id, package_digest);

DROP TABLE local_draw_lan_return_request_v9;

CREATE TRIGGER local_draw_lan_return_request_guard BEFORE INSERT ON local_draw_lan_return_request
WHEN EXISTS (
    SELECT 1 FROM local_draw_lan_return_request
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND reserve_id = NEW.reserve_id
)
BEGIN
    SELECT RAISE(ABORT, 'invalid LAN return request');
END;

CREATE TRIGGER local_draw_lan_return_request_no_update BEFORE UPDATE ON local_draw_lan_return_request
BEGIN
    SELECT RAISE(ABORT, 'LAN return request cannot be changed');
END;

CREATE TRIGGER local_draw_lan_return_request_no_delete BEFORE DELETE ON local_draw_lan_return_request
BEGIN
    SELECT RAISE(ABORT, 'LAN return request cannot be removed');
END;

CREATE TABLE local_draw_lan_return (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    reserve_id TEXT NOT NULL CHECK (length(reserve_id) = 36),
    request_id TEXT NOT NULL CHECK (length(request_id) = 36),
    frontier_digest TEXT NOT NULL CHECK (length(frontier_digest) = 64),
    phase TEXT NOT NULL CHECK (phase IN ('released', 'received')),
    PRIMARY KEY (workspace_id, package_digest, reserve_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_line (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT, WITHOUT ROWID;

INSERT INTO local_draw_lan_return (workspace_id, package_digest, reserve_id, request_id, frontier_digest, phase)
SELECT workspace_id, package_digest, reserve_id, request_id, frontier_digest, phase
FROM local_draw_lan_return_v9 JOIN local_draw_lan_failover USING (workspace_id, package_digest);

DROP TABLE local_draw_lan_return_v9;

CREATE TRIGGER local_draw_lan_return_insert_guard BEFORE INSERT ON local_draw_lan_return
WHEN EXISTS (
    SELECT 1 FROM local_draw_lan_return
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND reserve_id = NEW.reserve_id
)
BEGIN
    SELECT RAISE(ABORT, 'invalid LAN return marker');
END;

CREATE TRIGGER local_draw_lan_return_transition_guard BEFORE UPDATE ON local_draw_lan_return
WHEN NEW.workspace_id <> OLD.workspace_id
    OR NEW.package_digest <> OLD.package_digest
    OR NEW.reserve_id <> OLD.reserve_id
    OR NEW.request_id <> OLD.request_id
    OR NEW.frontier_digest <> OLD.frontier_digest
    OR OLD.phase <> 'released'
    OR NEW.phase <> 'received'
BEGIN
    SELECT RAISE(ABORT, 'invalid LAN return transition');
END;

CREATE TRIGGER local_draw_lan_return_no_delete BEFORE DELETE ON local_draw_lan_return
BEGIN
    SELECT RAISE(ABORT, 'LAN return marker cannot be removed');
END;

-- A new reserve takes the place of the one from which the role came back.
CREATE TABLE local_draw_lan_rearm (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    reserve_id TEXT NOT NULL CHECK (length(reserve_id) = 36),
    previous_reserve_id TEXT NOT NULL CHECK (length(previous_reserve_id) = 36 AND previous_reserve_id <> reserve_id),
    previous_request_id TEXT NOT NULL CHECK (length(previous_request_id) = 36),
    seed_digest TEXT NOT NULL CHECK (length(seed_digest) = 64),
    PRIMARY KEY (workspace_id, package_digest, reserve_id),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_line (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT, WITHOUT ROWID;

CREATE TRIGGER local_draw_lan_rearm_no_replace BEFORE INSERT ON local_draw_lan_rearm
WHEN EXISTS (
    SELECT 1 FROM local_draw_lan_rearm
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND reserve_id = NEW.reserve_id
)
BEGIN
    SELECT RAISE(ABORT, 'LAN rearm already exists');
END;

CREATE TRIGGER local_draw_lan_rearm_no_update BEFORE UPDATE ON local_draw_lan_rearm
BEGIN
    SELECT RAISE(ABORT, 'LAN rearm cannot be changed');
END;

CREATE TRIGGER local_draw_lan_rearm_no_delete BEFORE DELETE ON local_draw_lan_rearm
BEGIN
    SELECT RAISE(ABORT, 'LAN rearm cannot be removed');
END;

-- With the same reserve the authority moves forward, and from proxied to promoted where the role has come back. With a
-- new reserve it starts again: proxied where the role was received, prepared where it was released.
CREATE TRIGGER local_draw_lan_failover_guard_transition BEFORE UPDATE ON local_draw_lan_failover
WHEN NEW.workspace_id <> OLD.workspace_id
    OR NEW.package_digest <> OLD.package_digest
    OR NEW.coordinator_id <> OLD.coordinator_id
    OR NOT CASE
        WHEN (OLD.mode, NEW.mode) IN (VALUES ('prepared', 'paired'), ('paired', 'promoted'), ('proxied', 'promoted')) THEN
            NEW.reserve_id = OLD.reserve_id
            AND NEW.seed_digest = OLD.seed_digest
            AND (OLD.mode <> 'proxied' OR EXISTS (
                SELECT 1 FROM local_draw_lan_return
                WHERE workspace_id = OLD.workspace_id AND package_digest = OLD.package_digest
                    AND reserve_id = OLD.reserve_id AND phase = 'received'
            ))
        WHEN (OLD.mode, NEW.mode) IN (VALUES ('promoted', 'proxied'), ('promoted', 'prepared')) THEN
            NEW.reserve_id <> OLD.reserve_id
            AND NOT EXISTS (
                SELECT 1 FROM local_draw_lan_return
                WHERE workspace_id = OLD.workspace_id AND package_digest = OLD.package_digest
                    AND reserve_id = NEW.reserve_id
            )
            AND EXISTS (
                SELECT 1 FROM local_draw_lan_rearm AS rearm
                JOIN local_draw_lan_return AS previous ON previous.workspace_id = rearm.workspace_id
                    AND previous.package_digest = rearm.package_digest
                    AND previous.reserve_id = rearm.previous_reserve_id
                    AND previous.request_id = rearm.previous_request_id
                WHERE rearm.workspace_id = OLD.workspace_id AND rearm.package_digest = OLD.package_digest
                    AND rearm.reserve_id = NEW.reserve_id AND rearm.previous_reserve_id = OLD.reserve_id
                    AND rearm.seed_digest = NEW.seed_digest
                    AND previous.phase = CASE NEW.mode WHEN 'proxied' THEN 'received' ELSE 'released' END
            )
        ELSE 0
    END
BEGIN
    SELECT RAISE(ABORT, 'invalid local draw LAN authority transition');
END;

-- While the current reserve has released the role, nobody coordinates from this database.
CREATE TRIGGER local_draw_lan_coordinator_return_fence BEFORE INSERT ON local_draw_lan_coordinator
WHEN EXISTS (
    SELECT 1 FROM local_draw_lan_failover JOIN local_draw_lan_return USING (workspace_id, package_digest, reserve_id)
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND phase = 'released'
)
BEGIN
    SELECT RAISE(ABORT, 'LAN coordinator is fenced by return');
END;
