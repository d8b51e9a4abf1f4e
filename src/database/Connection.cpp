/*
 * Opens SQLite databases, copies them and brackets work on them in transactions that end with
 * their object. Each way of opening goes through one private function, which switches the engine's
 * file locks before the engine touches the file and then gives the handle to a Connection. The
 * objects for transactions and for faster commits only borrow that handle, so the Connection must
 * outlive them.
 */
#include "database/Connection.h"

#include <utility>

#include "database/FileLocks.h"
#include "database/Query.h"

DatabaseResult<Connection> Connection::open(std::string const& name, int flags)
{
    // c_str() would end at the zero byte, and "a\0b" would open the file "a".
    if (name.find('\0') != name.npos)
        return fail(DatabaseError::engine_failure(SQLITE_CANTOPEN, "the path holds a zero byte"));
    if (!lock_databases_by_open_file())
        return fail(DatabaseError::engine_failure(SQLITE_NOMEM, sqlite3_errstr(SQLITE_NOMEM)));
    sqlite3* handle = nullptr;
    auto code = sqlite3_open_v2(name.c_str(), &handle, flags | SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_EXRESCODE, nullptr);
    // A failed opening mostly yields a handle too. Owned before the check, it is closed on the way
    // out, after its message has been copied.
    Connection connection(handle);
    if (code != SQLITE_OK)
        return fail(DatabaseError::engine_failure(code, sqlite3_errmsg(handle)));
    return connection;
}

DatabaseResult<Connection> Connection::open(std::filesystem::path const& path)
{
    return open(path.native(), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
}

DatabaseResult<Connection> Connection::open_existing(std::filesystem::path const& path)
{
    return open(path.native(), SQLITE_OPEN_READWRITE);
}

DatabaseResult<Connection> Connection::open_in_memory()
{
    return open(":memory:", SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
}

std::filesystem::path Connection::file() const
{
    auto const* file = sqlite3_db_filename(handle(), "main");
    return file ? file : "";
}

void Connection::set_busy_timeout(int milliseconds)
{
    sqlite3_busy_timeout(handle(), milliseconds);
}

DatabaseResult<> copy_database(Connection& source, Connection& destination)
{
    auto* backup = sqlite3_backup_init(destination.handle(), "main", source.handle(), "main");
    // With -1 one step copies all pages, so SQLITE_DONE is the only success. A failed init leaves
    // its error with the destination, not the source.
    auto code = backup ? sqlite3_backup_step(backup, -1) : sqlite3_extended_errcode(destination.handle());
    if (backup)
        sqlite3_backup_finish(backup);
    if (code != SQLITE_DONE)
        return fail(DatabaseError::engine_failure(code, sqlite3_errstr(code)));
    return {};
}

DatabaseResult<Transaction> Transaction::begin(Connection& connection)
{
    TRY(execute_batch(connection, "BEGIN IMMEDIATE"));
    return Transaction(connection.handle());
}

DatabaseResult<Transaction> Transaction::begin_reading(Connection& connection)
{
    // Takes no lock yet: the first read, not this line, fixes the state that is seen.
    TRY(execute_batch(connection, "BEGIN DEFERRED"));
    return Transaction(connection.handle());
}

// The emptied source then rolls nothing back when it goes.
Transaction::Transaction(Transaction&& other) noexcept
    : m_handle(std::exchange(other.m_handle, nullptr))
{
}

Transaction::~Transaction()
{
    roll_back();
}

void Transaction::roll_back()
{
    // Some failures have ended the transaction already.
    if (m_handle && !sqlite3_get_autocommit(m_handle))
        sqlite3_exec(m_handle, "ROLLBACK", nullptr, nullptr, nullptr);
    m_handle = nullptr;
}

DatabaseResult<> Transaction::commit()
{
    auto code = sqlite3_exec(m_handle, "COMMIT", nullptr, nullptr, nullptr);
    // Copied before the rollback, which would replace the connection's message.
    std::string message = code == SQLITE_OK ? "" : sqlite3_errmsg(m_handle);
    // After a success this only clears the handle. After a failure such as SQLITE_BUSY the
    // transaction is still open and ends here.
    roll_back();
    if (code != SQLITE_OK)
        return fail(DatabaseError::engine_failure(code, std::move(message)));
    return {};
}

WithoutWaitingForTheDisk::WithoutWaitingForTheDisk(Connection& connection)
    : m_handle(connection.handle())
{
    sqlite3_exec(m_handle, "PRAGMA synchronous = NORMAL", nullptr, nullptr, nullptr);
}

WithoutWaitingForTheDisk::~WithoutWaitingForTheDisk()
{
    // Sets FULL whatever was in force before, so of two such objects on one connection the first
    // to go ends the effect for both.
    sqlite3_exec(m_handle, "PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
}
