#include "database/WorkspaceDatabase.h"

#include <chrono>
#include <map>
#include <mutex>
#include <thread>

#include "database/FileLocks.h"
#include "database/WorkspaceTables.h"

using Clock = std::chrono::steady_clock;

static constexpr int busy_timeout = 5000; // in milliseconds

static DatabaseError refusal(char const* why, int code = SQLITE_MISUSE)
{
    return DatabaseError::engine_failure(code, why);
}

// Closing its last connection would write the journal that a killed program left behind into the database.
static void leave_journal_as_it_is(Connection& connection, std::filesystem::path const& path)
{
    std::error_code error;
    if (std::filesystem::file_size(journal_of(path), error) > 0 && !error)
        sqlite3_db_config(connection.handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
}

// Whoever has a database open also uses its journal and the index of that. Where this does not hold, one of the three was
// removed or replaced under a running program. That program notices within a second and closes them; to open them now would
// mix two databases.
static DatabaseResult<> wait_for_matching_files(std::filesystem::path const& path)
{
    auto const patience = Clock::now() + std::chrono::milliseconds(busy_timeout);
    std::error_code error;
    while (is_database_file_in_use(path) != (is_database_file_in_use(journal_index_of(path)) && exists(journal_of(path), error))) {
        if (Clock::now() > patience)
            return fail(refusal("another program uses files that are no longer there"));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return {};
}

// A database that another program is reading or making at this moment cannot change to the log, and here the engine does not
// wait by itself.
static DatabaseResult<> use_write_ahead_log(Connection& connection)
{
    auto const patience = Clock::now() + std::chrono::milliseconds(busy_timeout);
    while (true) {
        auto mode = update_pragma_and_read(connection, "journal_mode", "WAL", &Row::column_text);
        if (mode == "wal")
            return {};
        if (mode)
            return fail(refusal("the file system does not allow a write-ahead log"));
        if ((mode.error().value & 0xff) != SQLITE_BUSY || Clock::now() > patience)
            return fail(mode.error());
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

namespace {

struct SchemaRow {
    std::string type;
    std::string name;
    std::string table;
    std::optional<std::string> sql;

    bool operator==(SchemaRow const&) const = default;
};

DatabaseResult<std::vector<SchemaRow>> read_schema_rows(Connection& connection)
{
    // The pages of a hostile file may refer to each other so that its schema never ends. Ours takes some thousand steps.
    sqlite3_progress_handler(
        connection.handle(), 1'000'000, [](void*) { return 1; }, nullptr);
    // A program that was built with other line ends has written them into its databases.
    auto rows = query_all_rows(connection,
        "SELECT type, name, tbl_name, replace(sql, char(13, 10), char(10)) FROM main.sqlite_schema ORDER BY type, name", {},
        [](Row const& row) { return SchemaRow { row.column_text(0), row.column_text(1), row.column_text(2), row.column_optional_text(3) }; });
    sqlite3_progress_handler(connection.handle(), 0, nullptr, nullptr);
    return rows;
}

DatabaseResult<std::vector<SchemaRow>> make_schema_rows(std::uint32_t version)
{
    auto model = TRY(Connection::open_in_memory());
    TRY(run_workspace_migrations(model, 0, version));
    return read_schema_rows(model);
}

// To make them takes longer than to open a database.
DatabaseResult<bool> is_schema_of_version(std::vector<SchemaRow> const& rows, std::uint32_t version)
{
    static std::mutex mutex;
    static std::map<std::uint32_t, std::vector<SchemaRow>> schemas;
    std::lock_guard lock(mutex);
    if (!schemas.contains(version))
        schemas.emplace(version, TRY(make_schema_rows(version)));
    return schemas.at(version) == rows;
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

std::filesystem::path journal_of(std::filesystem::path database)
{
    return database += "-wal";
}

std::filesystem::path journal_index_of(std::filesystem::path database)
{
    return database += "-shm";
}

DatabaseResult<Connection> open_workspace_database(std::filesystem::path const& path)
{
    static std::mutex opening; // one at a time: what is half open looks as if its files had been replaced
    std::lock_guard const lock(opening);

    TRY(wait_for_matching_files(path));
    auto connection = TRY(Connection::open(path));
    connection.set_busy_timeout(busy_timeout);
    auto version = check_workspace_schema(connection);
    if (!version) {
        leave_journal_as_it_is(connection, path);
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
    TRY(wait_for_matching_files(path));
    auto const is_left_behind = !is_database_file_in_use(path);
    auto connection = TRY(Connection::open_existing(path));
    connection.set_busy_timeout(busy_timeout);
    auto version = check_workspace_schema(connection);
    if (!version || is_left_behind)
        leave_journal_as_it_is(connection, path);
    TRY(std::move(version));
    return connection;
}

bool can_write(Connection& connection)
{
    if (sqlite3_db_readonly(connection.handle(), "main") != 0)
        return false;
    connection.set_busy_timeout(0); // whoever else is writing changes nothing in the answer
    auto const transaction = Transaction::begin(connection);
    connection.set_busy_timeout(busy_timeout);
    return transaction || (transaction.error().value & 0xff) != SQLITE_READONLY;
}

DatabaseResult<std::uint32_t> read_workspace_schema_version(Connection& connection)
{
    auto version = TRY(read_pragma_value(connection, "user_version", &Row::column_u32));
    if (version > workspace_schema_version)
        return fail(refusal("the database belongs to a newer program", SQLITE_NOTADB));
    return version;
}

DatabaseResult<std::uint32_t> check_workspace_schema(Connection& connection)
{
    auto reading = TRY(Transaction::begin_reading(connection));
    auto version = TRY(read_workspace_schema_version(connection));
    if (!TRY(is_schema_of_version(TRY(read_schema_rows(connection)), version)))
        return fail(refusal("the schema is not the program's own", SQLITE_SCHEMA));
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
    return has_rows_with(connection, WorkspaceTable::Fills);
}

Result<> without_trigger(Connection& connection, std::string const& trigger, std::function<Result<>()> const& step)
{
    auto sql = TRY(query_one_row(connection, "SELECT sql FROM main.sqlite_schema WHERE type = 'trigger' AND name = ?1", { trigger }, &Row::column_text));
    TRY(execute_batch(connection, "DROP TRIGGER main." + trigger));
    TRY(step());
    TRY(execute_batch(connection, sql));
    return {};
}
