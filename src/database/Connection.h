#pragma once

#include <sqlite3.h>

#include <filesystem>
#include <memory>

#include "database/DatabaseError.h"

// An open SQLite database. It belongs to the operation that opened it, is used by one thread at a time, and closes
// itself.
class Connection {
public:
    // Creates the file when it is missing.
    static DatabaseResult<Connection> open(std::filesystem::path const&);
    static DatabaseResult<Connection> open_existing(std::filesystem::path const&);
    static DatabaseResult<Connection> open_in_memory();

    // How long a statement waits for the lock of another connection.
    void set_busy_timeout(int milliseconds);

    // Empty for a database in memory.
    std::filesystem::path file() const;

    // For facilities of the engine that have no function of ours.
    sqlite3* handle() const { return m_handle.get(); }

private:
    struct Close {
        void operator()(sqlite3* handle) const { sqlite3_close_v2(handle); }
    };

    explicit Connection(sqlite3* handle)
        : m_handle(handle)
    {
    }

    static DatabaseResult<Connection> open(std::string const& name, int flags);

    std::unique_ptr<sqlite3, Close> m_handle;
};

// Makes the destination a copy of the source, all at once.
DatabaseResult<> copy_database(Connection& source, Connection& destination);

// A transaction that takes the database's write lock at its beginning, so that what it reads stays true until it ends.
// Unless it is committed, it is rolled back when this object goes.
class Transaction {
public:
    static DatabaseResult<Transaction> begin(Connection&);
    // Only reads, one state of the database throughout, and takes no write lock.
    static DatabaseResult<Transaction> begin_reading(Connection&);
    Transaction(Transaction&&) noexcept;
    Transaction& operator=(Transaction&&) = delete;
    ~Transaction();

    // A commit that fails leaves nothing of the transaction behind.
    DatabaseResult<> commit();

private:
    explicit Transaction(sqlite3* handle)
        : m_handle(handle)
    {
    }

    void roll_back();

    sqlite3* m_handle;
};

// For transactions that nobody misses after a failure of power: while this object lives, a commit does not wait for the
// disk. It must not begin or end within a transaction.
class WithoutWaitingForTheDisk {
public:
    explicit WithoutWaitingForTheDisk(Connection&);
    WithoutWaitingForTheDisk(WithoutWaitingForTheDisk const&) = delete;
    ~WithoutWaitingForTheDisk();

private:
    sqlite3* m_handle;
};
