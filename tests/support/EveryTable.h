/*
 * Fills a workspace with sample rows and then asks a question of each table by itself. Statements
 * are written in a shorthand that is expanded before they run, and whatever is still empty
 * afterwards is reported as a test failure, so a new table cannot be forgotten. The per-table
 * question is put to in-memory copies in which the other tables have been emptied, which leaves
 * the workspace as it was.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "database/WorkspaceDatabase.h"

// Runs statements in which D stands for the digest of the open package, and id(n) for an identifier.
inline void add_rows(Connection& workspace, std::string statements, std::string const& digest = "(SELECT package_digest FROM local_roster_import)")
{
    // Each round rewrites the first match, so the digest must not begin with D, or the loop would
    // find its own output for ever.
    for (std::size_t at; (at = statements.find("(1, D")) != std::string::npos;)
        statements.replace(at, 5, "(1, " + digest);
    // id(7) becomes printf('%036d', 7), which SQLite turns into 35 zeros and a 7, 36 characters in
    // all. This runs after the digest is put in, so an id( within the digest is expanded too.
    for (std::size_t at; (at = statements.find("id(")) != std::string::npos;)
        statements.replace(at, 3, "printf('%036d', ");
    // The error is read only if the expectation fails, as the streamed part is not evaluated
    // otherwise.
    auto added = execute_batch(workspace, statements);
    EXPECT_TRUE(added) << statements << added.error().text;
}

inline std::vector<std::string> list_tables(Connection& workspace)
{
    return query_all_rows(workspace, "SELECT name FROM sqlite_schema WHERE type = 'table' ORDER BY name", {}, &Row::column_text).value();
}

inline std::vector<std::string> list_empty_tables(Connection& workspace)
{
    auto tables = list_tables(workspace);
    // EXISTS is true from the first row on, so the tables with rows are erased from the list and
    // the empty ones stay.
    std::erase_if(tables, [&](std::string const& table) { return query_one_row(workspace, "SELECT EXISTS(SELECT 1 FROM " + table + ")", {}, &Row::column_flag).value(); });
    return tables;
}

// Gives a workspace that has a roster a row of every other table.
inline void fill_every_table(Connection& workspace, std::string const& digest = "(SELECT package_digest FROM local_roster_import)")
{
    // With the default digest, D is looked up in local_roster_import for each row, which is why
    // the roster must be there first. Some rows are out of order: revision 2 of the first draw
    // ends in 90 and revision 1 in 100, and score operation 2 goes in before 1.
    // 9223372036854775807 is the largest integer that SQLite holds.
    add_rows(workspace, R"(
        INSERT INTO local_draw_revision VALUES (1, D, id(7), 1, randomblob(40), 100), (1, D, id(7), 2, randomblob(40), 90), (1, D, id(6), 1, randomblob(40), 95);
        INSERT INTO local_result_setup VALUES (1, D, id(7), 1, randomblob(40), 101), (1, D, id(6), 1, randomblob(40), 102);
        UPDATE local_result_setup SET revision = 2, sealed_record = randomblob(40), recorded_at = 106 WHERE program_id = id(7);
        INSERT INTO local_result_revision VALUES (1, D, id(7), id(8), 1, randomblob(40), 103), (1, D, id(7), id(8), 2, randomblob(40), 104), (1, D, id(7), id(5), 1, randomblob(40), 105);
        INSERT INTO local_score_replica VALUES (1, id(9));
        INSERT INTO local_score_operation VALUES (1, D, id(9), 2, randomblob(40)), (1, D, id(9), 1, randomblob(40));
        INSERT INTO local_jumping_replica VALUES (1, id(9));
        INSERT INTO local_jumping_operation VALUES (1, D, id(9), 9223372036854775807, randomblob(40));
        INSERT INTO local_jumping_review VALUES (1, D, id(7), id(8), id(9), 9223372036854775807);
        INSERT INTO local_draw_lan_receipt VALUES (1, D, id(7), id(1), randomblob(32), randomblob(32), 2);
        INSERT INTO local_draw_lan_line VALUES (1, D, id(1));
        INSERT INTO local_draw_lan_coordinator VALUES (1, D, id(2));
        INSERT INTO local_draw_lan_lease VALUES (1, D, id(7), id(3), id(4), randomblob(32), 2, hex(randomblob(32)), 1);
        INSERT INTO local_draw_lan_confirmed VALUES (1, D, id(7), id(1), 2, randomblob(40));
        INSERT INTO local_draw_lan_failover VALUES (1, D, 'proxied', id(1), id(5), hex(randomblob(32)));
        INSERT INTO local_draw_lan_return_request VALUES (1, D, id(5), id(6), hex(randomblob(32)));
        INSERT INTO local_draw_lan_return VALUES (1, D, id(4), id(6), hex(randomblob(32)), 'released');
        INSERT INTO local_draw_lan_rearm VALUES (1, D, id(5), id(4), id(6), hex(randomblob(32)));
        INSERT INTO local_managed_draw_web VALUES (1, D, id(7), randomblob(40));
    )",
        digest);
    // This goes by the schema and not by the list above, so a table that the statements do not
    // mention is named here. The failures are not fatal, and one run names all the empty tables.
    for (auto const& table : list_empty_tables(workspace))
        ADD_FAILURE() << "Add a row of " << table << " above, for all that looks at every table.";
}

// The tables of which something is true when they have their rows and all the others are empty, but for those to keep.
template<typename Test>
std::vector<std::string> list_tables_where(Connection& workspace, std::vector<std::string> const& kept, Test test)
{
    std::string unguarded = "PRAGMA foreign_keys = OFF;";
    auto const triggers = query_all_rows(workspace, "SELECT name FROM sqlite_schema WHERE type = 'trigger'", {}, &Row::column_text).value();
    for (auto const& trigger : triggers)
        unguarded += "DROP TRIGGER " + trigger + ";";
    auto tables = list_tables(workspace);
    // Kept tables are neither emptied nor tested; their rows are in every copy.
    std::erase_if(tables, [&](auto const& table) { return std::ranges::count(kept, table) > 0; });
    std::vector<std::string> found;
    // With tables a, b and c, of which c is kept, the test runs twice: on a copy with the rows of
    // a and c, then on one with those of b and c.
    for (auto const& table : tables) {
        auto emptied = unguarded;
        for (auto const& other : tables)
            emptied += other == table ? "" : "DELETE FROM " + other + ";";
        // A new copy for each table, since the deletions and whatever the test changes must not
        // reach the next round.
        auto copy = Connection::open_in_memory().value();
        EXPECT_TRUE(copy_database(workspace, copy));
        EXPECT_TRUE(execute_batch(copy, emptied));
        if (test(copy))
            found.push_back(table);
    }
    return found;
}
