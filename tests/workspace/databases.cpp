/*
 * Tests that WorkspaceDatabases loses no save while programs are killed, files are removed, copied
 * or put back, and opening fails. Forked programs save rows marked with a letter and answer each
 * one through a pipe; the test counts the answers and compares them with the rows in the file.
 * Other tests work in one process and watch when the database is open, by its journal or by what a
 * second connection can do. A database is borrowed for one command at a time, so it can be closed
 * or opened anew between two of them.
 */
#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <map>

#include "../support/TemporaryFolder.h"
#include "workspace/WorkspaceDatabases.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

// The borrowed database is given back on return, which lets its owner close or replace it before
// the next command. False means that either the borrowing or the statement failed.
bool run(WorkspaceDatabases& databases, fs::path const& path, std::string const& sql)
{
    auto database = databases.borrow(path);
    return database && execute_batch(*database, sql);
}

// The letter is stored as the time of the row, so 'A' becomes 65, and count_saves turns it back.
// The row belongs to workspace 1, which the fixture creates.
bool save(WorkspaceDatabases& databases, fs::path const& path, char who)
{
    return run(databases, path, "INSERT INTO local_operation (workspace_id, kind, recorded_at) VALUES (1, 'workspace_created', " + std::to_string(who) + ")");
}

std::map<char, int> count_saves(Connection& connection)
{
    return query_all_rows<std::map<char, int>>(connection, "SELECT recorded_at, count(*) FROM local_operation GROUP BY 1", {},
        [](Row const& row) { return std::pair(char(row.column_i64(0)), int(row.column_i64(1))); })
        .value();
}

// A competition in which several programs save until they are killed.
class WorkspaceFiles : public testing::Test {
protected:
    WorkspaceFiles()
    {
        auto connection = open_workspace_database(path).value();
        EXPECT_TRUE(execute_batch(connection, "INSERT INTO local_workspace VALUES (1, 'Кубок')"));
        // Made before any fork, so that the programs inherit it. The connection above is gone when
        // the constructor ends, as SQLite does not allow one to be carried across a fork.
        EXPECT_EQ(pipe(answers), 0);
    }
    ~WorkspaceFiles()
    {
        close(answers[0]);
        close(answers[1]);
    }

    // The work must not return, or the child would go on with the test as a second copy of it.
    // Here it loops or pauses until the child is killed, so no destructor of the child closes the
    // database.
    template<typename Work>
    pid_t start_program(Work const& work)
    {
        auto const program = fork();
        if (program == 0)
            work();
        return program;
    }

    // Answers only after the save has succeeded. A program killed between the two leaves a row
    // without an answer, but no answer without a row. A failed save is not reported; the loops
    // just try again.
    void save_and_answer(WorkspaceDatabases& databases, char who)
    {
        if (save(databases, path, who))
            (void)!write(answers[1], &who, 1);
    }

    // Reads the answers of whichever program comes next and counts them all, but only those of the
    // wanted one shorten the wait. Waiting for two of 'A' while B, A, B, A arrive leaves two
    // counted for each. The test holds the writing end itself, so this blocks for good if the
    // wanted program never saves.
    void wait_for_saves(char who, int count)
    {
        for (char other; count > 0 && read(answers[0], &other, 1) == 1; count -= who == other)
            ++answered[other];
    }

    // Every save that was answered is there.
    void check_saves()
    {
        (void)!write(answers[1], "", 1);
        // The zero byte just written stands behind the answers still in the pipe, so waiting for
        // it counts those too. The programs have to be dead by now, or more would follow.
        wait_for_saves(0, 1);
        answered.erase(0);
        auto connection = open_workspace_database(path).value();
        auto const saved = count_saves(connection);
        for (auto [who, count] : answered) {
            ASSERT_TRUE(saved.contains(who)) << who;
            // More rows than answers are fine, as the last save of a killed program may not have
            // been answered.
            EXPECT_GE(saved.at(who), count) << who;
        }
        EXPECT_EQ(read_pragma_value(connection, "integrity_check", &Row::column_text), "ok");
    }

