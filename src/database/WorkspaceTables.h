#pragma once

#include "database/Query.h"

// What each table of a workspace is, said once: a line for each in WorkspaceTables.cpp. Whoever copies a workspace, compares
// two or asks what one holds goes by its traits.

struct WorkspaceTable {
    enum Trait : std::uint32_t {
        Travels = 1 << 0, // a restored backup brings it to another computer
        Counts = 1 << 1, // two copies that differ in it do not hold the same
        Fills = 1 << 2, // a workspace with a row of it is not empty, and takes in no backup
        Entered = 1 << 3, // people enter it: an update to a newer roster must have seen its latest state
        Role = 1 << 4, // makes this computer the coordinator, and no other may become one by a copy
        RoleRequest = 1 << 5, // asks to have that role back, which no copy may do
        Personal = 1 << 6, // who this copy is to other computers, and what it has promised them: one that takes its place begins anew
        Dated = 1 << 7, // recorded_at says when people entered a row, or last changed it
        Growing = 1 << 8, // of many rows, which never change: each stands behind those that are older, also in a copy
    };

    std::string_view name;
    std::uint32_t traits;
    // The columns that tell one state of what was entered from another, and their order.
    std::string_view state_order {};
    std::string_view state { "sealed_record" };
};

// The tables with any of the traits, in the order of the schema: whatever a row refers to is in a table before.
std::vector<WorkspaceTable> workspace_tables_with(std::uint32_t traits);

// Whether any of them has a row.
DatabaseResult<bool> has_rows_with(Connection&, std::uint32_t traits);

// When somebody last entered something, in seconds since 1970. Reads one row of a growing table, however many there are. The schema
// may be an old one.
DatabaseResult<std::optional<std::int64_t>> find_last_entry(Connection&);

// Empties them, also where a trigger forbids that. Belongs into a transaction, which must not be committed when this fails.
Result<> clear_tables_with(Connection&, std::uint32_t traits);

// The columns of a table's primary key, parted by commas. Nothing where the schema is too old to have the table.
DatabaseResult<std::optional<std::string>> find_key_columns(Connection&, std::string_view table);
