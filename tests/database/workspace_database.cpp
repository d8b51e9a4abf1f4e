/*
 * Opens workspace databases on files and checks that they are migrated, refused or recovered as a
 * whole. The fixture keeps one model file for each version and copies it into place, so that
 * hundreds of runs need not migrate from nothing. Child processes stand in for programs that are
 * killed, race to create a file or run out of disk, and report through exit codes and pipes. The
 * mishaps come from replaced system calls inside the engine, which are set in the child only.
 */
#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "../support/TemporaryFolder.h"
#include "database/WorkspaceDatabase.h"
#include "platform/Files.h"

namespace fs = std::filesystem;

namespace {

std::vector<std::string> read_schema(Connection& connection)
{
    return query_all_rows(connection, "SELECT name || coalesce(sql, '') FROM sqlite_schema ORDER BY type, name", {}, &Row::column_text).value();
}

class WorkspaceDatabase : public testing::Test {
protected:
    // Puts a database of the given version at path. The model is made at the first call for a
    // version, and its connection closes at the end of the block, before the file is copied.
    void create_at_version(std::uint32_t version)
    {
        auto model = folder / (std::to_string(version) + ".sqlite3");
        if (!fs::exists(model)) {
            auto connection = Connection::open(model).value();
            auto transaction = Transaction::begin(connection).value();
            ASSERT_TRUE(run_workspace_migrations(connection, 0, version));
            // Version 0 has no tables yet, so there is nothing to insert into.
            if (version > 0) {
                ASSERT_TRUE(execute_batch(connection, "INSERT INTO local_workspace VALUES (1, 'Кубок')"));
            }
            ASSERT_TRUE(transaction.commit());
        }
        // A journal left by the previous database would be taken for that of the copy and could be
        // played into it, so these files go first.
        for (auto const* companion : { "-wal", "-shm", "-journal" })
            fs::remove(path.native() + companion);
        fs::copy_file(model, path, fs::copy_options::overwrite_existing);
    }

    // In memory, where flushing costs nothing. A killed process loses no more there than on a disk.
    TemporaryFolder const memory { "/dev/shm" };
    // Members are made in the order of their declaration, so the folder exists before the paths
    // that are built from it.
    fs::path const& folder = memory.path;
    fs::path const path = folder / "workspace.sqlite3";
};

}

TEST_F(WorkspaceDatabase, IsMigratedFromEveryOlderVersion)
{
    auto current = open_workspace_database(folder / "new.sqlite3").value();
    auto schema = read_schema(current);
    EXPECT_EQ(workspace_holds_rows(current), false);
    for (std::uint32_t version = 0; version <= workspace_schema_version; ++version) {
        create_at_version(version);
        auto connection = open_workspace_database(path).value();
        EXPECT_EQ(read_pragma_value(connection, "user_version", &Row::column_u32), workspace_schema_version);
        EXPECT_EQ(read_schema(connection), schema) << version;
        EXPECT_EQ(workspace_holds_rows(connection), version > 0);
        // The value 2 is FULL: the engine flushes at every commit.
        EXPECT_EQ(read_pragma_value(connection, "synchronous", &Row::column_u32), 2u);
        EXPECT_EQ(read_pragma_value(connection, "foreign_keys", &Row::column_flag), true);
    }
}

TEST_F(WorkspaceDatabase, OfANewerProgramStaysAsItIs)
{
    open_workspace_database(path).value();
    // The newer program was killed, so that part of the database is still in its journal.
    if (fork() == 0) {
        auto connection = open_workspace_database(path).value();
        // _exit runs no destructors, so the connection is never closed and its journal is not
        // written back.
        _exit(execute_batch(connection, "PRAGMA user_version = " + std::to_string(workspace_schema_version + 1)) ? 0 : 1);
    }
    wait(nullptr);
    auto journal = path.native() + "-wal";
    auto before = std::pair(read_file(path, 1 << 24).value(), read_file(journal, 1 << 24).value());
    // With an empty journal the comparison below would prove nothing about leaving it alone.
    ASSERT_FALSE(before.second.empty());
    EXPECT_FALSE(open_workspace_database(path));
    EXPECT_TRUE(std::pair(read_file(path, 1 << 24).value(), read_file(journal, 1 << 24).value()) == before);

    // Here the journal has been written back.
    ASSERT_TRUE(read_pragma_value(*std::make_unique<Connection>(Connection::open(path).value()), "user_version", &Row::column_u32));
    // The connection above lives only to the end of its statement. As the last one to close, it
    // wrote the journal back and removed it.
    ASSERT_FALSE(fs::exists(journal));
    before.first = read_file(path, 1 << 24).value();
    EXPECT_FALSE(open_workspace_database(path));
    EXPECT_TRUE(read_file(path, 1 << 24).value() == before.first);
}

