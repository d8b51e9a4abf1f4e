#include "database/WorkspaceDatabase.h"

#include <chrono>
#include <thread>

#include "base/BreakableMutex.h"

static constexpr int busy_timeout = 5000; // in milliseconds

static DatabaseError refusal(char const* why)
{
    return DatabaseError::engine_failure(SQLITE_MISUSE, why);
}

// Closing its last connection would write the journal that a killed program left behind into the database.
static void keep_journal_of_newer_program(Connection& connection, std::filesystem::path journal)
{
    journal += "-wal";
    std::error_code error;
    if (std::filesystem::file_size(journal, error) > 0 && !error)
        sqlite3_db_config(connection.handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
}

// A database that another program is reading or making at this moment cannot change to the log, and here the engine does not
// wait by itself.
static DatabaseResult<> use_write_ahead_log(Connection& connection)
{
    auto const patience = std::chrono::steady_clock::now() + std::chrono::milliseconds(busy_timeout);
    while (true) {
        auto mode = update_pragma_and_read(connection, "journal_mode", "WAL", &Row::column_text);
        if (mode == "wal")
            return {};
        if (mode)
            return fail(refusal("the file system does not allow a write-ahead log"));
        if ((mode.error().value & 0xff) != SQLITE_BUSY || std::chrono::steady_clock::now() > patience)
            return fail(mode.error());
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

static DatabaseResult<> migrate_to_current_version(Connection& connection)
{
    auto transaction = TRY(Transaction::begin(connection));
    // Another process may have been faster.
    auto version = TRY(read_workspace_schema_version(connection));
    TRY(run_workspace_migrations(connection, version, workspace_schema_version));
    return transaction.commit();
}

std::filesystem::path workspace_database_in(std::filesystem::path const& folder)
{
    return folder / "workspace.sqlite3";
}

DatabaseResult<Connection> open_workspace_database(std::filesystem::path const& path)
{
    static BreakableMutex opening;
    auto lock = TRY_OR(opening.lock(), refusal("opening a workspace database has failed half-way"));

    auto connection = TRY(Connection::open(path));
    connection.set_busy_timeout(busy_timeout);
    auto version = read_workspace_schema_version(connection);
    if (!version) {
        keep_journal_of_newer_program(connection, path);
        return fail(version.error());
    }
    TRY(use_write_ahead_log(connection));
    // Every save reads a journal of many megabytes, and a restored backup has up to 64: pages that do not stay in memory would
    // be read again each time.
    TRY(execute_batch(connection, "PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON; PRAGMA cache_size = -65536"));
    if (*version < workspace_schema_version)
        TRY(migrate_to_current_version(connection));
    return connection;
}

DatabaseResult<Connection> open_workspace_database_read_only(std::filesystem::path const& path)
{
    auto connection = TRY(Connection::open_read_only(path));
    connection.set_busy_timeout(busy_timeout);
    return connection;
}

DatabaseResult<std::uint32_t> read_workspace_schema_version(Connection& connection)
{
    auto version = TRY(read_pragma_value(connection, "user_version", &Row::column_u32));
    if (version > workspace_schema_version)
        return fail(refusal("the database belongs to a newer program"));
    return version;
}

DatabaseResult<> run_workspace_migrations(Connection& connection, std::uint32_t from, std::uint32_t to)
{
    if (from > to || to > workspace_schema_version)
        return fail(refusal("there is no such migration"));
    for (auto version = from; version < to; ++version)
        TRY(execute_batch(connection, workspace_migrations[version]));
    return execute_batch(connection, "PRAGMA user_version = " + std::to_string(to));
}

DatabaseResult<bool> workspace_holds_rows(Connection& connection)
{
    return query_one_row(connection,
        "SELECT EXISTS(SELECT 1 FROM local_workspace)"
        " OR EXISTS(SELECT 1 FROM local_operation)"
        " OR EXISTS(SELECT 1 FROM local_roster_import)"
        " OR EXISTS(SELECT 1 FROM local_draw_revision)"
        " OR EXISTS(SELECT 1 FROM local_draw_lan_confirmed)"
        " OR EXISTS(SELECT 1 FROM local_draw_lan_failover)"
        " OR EXISTS(SELECT 1 FROM local_draw_lan_return)"
        " OR EXISTS(SELECT 1 FROM local_draw_lan_rearm)"
        " OR EXISTS(SELECT 1 FROM local_result_setup)"
        " OR EXISTS(SELECT 1 FROM local_result_revision)"
        " OR EXISTS(SELECT 1 FROM local_score_operation)"
        " OR EXISTS(SELECT 1 FROM local_jumping_operation)"
        " OR EXISTS(SELECT 1 FROM local_jumping_review)",
        {}, &Row::column_flag);
}

Result<> without_trigger(Connection& connection, std::string const& trigger, std::function<Result<>()> const& step)
{
    auto sql = TRY(query_one_row(connection, "SELECT sql FROM main.sqlite_schema WHERE type = 'trigger' AND name = ?1", { trigger }, &Row::column_text));
    TRY(execute_batch(connection, "DROP TRIGGER main." + trigger));
    TRY(step());
    TRY(execute_batch(connection, sql));
    return {};
}

DatabaseResult<> clear_draw_lan_coordinators(Connection& connection)
{
    return execute_batch(connection, "DELETE FROM local_draw_lan_coordinator");
}
