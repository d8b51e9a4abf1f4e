#pragma once

#include "database/WorkspaceDatabase.h"
#include "roster/OpenCompetition.h"

// The database of a workspace whose roster is open, in memory. Two of the same roster are two computers of one office.
struct TestWorkspace {
    explicit TestWorkspace(DesktopRoster roster)
        : open { std::move(roster), { 1 } }
        , connection(Connection::open_in_memory().value())
    {
        (void)run_workspace_migrations(connection, 0, workspace_schema_version);
        (void)execute_batch(connection, "PRAGMA foreign_keys = ON; INSERT INTO local_workspace VALUES (1, 'Кубок')");
        execute_statement_with_params(connection, "INSERT INTO local_roster_import VALUES (1, ?1, x'00', ?2)", { open.roster.competition.id, Bytes32 { 2 } }).value();
    }

    OpenRoster open;
    Connection connection;
    OpenCompetition competition { connection, open };
};