TEST_F(WorkspaceDatabase, IsRefusedWithAForeignSchema)
{
    for (std::uint32_t version : { 0u, 7u, workspace_schema_version }) {
        // One extra table, one trigger that would silently drop inserts, and one view whose query
        // never ends. The view must be refused without being read, or the test would hang.
        for (auto const* change : {
                 "CREATE TABLE local_score_replica_2 (value)",
                 "CREATE TABLE mine (value); CREATE TRIGGER silence BEFORE INSERT ON mine BEGIN SELECT RAISE(IGNORE); END",
                 "CREATE VIEW endless AS WITH RECURSIVE number(value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM number) SELECT max(value) FROM number",
             }) {
            create_at_version(version);
            {
                // The inner block closes the connection, so that the file holds the whole change
                // before its bytes are taken.
                auto connection = Connection::open(path).value();
                ASSERT_TRUE(execute_batch(connection, change));
            }
            auto const before = read_file(path, 1 << 24).value();
            EXPECT_FALSE(open_workspace_database(path));
            EXPECT_FALSE(open_workspace_database_read_only(path));
            EXPECT_TRUE(read_file(path, 1 << 24).value() == before);
        }
    }
}

TEST_F(WorkspaceDatabase, IsNotMadeWhereThereIsNoPlace)
{
    auto connection = Connection::open_in_memory().value();
    EXPECT_FALSE(run_workspace_migrations(connection, 7, 6));
    EXPECT_FALSE(run_workspace_migrations(connection, 7, workspace_schema_version + 1));
    EXPECT_FALSE(open_workspace_database(folder / "missing" / "workspace.sqlite3"));
    // The length is given because the text begins with a zero byte. Cut at that byte, the name
    // would be the plain path, and another file would be opened than the one asked for.
    EXPECT_FALSE(open_workspace_database(path.native() + std::string("\0.sqlite3", 9)));
}

TEST_F(WorkspaceDatabase, IsCreatedOnceByManyThreadsAndProcesses)
{
    for (int round = 0; round < 10; ++round) {
        // All begin when the gate is closed.
        int gate[2];
        ASSERT_EQ(pipe(gate), 0);
        std::vector<pid_t> processes;
        for (int i = 0; i < 4; ++i) {
            processes.push_back(fork());
            if (processes.back() == 0) {
                // Reading ends only when every copy of the writing end is closed. A child that
                // kept its own would wait for itself forever.
                close(gate[1]);
                char byte;
                // Waits for the gate: 0 means that it was closed. Anything else counts as a
                // failure, and the database is not opened.
                auto failed = read(gate[0], &byte, 1) != 0 || !open_workspace_database(folder / std::to_string(round));
                _exit(failed);
            }
        }
        close(gate[0]);
        close(gate[1]);
        for (auto process : processes) {
            int status;
            waitpid(process, &status, 0);
            EXPECT_EQ(status, 0);
        }
    }
    // The threads join when the vector is destroyed at the end of the test, while the folder still
    // exists.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] { EXPECT_TRUE(open_workspace_database(folder / "threads.sqlite3")); });
}