    TemporaryFolder const folder { "/dev/shm" }; // where flushing costs nothing
    fs::path const path = folder.path / "workspace.sqlite3";
    int answers[2];
    std::map<char, int> answered;
};

// SIGKILL cannot be caught, so nothing is closed in order. Waiting makes sure that the process and
// its locks are gone before the test goes on.
void kill_and_wait(pid_t program)
{
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
}

}

// A file dialogue opens and closes what it lists, and a process loses its usual locks on a file when it closes it anywhere.
TEST_F(WorkspaceFiles, LoseNothingWhileADialogueLooksIntoThem)
{
    for (int round = 0; round < 6; ++round) {
        auto const office = start_program([&] {
            WorkspaceDatabases databases;
            std::jthread const dialogue([&] {
                while (true) {
                    for (auto const* suffix : { "", "-wal", "-shm" })
                        ::close(::open((path.native() + suffix).c_str(), O_RDONLY));
                }
            });
            std::jthread const job([&] {
                while (true)
                    save_and_answer(databases, 'J');
            });
            while (true)
                save_and_answer(databases, 'A');
        });
        auto const other_program = start_program([&] {
            while (true) {
                // Opens and closes the database around each save, so that this meets the office at
                // any point of its work.
                WorkspaceDatabases databases;
                save_and_answer(databases, 'B');
            }
        });
        for (char who : { 'A', 'B', 'J' })
            wait_for_saves(who, 5);
        // Even rounds kill the office first and odd ones the other program. The survivor has to go
        // on saving before it is killed too.
        kill_and_wait(round % 2 == 0 ? office : other_program);
        wait_for_saves(round % 2 == 0 ? 'B' : 'A', 5);
        kill_and_wait(round % 2 == 0 ? other_program : office);
    }
    check_saves();
}

// A cleaning or sync tool, while two programs have the workspace open.
TEST_F(WorkspaceFiles, LoseNothingWhenTheJournalIsRemoved)
{
    using Suffixes = std::vector<char const*>;
    for (auto const& removed : { Suffixes { "-wal" }, Suffixes { "-shm" }, Suffixes { "-wal", "-shm" } }) {
        std::vector<pid_t> programs;
        for (char who : { 'A', 'B' }) {
            // The letter is captured by reference, which is fine here: the child has its own copy
            // of the memory from the moment of the fork.
            programs.push_back(start_program([&] {
                WorkspaceDatabases databases;
                while (true) {
                    save_and_answer(databases, who);
                    std::this_thread::sleep_for(5ms);
                }
            }));
        }
        for (int removal = 0; removal < 3; ++removal) {
            for (char who : { 'A', 'B' })
                wait_for_saves(who, 5);
            for (auto const* suffix : removed)
                fs::remove(path.native() + suffix);
        }
        for (char who : { 'A', 'B' })
            wait_for_saves(who, 1);
        for (auto program : programs)
            kill_and_wait(program);
        check_saves();
    }
}

// What its user may do between two commands, with the program open.
TEST_F(WorkspaceFiles, MayBeCopiedAndPutBack)
{
    auto const copy = folder.path / "copy.sqlite3";
    WorkspaceDatabases databases;
    // Reading the copy opens it as well, so it has to be closed below before it is renamed.
    auto count = [&](fs::path const& file) {
        auto database = databases.borrow(file).value();
        EXPECT_EQ(read_pragma_value(database, "integrity_check", &Row::column_text), "ok");
        return count_saves(database)['A'];
    };
    int saves = 0;
    // The engine writes its journal into the database by itself whenever it has grown by 4 MB.
    for (int package_size : { 1, 5'000'000 }) {
        EXPECT_TRUE(run(databases, path, "REPLACE INTO local_roster_import VALUES (1, hex(zeroblob(18)), zeroblob(" + std::to_string(package_size) + "), zeroblob(32))"));
        for (bool at_once : { false, true }) {
            EXPECT_TRUE(save(databases, path, 'A'));
            ++saves;
            // Only the main file is copied, without its journal. The save therefore has to have
            // reached it within this second of rest.
            std::this_thread::sleep_for(1s);
            fs::copy_file(path, copy);
            EXPECT_EQ(count(copy), saves);

            EXPECT_TRUE(save(databases, path, 'A'));
            EXPECT_EQ(count(path), saves + 1);
            EXPECT_EQ(count(copy), saves);
            databases.close(copy);
            if (!at_once)
                std::this_thread::sleep_for(1s);
            fs::rename(copy, path);
            // The file put back wins over the later save: in the first pass the count goes from 1
            // to 2 and back to 1. A journal left from the replaced file must not be applied to
            // this one.
            EXPECT_EQ(count(path), saves);
        }
    }
}

