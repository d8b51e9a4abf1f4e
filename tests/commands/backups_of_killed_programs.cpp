/*
 * Checks that a backup is a consistent picture of the database even when its program dies while
 * saving. A thread keeps adding rows to two tables in pairs, while one process after another saves
 * a backup and is killed during the next. Afterwards each backup file is restored by itself, and
 * both tables must have the same number of rows.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "backup/DesktopBackup.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

namespace fs = std::filesystem;

// Writes one row into each of two histories, always both together.
static Result<> write_a_pair(Connection& database, int number)
{
    // Without the common transaction a backup could fall between the two inserts, and the counts
    // would differ with nothing wrong in the backup.
    auto transaction = TRY(Transaction::begin(database));
    for (std::string const table : { "local_score_operation", "local_jumping_operation" }) {
        // The digest is selected from the imported roster. Without an import this would insert no
        // row and report no error.
        TRY(execute_statement_with_params(database,
            "INSERT INTO " + table + " SELECT 1, package_digest, printf('%036d', 1), ?1, randomblob(200) FROM local_roster_import", { number }));
    }
    TRY(transaction.commit());
    return {};
}

static std::uint32_t count(Connection& database, std::string const& table)
{
    return query_one_row(database, "SELECT count(*) FROM " + table, {}, &Row::column_u32).value();
}

// One program saves backups and is killed at any moment, while another one writes.
TEST(Backups, AreWholeOrNotThere)
{
    TemporaryFolder folder;
    {
        TestProcess program(folder.path);
        auto roster = make_roster(R"({ "programs": [{ "name": "Езда", "starts": [["Белова", "Гранит"]] }] })");
        program.call("import_desktop_roster", package_and_code(roster, any_code));
        EXPECT_TRUE(program.close());
    }

    std::atomic<bool> is_over { false };
    std::thread writer([&] {
        auto database = open_workspace_database(folder.path / "workspace.sqlite3").value();
        for (int number = 1; !is_over; ++number)
            EXPECT_TRUE(write_a_pair(database, number));
    });
    std::size_t answered = 0;
    for (int round = 0; round < 8; ++round) {
        TestProcess program(folder.path);
        program.call("open_desktop_roster", { { "transferCode", any_code } });
        auto started = std::chrono::steady_clock::now();
        program.call("save_desktop_backup");
        auto duration = std::chrono::steady_clock::now() - started;
        auto next = program.start("save_desktop_backup");
        // The delay grows from nothing in round 0 to the whole measured duration in round 7.
        std::this_thread::sleep_for(duration * round / 7);
        program.kill();
        // The first backup of the round was answered, and the second one counts only if its answer
        // came before the kill.
        answered += 1 + next.get().ok;
    }
    is_over = true;
    writer.join();

    std::size_t found = 0;
    for (auto const& file : fs::directory_iterator(folder.path / "backups")) {
        if (file.path().extension() != ".trevalon-backup")
            continue;
        ++found;
        TemporaryFolder other;
        auto database = open_workspace_database(other.path / "workspace.sqlite3").value();
        EXPECT_TRUE(restore_desktop_backup_file(database, read_file(file.path(), 64 << 20).value(), any_key, DesktopBackupKind::Workspace));
        EXPECT_EQ(count(database, "local_score_operation"), count(database, "local_jumping_operation"));
    }
    // There may be more files than answers, because a program can be killed after its file is
    // complete and before it has answered.
    EXPECT_GE(found, answered);
}
