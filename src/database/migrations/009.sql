-- The former coordinator's request to have its role back.
CREATE TABLE local_draw_lan_return_request (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    request_id TEXT NOT NULL CHECK (length(request_id) = 36),
    sealed_request TEXT NOT NULL CHECK (length(sealed_request) BETWEEN 32 AND 1024),
    PRIMARY KEY (workspace_id, package_digest),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_failover (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

-- How far the role has come back: released by the reserve, then received by the coordinator.
CREATE TABLE local_draw_lan_return (
    workspace_id INTEGER NOT NULL CHECK (workspace_id = 1),
    package_digest BLOB NOT NULL CHECK (length(package_digest) = 32),
    request_id TEXT NOT NULL CHECK (length(request_id) = 36),
    frontier_digest TEXT NOT NULL CHECK (length(frontier_digest) = 64),
    phase TEXT NOT NULL CHECK (phase IN ('released', 'received')),
    PRIMARY KEY (workspace_id, package_digest),
    FOREIGN KEY (workspace_id, package_digest) REFERENCES local_draw_lan_failover (workspace_id, package_digest)
        ON UPDATE RESTRICT ON DELETE RESTRICT
) STRICT;

CREATE TRIGGER local_draw_lan_return_request_guard BEFORE INSERT ON local_draw_lan_return_request
WHEN EXISTS (
        SELECT 1 FROM local_draw_lan_return_request
        WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest
    )
    OR NOT EXISTS (
        SELECT 1 FROM local_draw_lan_failover
        WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND mode = 'proxied'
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

CREATE TRIGGER local_draw_lan_return_insert_guard BEFORE INSERT ON local_draw_lan_return
WHEN EXISTS (
        SELECT 1 FROM local_draw_lan_return
        WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest
    )
    OR NOT EXISTS (
        SELECT 1 FROM local_draw_lan_failover
        WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND mode = 'promoted'
    )
BEGIN
    SELECT RAISE(ABORT, 'invalid LAN return marker');
END;

CREATE TRIGGER local_draw_lan_return_transition_guard BEFORE UPDATE ON local_draw_lan_return
WHEN NEW.workspace_id <> OLD.workspace_id
    OR NEW.package_digest <> OLD.package_digest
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

CREATE TRIGGER local_draw_lan_coordinator_return_fence BEFORE INSERT ON local_draw_lan_coordinator
WHEN EXISTS (
    SELECT 1 FROM local_draw_lan_return
    WHERE workspace_id = NEW.workspace_id AND package_digest = NEW.package_digest AND phase = 'released'
)
BEGIN
    SELECT RAISE(ABORT, 'LAN coordinator is fenced by return');
END;
