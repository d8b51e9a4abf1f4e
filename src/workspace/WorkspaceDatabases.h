#pragma once

#include <sys/types.h>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <thread>

#include "database/WorkspaceDatabase.h"

class BorrowedDatabase;

// The owner of all connections of this program to the databases of its workspaces. Any thread borrows one, for a command or
// for one step of what runs beside the commands, and gives it back at the end of the scope.
//
// To open a database and to close it takes longer than to save something in it, so a connection waits for its next borrower,
// but for half a second at most. Closing writes the journal into the database: between two commands a workspace is one whole
// file, which its user may copy or put back. A database, or a part of its journal, that was removed or replaced meanwhile is
// noticed whenever a connection is borrowed or given back.
class WorkspaceDatabases {
public:
    WorkspaceDatabases();

    // Where no connection waits, one is opened as by open_workspace_database.
    Result<BorrowedDatabase> borrow(std::filesystem::path const&);

    // For whoever is about to move or replace the files of a database. Nobody may have it borrowed.
    void close(std::filesystem::path const&);

    // Those that wait for a borrower, whichever they are: a workspace that nobody uses any more is one whole file then.
    void close_idle();

    // Held while a dialogue lists files, which its user may also copy, rename or remove: meanwhile no connection waits.
    class FileListing {
    public:
        explicit FileListing(WorkspaceDatabases&);
        FileListing(FileListing const&) = delete;
        ~FileListing();

    private:
        WorkspaceDatabases& m_databases;
    };

private:
    friend BorrowedDatabase;

    // The files that a connection has open, by their numbers in the file system; 0 where there is none.
    struct Files {
        ino_t database;
        ino_t journal;
        ino_t index;

        bool operator==(Files const&) const = default;
    };

    // Closes itself without a loss, whatever has become of the files and also when there is no memory left.
    class OpenDatabase : public Connection {
    public:
        OpenDatabase(Connection, std::filesystem::path);
        OpenDatabase(OpenDatabase&&) = default;
        ~OpenDatabase();

        std::filesystem::path const& path() const { return m_path; }

        // Whether the next borrower can work with it as with one that was just opened.
        bool is_of_use();

    private:
        Files find_files() const;

        std::filesystem::path m_path;
        std::filesystem::path m_journal_path;
        std::filesystem::path m_index_path;
        Files m_files;
    };

    struct IdleDatabase {
        OpenDatabase database;
        std::chrono::steady_clock::time_point since;
    };

    std::optional<OpenDatabase> take_idle_database(std::filesystem::path const&);
    void take_back(OpenDatabase);
    void close_idle_databases(std::function<bool(IdleDatabase const&)> const& which);
    void close_forgotten_databases(std::stop_token const&);

    std::mutex m_closing_mutex; // held while idle databases close, so that others wait for that too
    std::mutex m_mutex; // guards all below but the thread
    std::condition_variable_any m_became_idle;
    std::list<IdleDatabase> m_idle_databases; // the one that waits longest first
    int m_file_listings { 0 };
    std::jthread m_closing;
};

// A connection that goes back to its owner with this object.
class BorrowedDatabase : public WorkspaceDatabases::OpenDatabase {
public:
    BorrowedDatabase(BorrowedDatabase&&) = default;
    ~BorrowedDatabase();

private:
    friend WorkspaceDatabases;

    BorrowedDatabase(OpenDatabase database, WorkspaceDatabases& owner)
        : OpenDatabase(std::move(database))
        , m_owner(&owner)
    {
    }

    WorkspaceDatabases* m_owner;
};