TEST_F(WorkspaceFiles, AreNotOpenBetweenCommandsWhileADialogueListsThem)
{
    auto const journal = path.native() + "-wal";
    WorkspaceDatabases databases;
    EXPECT_TRUE(save(databases, path, 'A'));
    EXPECT_TRUE(fs::exists(journal));
    {
        // Closes what is open, and SQLite removes the journal with the last connection. While it
        // lives, a save still works but leaves nothing open behind it; afterwards the database
        // stays open between commands again.
        WorkspaceDatabases::FileListing const listing(databases);
        EXPECT_FALSE(fs::exists(journal));
        EXPECT_TRUE(save(databases, path, 'A'));
        EXPECT_FALSE(fs::exists(journal));
    }
    EXPECT_TRUE(save(databases, path, 'A'));
    EXPECT_TRUE(fs::exists(journal));
}

TEST_F(WorkspaceFiles, AreOpenedAnewAfterACommandThatLeftThemInDisorder)
{
    WorkspaceDatabases databases;
    // Nobody waits for a transaction that was not ended.
    EXPECT_TRUE(run(databases, path, "BEGIN IMMEDIATE; DELETE FROM local_workspace"));
    // BEGIN IMMEDIATE took the write lock, so this second connection can write only if the
    // unfinished transaction has been ended for it.
    auto other_program = open_workspace_database(path).value();
    EXPECT_TRUE(execute_batch(other_program, "UPDATE local_workspace SET name = 'Приз'"));
    // A newer program came.
    EXPECT_TRUE(run(databases, path, "PRAGMA user_version = 99"));
    EXPECT_FALSE(databases.borrow(path));
}

namespace {

// The file that the system does not open for writing the next time, as when it has no free one for a moment.
std::string refused_file;

// Stands in for the open call of SQLite. It refuses one opening for writing and clears the name
// first, so the next attempt gets through and the test can see that the refusal took place.
// Opening for reading is let through, which SQLite falls back to.
int open_with_refusal(char const* path, int flags, int mode)
{
    if ((flags & O_ACCMODE) == O_RDWR && path == refused_file) {
        refused_file.clear();
        errno = ENFILE;
        return -1;
    }
    return open(path, flags, mode);
}

}

TEST_F(WorkspaceFiles, AreSavedInAgainRightAfterTheSystemRefusedToOpenOne)
{
    auto* files = sqlite3_vfs_find(nullptr);
    // Holds for the whole process, so the null pointer at the end has to put the usual call back.
    files->xSetSystemCall(files, "open", reinterpret_cast<sqlite3_syscall_ptr>(open_with_refusal));
    for (auto const* suffix : { "", "-wal", "-shm" }) {
        // A program that was killed has left its journal, which can be read.
        auto const killed_program = start_program([&] {
            WorkspaceDatabases databases;
            save_and_answer(databases, 'B');
            pause();
        });
        wait_for_saves('B', 1);
        kill_and_wait(killed_program);

        WorkspaceDatabases databases;
        refused_file = path.native() + suffix;
        // Reading works in spite of the refusal. The save after it has to work as well, so a
        // connection that could only be opened for reading must not be kept.
        EXPECT_TRUE(run(databases, path, "SELECT * FROM local_operation")) << suffix;
        EXPECT_EQ(refused_file, "");
        EXPECT_TRUE(save(databases, path, 'A')) << suffix;
    }
    files->xSetSystemCall(files, "open", nullptr);
}