namespace {

enum class Mishap {
    Death,
    FullDisk,
};

// How often the engine may still change a file of this process. The next change meets with the mishap half-way.
int changes_left = 0;
Mishap mishap;

// Lets the given number of writes through, then writes half of the next one. With 2 left, the
// third is torn. The counter stays at 0 on a full disk, so later writes fail as well.
ssize_t write_with_mishap(int file, void const* data, std::size_t size, off_t offset)
{
    if (changes_left > 0) {
        --changes_left;
        return pwrite(file, data, size, offset);
    }
    (void)!pwrite(file, data, size / 2, offset);
    if (mishap == Mishap::Death)
        raise(SIGKILL);
    errno = ENOSPC;
    return -1;
}

int remove_with_mishap(char const* path)
{
    // Removing a file counts as a change only where the process is to die, since a full disk does
    // not hinder it.
    if (mishap == Mishap::Death && changes_left-- == 0)
        raise(SIGKILL);
    return unlink(path);
}

void prepare_mishap(Mishap what, int changes_before)
{
    // The replaced calls hold for the whole process, so this must run after the fork, in the
    // child.
    mishap = what;
    changes_left = changes_before;
    auto* files = sqlite3_vfs_find(nullptr);
    auto replace = [&](char const* call, auto* replacement) { files->xSetSystemCall(files, call, reinterpret_cast<sqlite3_syscall_ptr>(replacement)); };
    replace("pwrite", write_with_mishap); // the engine uses one of these two
    replace("pwrite64", write_with_mishap);
    replace("unlink", remove_with_mishap);
}

// Opens the database and appends two pairs of rows. Every committed pair is a byte in the channel.
DatabaseResult<> append_pairs(fs::path const& path, int channel)
{
    auto connection = TRY(open_workspace_database(path));
    // Models above version 0 already have this row.
    TRY(execute_batch(connection, "INSERT INTO local_workspace VALUES (1, 'Кубок') ON CONFLICT DO NOTHING"));
    for (int pair = 0; pair < 2; ++pair) {
        auto transaction = TRY(Transaction::begin(connection));
        for (int i = 0; i < 2; ++i)
            TRY(execute_batch(connection, "INSERT INTO local_operation (workspace_id, kind) VALUES (1, 'workspace_created')"));
        // The byte is sent after the commit, so the channel never claims a pair that was not
        // saved.
        TRY(transaction.commit());
        (void)!write(channel, "", 1);
    }
    return {};
}

}

TEST_F(WorkspaceDatabase, IsWholeWhereverAProcessDiesOrTheDiskIsFull)
{
    auto current = open_workspace_database(folder / "new.sqlite3").value();
    auto schema = read_schema(current);
    int mishaps = 0;
    // Runs one child with one mishap, examines what it left, and returns whether the child failed.
    // False means that it finished before its changes ran out.
    auto has_mishap = [&](Mishap what, std::uint32_t version, int changes_before) {
        create_at_version(version);
        int channel[2];
        EXPECT_EQ(pipe(channel), 0);
        auto process = fork();
        if (process == 0) {
            prepare_mishap(what, changes_before);
            _exit(append_pairs(path, channel[1]) ? 0 : 1);
        }
        // The loop below ends when no writer is left, so the parent has to give up its own end
        // first.
        close(channel[1]);
        int status;
        waitpid(process, &status, 0);
        int pairs = 0;
        for (char byte; read(channel[0], &byte, 1) == 1;)
            ++pairs;
        close(channel[0]);

        // Opened without migrating, to see the version that the mishap left. It must be the old or
        // the current one: the migrations are committed together, never in part.
        auto connection = Connection::open(path).value();
        auto found = read_pragma_value(connection, "user_version", &Row::column_u32).value();
        EXPECT_TRUE(found == version || found == workspace_schema_version) << version << " became " << found;
        connection = open_workspace_database(path).value();
        EXPECT_EQ(read_schema(connection), schema);
        EXPECT_EQ(read_pragma_value(connection, "integrity_check", &Row::column_text), "ok");
        // A process may die between saving and saying so.
        auto rows = query_one_row(connection, "SELECT COUNT(*) FROM local_operation", {}, &Row::column_i64).value();
        // With 1 byte received there are 2 rows, or 4 if the process died after the second commit
        // and before its byte. An odd count would be half a pair.
        EXPECT_TRUE(rows == 2 * pairs || (rows == 2 * pairs + 2 && what == Mishap::Death)) << rows;
        mishaps += status != 0;
        return status != 0;
    };
    // There are more than a thousand places. Each version tries others.
    for (auto what : { Mishap::Death, Mishap::FullDisk }) {
        for (std::uint32_t version = 0; version <= workspace_schema_version; ++version) {
            // Version 4 tries 4, 41, 78 changes and so on, until the child gets through without a
            // mishap.
            for (auto changes = static_cast<int>(version); has_mishap(what, version, changes);)
                changes += 37;
        }
    }
    // Fails if the replaced calls were hardly ever reached, in which case the checks above would
    // have tested little.
    EXPECT_GT(mishaps, 50);
}
