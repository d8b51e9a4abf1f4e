/*
 * Builds workspace databases in memory by running the migrations and checks what their schema is
 * and what it refuses. One helper makes a database at a chosen version, another runs a list of
 * statements, each paired with the refusal it should meet. With them the tests compare schema
 * texts with recorded digests, match the tables with the list kept in code, and walk through
 * triggers, checks and foreign keys. Statements in a list build on the rows left by those before
 * them, so their order matters.
 */
#include <gmock/gmock.h>

#include <map>

#include <fmt/format.h>

#include "database/WorkspaceDatabase.h"
#include "database/WorkspaceTables.h"
#include "platform/Sealing.h"

namespace {

// A database in memory at some version, where id(n) is an identifier and digest(n) a digest in text form.
Connection create_database(std::uint32_t version)
{
    auto connection = Connection::open_in_memory().value();
    // SQLite takes a plain function pointer, so the callback can capture nothing. The width
    // travels as the user data pointer instead and is turned back into a number inside.
    auto add_function = [&](char const* name, std::intptr_t length) {
        auto fill = [](sqlite3_context* context, int, sqlite3_value** arguments) {
            auto width = reinterpret_cast<std::intptr_t>(sqlite3_user_data(context));
            // The number is padded with zeros to the full width: id(7) is 35 zeros and a 7.
            // Different numbers give different texts of the same length.
            auto text = fmt::format("{:0{}}", sqlite3_value_int(arguments[0]), width);
            // The text dies with this call, so SQLITE_TRANSIENT makes the engine take its own
            // copy.
            sqlite3_result_text64(context, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
        };
        sqlite3_create_function(connection.handle(), name, 1, SQLITE_UTF8, reinterpret_cast<void*>(length), fill, nullptr, nullptr);
    };
    add_function("id", 36);
    add_function("digest", 64);
    // SQLite leaves foreign keys unchecked unless a connection asks for them. Without this line
    // the steps that expect "FOREIGN KEY" would be accepted.
    EXPECT_TRUE(execute_batch(connection, "PRAGMA foreign_keys = ON"));
    EXPECT_TRUE(run_workspace_migrations(connection, 0, version));
    return connection;
}

// A statement and a part of the message with which the schema refuses it, or nothing where it is accepted.
struct Step {
    std::string statement;
    std::string_view refusal {};
};

// Runs the steps in order on one connection. A mismatch is recorded and the run goes on, so one
// wrong step can make later ones fail in its wake: look at the first failure.
void run(Connection& connection, std::vector<Step> const& steps)
{
    for (auto const& [statement, refusal] : steps) {
        auto result = execute_batch(connection, statement);
        auto message = result ? "" : result.error().text;
        if (refusal.empty())
            EXPECT_EQ(message, "") << statement;
        else
            EXPECT_THAT(message, testing::HasSubstr(refusal)) << statement;
    }
}

// The rows that the others refer to. Later steps repeat the workspace 1 and the blob of 32 bytes,
// and a row with another blob fails its foreign key.
std::vector<Step> const roster {
    { "INSERT INTO local_workspace VALUES (1, 'Кубок')" },
    { "INSERT INTO local_roster_import VALUES (1, id(1), x'00', zeroblob(32))" },
};

}

// What is stored in the field was made by these texts. A new version adds a line; no line ever changes.
TEST(Schema, OfEveryVersionIsFrozen)
{
    std::map<std::uint32_t, std::string> const digests {
        { 4, "2f72ce4f3586b5ed404bb0fc0882b17c1924b175a0755473acb3cb22ed9220ce" },
        { 5, "53575ff0c9655ef589a0b86678b22642be79bd3ca586d5e9901068faf152cda6" },
        { 6, "5b2d7a867b227f0106cc27b00f96f5de783ba43b0a3f75a507dbb4dd7914c462" },
        { 7, "5ea13ae5e151829f78b54a583e4a177862363fa6743ccf54f97d7d0dcdffc13e" },
        { 8, "59e2799bb2b2cb9b408a877661aa3aaf6ff195d51638025dd07dc03d00824a1d" },
        { 9, "8b0d66126ff28da3e3b14f9278c54d32e8a4e18a8949bdb10c74c8b36e9c4b9a" },
        { 10, "eb0108ee09370c35bb54dc3034915ea6809233a17ffc6659e3f6e9a7e60fc8bb" },
        { 11, "a20c41fddebea33824f5ea4e01678c12a207659742bc4f2e5edf4f77cd89295c" },
        { 12, "cdd3193654463701c61f28dcbeea59e697c196b70686b26d0d53c8a5b97f1755" },
    };
    // Starts at the oldest recorded version and goes up to the current one, so a raised version
    // without a line here fails and prints the line to add.
    for (auto version = digests.begin()->first; version <= workspace_schema_version; ++version) {
        auto connection = create_database(version);
        // Sorting by type and name makes the digest independent of the order of creation. Indexes
        // that SQLite makes for itself have no SQL, and without coalesce that NULL would swallow
        // the whole entry.
        auto entries = query_all_rows(connection, "SELECT type || ' ' || name || ' ' || tbl_name || ' ' || coalesce(sql, '') FROM sqlite_schema ORDER BY type, name", {}, &Row::column_text);
        std::string schema;
        for (auto const& entry : entries.value())
            schema += entry + '\n';
        // The format applies to each byte, so 32 bytes become 64 hexadecimal digits.
        auto digest = fmt::format("{:02x}", fmt::join(sha256(bytes_of(schema)), ""));
        if (digests.contains(version))
            EXPECT_EQ(digest, digests.at(version)) << "Version " << version << " must stay as it was. A change is a new migration.";
        else
            ADD_FAILURE() << "Version " << version << " is new. Once it is as it shall stay, add the line\n        { " << version << ", \"" << digest << "\" },";
    }
}

TEST(Schema, HasItsTablesInTheList)
{
    auto connection = create_database(workspace_schema_version);
    // SQLite appends new entries to its schema table, so the order by rowid is the order of
    // creation. The comparison covers order as well as names, which is why a new table belongs at
    // the end of the list.
    auto const tables = query_all_rows(connection, "SELECT name FROM sqlite_schema WHERE type = 'table' ORDER BY rowid", {}, &Row::column_text).value();
    std::vector<std::string> listed;
    // The mask has every bit set, so a table with any flag is asked for.
    for (auto const& table : workspace_tables_with(~0u))
        listed.emplace_back(table.name);
    EXPECT_EQ(listed, tables) << "Say in WorkspaceTables.cpp what each table is, the newest last.";
}

// Refused steps stand next to accepted ones that differ in one respect, so that a refusal is tied
// to a single rule. The expected message tells which rule answered: a check, a foreign key or a
// trigger.
TEST(Schema, KeepsHistoriesInSequenceAndUnchanged)
{
    auto connection = create_database(workspace_schema_version);
    run(connection, roster);
    // Sealed draws of 30 and 4194333 bytes pass, those of 29 and 4194334 do not: the limits are 1
    // byte and 4 MiB, each plus 29. Revisions count from 1 without gaps, for each identifier on
    // its own. A setup may go from 1 to 2 but not from 2 to 4, and once results exist it may not
    // go to 3 either. For id(4) the results come first, so its setup is refused.
    run(connection, {
                        { "INSERT INTO local_workspace VALUES (2, 'x')", "CHECK" },
                        { "UPDATE local_workspace SET name = '  '", "CHECK" },
                        { "INSERT INTO local_operation (workspace_id, kind) VALUES (1, 'other')", "CHECK" },
                        { "INSERT INTO local_operation (workspace_id, kind) VALUES (1, 'workspace_created')" },
                        { "DELETE FROM local_operation", "local operation log is append-only" },
                        { "UPDATE local_operation SET recorded_at = 0", "local operation log is append-only" },

                        { "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), id(1), 1, zeroblob(29), 0)", "CHECK" },
                        { "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), id(1), 1, zeroblob(4194334), 0)", "CHECK" },
                        { "INSERT INTO local_draw_revision VALUES (1, x'" + std::string(64, '1') + "', id(1), 1, zeroblob(30), 0)", "FOREIGN KEY" },
                        { "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), id(1), 1, zeroblob(4194333), 0)" },
                        { "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), id(1), 3, zeroblob(30), 0)", "local draw revisions must be appended in sequence" },
                        { "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), id(2), 1, zeroblob(30), 0)" },
                        { "UPDATE local_draw_revision SET recorded_at = 1", "local draw revisions are append-only" },
                        { "DELETE FROM local_draw_revision", "local draw revisions are append-only" },
                        { "DELETE FROM local_roster_import", "FOREIGN KEY" },
                        { "INSERT INTO local_managed_draw_web VALUES (1, zeroblob(32), id(1), zeroblob(30))" },
                        { "UPDATE local_managed_draw_web SET sealed_state = zeroblob(8388638)", "CHECK" },

                        { "INSERT INTO local_result_setup VALUES (1, zeroblob(32), id(1), 2, zeroblob(30), 0)", "local result setup must start before result revisions" },
                        { "INSERT INTO local_result_setup VALUES (1, zeroblob(32), id(1), 1, zeroblob(30), 0)" },
                        { "INSERT OR REPLACE INTO local_result_setup VALUES (1, zeroblob(32), id(1), 1, zeroblob(30), 0)", "local result setup must start before result revisions" },
                        { "UPDATE local_result_setup SET revision = 2" },
                        { "UPDATE local_result_setup SET revision = 4", "local result setup can only change before result revisions" },
                        { "INSERT INTO local_result_revision VALUES (1, zeroblob(32), id(1), id(1), 1, zeroblob(30), 0)" },
                        { "INSERT INTO local_result_revision VALUES (1, zeroblob(32), id(1), id(2), 1, zeroblob(30), 0)" },
                        { "INSERT INTO local_result_revision VALUES (1, zeroblob(32), id(1), id(3), 2, zeroblob(30), 0)", "local result revisions must be appended in sequence" },
                        { "DELETE FROM local_result_revision", "local result revisions are append-only" },
                        { "UPDATE local_result_revision SET recorded_at = 1", "local result revisions are append-only" },
                        { "UPDATE local_result_setup SET revision = 3", "local result setup can only change before result revisions" },
                        { "DELETE FROM local_result_setup", "local result setup cannot be deleted" },
                        { "INSERT INTO local_result_revision VALUES (1, zeroblob(32), id(4), id(1), 1, zeroblob(30), 0)" },
                        { "INSERT INTO local_result_setup VALUES (1, zeroblob(32), id(4), 1, zeroblob(30), 0)", "local result setup must start before result revisions" },
                    });
    // The two tables share their rules, so names and messages are built from the area. Counters
    // must be positive but need no sequence: 5 is followed by 2. INSERT OR REPLACE needs a guard
    // of its own, because SQLite runs delete triggers for a replaced row only when recursive
    // triggers are on.
    for (std::string area : { "score", "jumping" }) {
        auto refusal = "local " + area + " operations are append-only";
        auto table = "local_" + area + "_operation";
        run(connection, {
                            { "INSERT INTO " + table + " VALUES (1, zeroblob(32), id(1), 5, zeroblob(30))" },
                            { "INSERT INTO " + table + " VALUES (1, zeroblob(32), id(1), 2, zeroblob(262173))" },
                            { "INSERT INTO " + table + " VALUES (1, zeroblob(32), id(1), 0, zeroblob(30))", "CHECK" },
                            { "INSERT OR REPLACE INTO " + table + " VALUES (1, zeroblob(32), id(1), 5, zeroblob(31))", refusal },
                            { "UPDATE " + table + " SET counter = 9", refusal },
                            { "DELETE FROM " + table, refusal },
                        });
    }
    // The blob is one byte longer than the longest accepted above. Its counter 3 was therefore
    // never stored, so the review can point to 5 and 2 but not to 3.
    run(connection, {
                        { "INSERT INTO local_jumping_operation VALUES (1, zeroblob(32), id(1), 3, zeroblob(262174))", "CHECK" },
                        { "INSERT INTO local_jumping_review VALUES (1, zeroblob(32), id(1), id(1), id(1), 5)" },
                        { "UPDATE local_jumping_review SET counter = 2" },
                        { "UPDATE local_jumping_review SET counter = 3", "FOREIGN KEY" },
                    });
}

// A reserve takes the role over, gives it back, and is followed by a new reserve, twice.
TEST(Schema, GuardsWhoCoordinatesTheStartOrder)
{
    // The first round ends with the return 'released' and leads to 'prepared', the second with
    // 'received' and leads to 'proxied'. Each round takes a new reserve, id(1), id(2), id(3), and
    // the rearm names both the new one and the one before.
    auto connection = create_database(workspace_schema_version);
    run(connection, roster);
    // One message covers the refused changes of mode. From 'prepared' the way leads over 'paired'
    // to 'promoted', without skipping or repeating a mode, and with the seed and the coordinator
    // unchanged.
    std::string const invalid = "invalid local draw LAN authority transition";
    // A promoted reserve can be replaced only after a return and a rearm, and the new reserve and
    // seed must be those of the rearm: with id(2) and digest(2) stored, digest(3) is refused.
    // While the return stands and no new reserve is prepared, no coordinator may be inserted. A
    // return goes from 'released' to 'received' with the same request and never back. From
    // 'proxied' the step to 'promoted' needs a received return for the present reserve, id(3).
    // Markers, rearms and requests can be neither replaced nor deleted.
    run(connection, {
                        { "INSERT INTO local_draw_lan_lease VALUES (1, zeroblob(32), id(1), id(1), id(1), zeroblob(32), 0, digest(1), 1)", "FOREIGN KEY" },
                        { "INSERT INTO local_draw_lan_coordinator VALUES (1, zeroblob(32), id(1))" },
                        { "INSERT INTO local_draw_lan_lease VALUES (1, zeroblob(32), id(1), id(1), id(1), zeroblob(32), 0, digest(1), 1)" },
                        { "DELETE FROM local_draw_lan_coordinator" },
                        { "INSERT INTO local_draw_lan_coordinator SELECT 1, zeroblob(32), id(1) FROM local_draw_lan_lease" },

                        { "INSERT INTO local_draw_lan_receipt VALUES (1, zeroblob(32), id(1), id(1), zeroblob(32), zeroblob(32), 1)", "FOREIGN KEY" },
                        { "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), id(1), 1, zeroblob(30), 0)" },
                        { "INSERT INTO local_draw_lan_receipt VALUES (1, zeroblob(32), id(1), id(1), zeroblob(32), zeroblob(32), 1)" },
                        { "INSERT INTO local_draw_lan_receipt VALUES (1, zeroblob(32), id(1), id(2), zeroblob(32), zeroblob(32), 1)", "UNIQUE" },
                        { "UPDATE local_draw_lan_receipt SET command_id = id(2)", "local draw LAN receipts are append-only" },
                        { "DELETE FROM local_draw_lan_receipt", "local draw LAN receipts are append-only" },

                        { "INSERT INTO local_draw_lan_failover VALUES (1, zeroblob(32), 'prepared', id(1), id(1), digest(1))", "FOREIGN KEY" },
                        { "INSERT INTO local_draw_lan_line VALUES (1, zeroblob(32), id(1))" },
                        { "INSERT INTO local_draw_lan_failover VALUES (1, zeroblob(32), 'prepared', id(1), id(1), digest(1))" },
                        { "INSERT OR REPLACE INTO local_draw_lan_failover VALUES (1, zeroblob(32), 'promoted', id(1), id(1), digest(1))", "local draw LAN authority already exists" },
                        { "DELETE FROM local_draw_lan_failover", "local draw LAN authority cannot be removed" },
                        { "UPDATE local_draw_lan_failover SET mode = 'promoted'", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'paired', seed_digest = digest(2)", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'paired'" },
                        { "UPDATE local_draw_lan_failover SET mode = 'paired'", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'promoted', coordinator_id = id(2)", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'promoted'" },

                        { "INSERT INTO local_draw_lan_return VALUES (1, zeroblob(32), id(1), id(10), digest(1), 'released')" },
                        { "INSERT OR REPLACE INTO local_draw_lan_return VALUES (1, zeroblob(32), id(1), id(10), digest(1), 'received')", "invalid LAN return marker" },
                        { "INSERT INTO local_draw_lan_coordinator VALUES (1, zeroblob(32), id(1))", "LAN coordinator is fenced by return" },
                        { "UPDATE local_draw_lan_failover SET mode = 'prepared', reserve_id = id(2), seed_digest = digest(2)", invalid },
                        { "INSERT INTO local_draw_lan_rearm VALUES (1, zeroblob(32), id(2), id(2), id(10), digest(2))", "CHECK" },
                        { "INSERT INTO local_draw_lan_rearm VALUES (1, zeroblob(32), id(2), id(1), id(10), digest(2))" },
                        { "INSERT OR REPLACE INTO local_draw_lan_rearm VALUES (1, zeroblob(32), id(2), id(1), id(10), digest(3))", "LAN rearm already exists" },
                        { "UPDATE local_draw_lan_rearm SET seed_digest = digest(3)", "LAN rearm cannot be changed" },
                        { "DELETE FROM local_draw_lan_rearm", "LAN rearm cannot be removed" },
                        { "UPDATE local_draw_lan_failover SET mode = 'proxied', reserve_id = id(2), seed_digest = digest(2)", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'prepared', reserve_id = id(2), seed_digest = digest(3)", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'prepared', reserve_id = id(2), seed_digest = digest(2)" },
                        { "INSERT INTO local_draw_lan_coordinator VALUES (1, zeroblob(32), id(1))" },

                        { "UPDATE local_draw_lan_failover SET mode = 'paired'" },
                        { "UPDATE local_draw_lan_failover SET mode = 'promoted'" },
                        { "INSERT INTO local_draw_lan_return VALUES (1, zeroblob(32), id(2), id(11), digest(1), 'released')" },
                        { "UPDATE local_draw_lan_return SET phase = 'received', request_id = id(12) WHERE reserve_id = id(2)", "invalid LAN return transition" },
                        { "UPDATE local_draw_lan_return SET phase = 'received' WHERE reserve_id = id(2)" },
                        { "UPDATE local_draw_lan_return SET phase = 'released' WHERE reserve_id = id(2)", "invalid LAN return transition" },
                        { "DELETE FROM local_draw_lan_return", "LAN return marker cannot be removed" },
                        { "INSERT INTO local_draw_lan_rearm VALUES (1, zeroblob(32), id(3), id(2), id(11), digest(3))" },
                        { "UPDATE local_draw_lan_failover SET mode = 'prepared', reserve_id = id(3), seed_digest = digest(3)", invalid },
                        { "UPDATE local_draw_lan_failover SET mode = 'proxied', reserve_id = id(3), seed_digest = digest(3)" },
                        { "UPDATE local_draw_lan_failover SET mode = 'promoted'", invalid },
                        { "INSERT INTO local_draw_lan_return VALUES (1, zeroblob(32), id(3), id(12), digest(1), 'received')" },
                        { "UPDATE local_draw_lan_failover SET mode = 'promoted'" },

                        { "INSERT INTO local_draw_lan_return_request VALUES (1, zeroblob(32), id(3), id(12), digest(1))" },
                        { "INSERT OR REPLACE INTO local_draw_lan_return_request VALUES (1, zeroblob(32), id(3), id(13), digest(1))", "invalid LAN return request" },
                        { "UPDATE local_draw_lan_return_request SET request_id = id(13)", "LAN return request cannot be changed" },
                        { "DELETE FROM local_draw_lan_return_request", "LAN return request cannot be removed" },
                    });
}

// Version 9 knew one reserve only. What it stored of the return now belongs to that reserve.
TEST(Schema, GivesOldReturnsTheirReserve)
{
    // Each kind of record belongs to its own mode: a request is stored while 'proxied', a return
    // while 'promoted'. Hence two databases and not one with both.
    for (auto [mode, record] : {
             std::pair { "proxied", "local_draw_lan_return_request VALUES (1, zeroblob(32), id(5), digest(1))" },
             std::pair { "promoted", "local_draw_lan_return VALUES (1, zeroblob(32), id(5), digest(1), 'released')" },
         }) {
        auto connection = create_database(9);
        run(connection, roster);
        // The same insert is tried twice. It is refused while there is no failover row and
        // accepted after one exists. That row names the reserve id(7), a number used nowhere else,
        // so a migrated record can have it from there only.
        run(connection, {
                            { "INSERT INTO local_draw_lan_line VALUES (1, zeroblob(32), id(1))" },
                            { std::string("INSERT INTO ") + record, "invalid LAN return" },
                            { fmt::format("INSERT INTO local_draw_lan_failover VALUES (1, zeroblob(32), '{}', id(1), id(7), digest(1))", mode) },
                            { std::string("INSERT INTO ") + record },
                        });
        ASSERT_TRUE(run_workspace_migrations(connection, 9, workspace_schema_version));
        // Gives one flag for each row of both tables. UNION ALL keeps equal flags apart, so a
        // single true means that one record exists, with the right reserve and its old request. A
        // lost record would give an empty list, a doubled one two flags.
        auto reserve = query_all_rows(connection,
            "SELECT reserve_id = id(7) AND request_id = id(5) FROM local_draw_lan_return"
            " UNION ALL SELECT reserve_id = id(7) AND request_id = id(5) FROM local_draw_lan_return_request",
            {}, &Row::column_flag);
        EXPECT_EQ(reserve.value(), std::vector { true });
    }
}
