/*
 * Tests desktop backups from saving to restoring. A workspace in a temporary folder stores a
 * roster, takes further rows as SQL, writes a backup and reads its bytes back; an empty workspace
 * with a database of its own then takes those bytes in. Comparing the two databases and the error
 * codes shows what travels, what stays behind and what is refused. The last test sets up states of
 * the LAN draw tables and checks which kinds of backup each one permits.
 */
#include <gmock/gmock.h>

#include "backup/BackupImage.h"
#include "backup/DesktopBackup.h"
#include "coordination/DrawHistory.h"
#include "coordination/DrawReserve.h"
#include "database/WorkspaceTables.h"
#include "support/EveryTable.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

namespace fs = std::filesystem;

namespace {

// A workspace with an open roster.
class Workspace {
public:
    Workspace()
    {
        // any_key has to open what any_code sealed. The roster is also stored in the database,
        // because a save is refused when the open roster and the stored one differ.
        auto package = make_roster_package(make_roster(R"({ "programs": [{ "name": "Езда" }] })"), any_code);
        open = open_desktop_roster_package(package, any_key).value();
        EXPECT_TRUE(store_roster_import(database, package, open.roster));
    }

    void add(std::string const& rows) { add_rows(database, rows); }

    Result<SavedFileLocation> save(DesktopBackupKind kind = DesktopBackupKind::Workspace)
    {
        return write_desktop_backup_file(competition, folder.path, kind);
    }

    Bytes saved_bytes(DesktopBackupKind kind = DesktopBackupKind::Workspace)
    {
        auto location = save(kind).value();
        return read_file(fs::path(location.directory) / location.filename, greatest_backup_size).value();
    }

    // The order matters: the database is a file in the folder, so the folder is made first and
    // removed last. competition refers to open and holds no copy of it, which is why the
    // constructor can fill open afterwards and a test can change open.key and see save refuse it.
    TemporaryFolder folder;
    Connection database { open_workspace_database(folder.path / "workspace.sqlite3").value() };
    OpenRoster open;
    OpenCompetition competition { database, open };
};

// The other computer: a database with its schema but no rows, as a restore demands of its
// destination. Every instance has its own folder, so a temporary one is enough for a single
// restore.
struct EmptyWorkspace {
    auto restore(ByteView file, std::optional<Bytes32> const& key = any_key, DesktopBackupKind kind = DesktopBackupKind::Workspace)
    {
        return restore_desktop_backup_file(database, file, key, kind);
    }

    TemporaryFolder folder;
    Connection database { open_workspace_database(folder.path / "workspace.sqlite3").value() };
};

std::vector<std::string> list(Connection& database, std::string const& sql)
{
    return query_all_rows(database, sql, {}, &Row::column_text).value();
}

// Turns each row into one text, such as quote(id) || ' ' || quote(name). quote writes NULL as a
// word and blobs as hexadecimal, so a NULL does not swallow the whole joined text. Sorting by that
// text makes databases comparable whatever order their rows are stored in.
std::vector<std::string> rows_of(Connection& database, std::string const& table)
{
    std::string columns;
    for (auto const& column : list(database, "SELECT name FROM pragma_table_info('" + table + "')"))
        columns += (columns.empty() ? "quote(" : " || ' ' || quote(") + column + ")";
    return list(database, "SELECT " + columns + " FROM " + table + " ORDER BY 1");
}

}

TEST(DesktopBackup, BringsEveryHistoryToAnotherComputer)
{
    Workspace workspace;
    fill_every_table(workspace.database);
    auto const file = workspace.saved_bytes();
    // The length is given because the text holds a zero byte, where a plain literal would end: 15
    // characters and the bytes 0, 1 and 1 make 18.
    EXPECT_TRUE(text_of(file).starts_with(std::string_view("TREVALON-BACKUP\0\1\1", 18)));

    EmptyWorkspace other;
    auto const schema = rows_of(other.database, "sqlite_schema");
    auto restored = other.restore(file).value();
    EXPECT_EQ(restored.first.roster, workspace.open.roster);
    EXPECT_EQ(restored.first.key, workspace.open.key);
    EXPECT_EQ(restored.second, read_workspace_summary(workspace.database));
    EXPECT_EQ(restored.second, read_workspace_summary(other.database));

    std::vector<std::string> left_out;
    for (auto const& table : list_tables(workspace.database)) {
        auto original = rows_of(workspace.database, table);
        auto copy = rows_of(other.database, table);
        // An empty copy counts as left out whether or not the source had rows, so a new table that
        // nothing fills breaks the exact list below.
        if (copy.empty())
            left_out.push_back(table);
        else
            EXPECT_EQ(copy, original) << table;
    }
    EXPECT_EQ(find_last_entry(other.database), 106);
    EXPECT_THAT(left_out, testing::ElementsAre("local_draw_lan_coordinator", "local_draw_lan_lease", "local_draw_lan_return_request", "local_jumping_replica", "local_managed_draw_web", "local_score_replica"));

    // The schema guards the restored histories as before.
    EXPECT_EQ(validate_backup_schema(other.database), workspace_schema_version);
    EXPECT_FALSE(execute_batch(other.database, "UPDATE local_result_setup SET revision = 3"));
    EXPECT_EQ(other.restore(file).error(), ErrorCode::backup_destination_not_empty);
}

TEST(DesktopBackup, IsRefusedUnlessEveryByteIsRight)
{
    Workspace workspace;
    auto const file = workspace.saved_bytes();
    EmptyWorkspace other;
    constexpr std::size_t magic_size = 17;

    // The cuts leave 0, 16, 17, 46 and all but one of the bytes, so they fall inside the magic,
    // right after it, further in and at the very end.
    for (std::size_t size : { std::size_t { 0 }, magic_size - 1, magic_size, magic_size + 29, file.size() - 1 })
        EXPECT_EQ(other.restore(ByteView(file).first(size)).error(), ErrorCode::backup_invalid) << size;
    for (std::size_t position : { std::size_t { 0 }, magic_size - 1, magic_size, magic_size + 1, magic_size + 13, magic_size + 29, file.size() - 1 }) {
        auto damaged = file;
        damaged[position] ^= 1;
        EXPECT_EQ(other.restore(damaged).error(), ErrorCode::backup_invalid) << position;
    }
    auto large = file;
    large.resize(greatest_backup_size + 1);
    EXPECT_EQ(other.restore(large).error(), ErrorCode::backup_invalid);

    EXPECT_EQ(other.restore(file, Bytes32 {}).error(), ErrorCode::backup_invalid);
    EXPECT_EQ(other.restore(file, any_key, DesktopBackupKind::Reserve).error(), ErrorCode::backup_invalid);
    EXPECT_EQ(other.restore(file, std::nullopt).error(), ErrorCode::invalid_transfer_code);
    // A hundred zero bytes without a key are an invalid backup, while a good file without one
    // lacks its transfer code: the form is judged before the missing key is reported.
    EXPECT_EQ(other.restore(Bytes(100), std::nullopt).error(), ErrorCode::backup_invalid);

    EXPECT_EQ(workspace_holds_rows(other.database), false);
    EXPECT_TRUE(other.restore(file));
}

TEST(DesktopBackup, IsNotSavedOfWhatCannotBeRestored)
{
    Workspace workspace;
    workspace.open.key[0] ^= 1;
    EXPECT_EQ(workspace.save().error(), ErrorCode::invalid_roster_package);
    workspace.open.key[0] ^= 1;
    workspace.open.roster.programs[0].name = "Другая езда";
    EXPECT_EQ(workspace.save().error(), ErrorCode::backup_writing_failed);
    workspace.open.roster = load_roster_import(workspace.database, any_key).value().roster;

    workspace.add("CREATE INDEX extra ON local_operation (kind)");
    EXPECT_EQ(workspace.save().error(), ErrorCode::backup_writing_failed);
    EXPECT_FALSE(fs::exists(workspace.folder.path / "backups"));
    workspace.add("DROP INDEX extra");
    EXPECT_TRUE(workspace.save());
    // The blob is 64 * 1024 * 1024 bytes. SQLite normally keeps the pages of a dropped table in
    // the file as free ones, so the schema is right again but the size is not.
    workspace.add("CREATE TABLE extra AS SELECT zeroblob(67108864); DROP TABLE extra");
    EXPECT_EQ(workspace.save().error(), too_large_for_backup());
}

// Which kinds of files the computers may write at each step from the first reserve to the second.
TEST(DesktopBackup, FollowsTheRoleOfTheCoordinator)
{
    struct Step {
        std::string rows;
        std::vector<DesktopBackupKind> kinds;
    };
    using enum DesktopBackupKind;
    auto failover = [](std::string const& mode) {
        return "INSERT INTO local_draw_lan_line VALUES (1, D, id(1));"
               "INSERT INTO local_draw_lan_failover VALUES (1, D, '"
            + mode + "', id(1), id(2), 'SEED');";
    };
    auto returned = [](std::string const& phase) { return "INSERT INTO local_draw_lan_return VALUES (1, D, id(2), id(3), hex(zeroblob(32)), '" + phase + "');"; };
    std::string const rearm = "INSERT INTO local_draw_lan_rearm VALUES (1, D, id(2), id(4), id(5), 'SEED');";
    // Each step goes into a new workspace, so its rows describe a whole state and add nothing to
    // the step before. After a promotion, "released" leaves only Return, and "received" brings
    // Workspace and Reserve back.
    std::vector<Step> const steps {
        { "", { Workspace } },
        { failover("proxied"), { Workspace } },
        { failover("prepared"), { Workspace } },
        { failover("paired"), { Workspace, Reserve } },
        { failover("promoted"), { Workspace, Reserve } },
        { failover("promoted") + returned("released"), { Return } },
        { failover("promoted") + returned("received"), { Workspace, Reserve } },
        { failover("proxied") + rearm, { Workspace, Rearm } },
        { failover("prepared") + rearm, { Workspace } },
        // Drawn after the reserve was to be prepared anew.
        { failover("proxied") + rearm + "INSERT INTO local_draw_revision VALUES (1, D, id(7), 1, zeroblob(40), 1)", { Workspace } },
    };
    // Picked by int(kind), so the order must follow the numeric values of the kinds.
    std::string const refusals[] {
        "Роль уже передана. Повторно выпустите файл передачи с исходным запросом.",
        "Роль уже передана. Повторно выпустите файл передачи с исходным запросом.",
        "Сначала завершите передачу роли на резерве.",
        "Файл доступен для подготовленного повторного подключения резерва.",
    };

    for (auto const& step : steps) {
        // The word class is needed because using enum brought in an enumerator named Workspace,
        // which hides the type.
        class Workspace workspace;
        auto seed = derive_reserve_seed_digest(workspace.competition, "000000000000000000000000000000000001").value();
        auto rows = step.rows;
        // The digest is derived from this workspace's competition, so the steps can only hold a
        // placeholder. Each search starts from the beginning again, so a digest that contained
        // SEED would keep the loop going forever.
        for (std::size_t at; (at = rows.find("SEED")) != std::string::npos;)
            rows.replace(at, 4, seed);
        workspace.add(rows);

        for (auto kind : { Workspace, Reserve, Return, Rearm }) {
            auto saved = workspace.save(kind);
            bool const is_allowed = std::ranges::find(step.kinds, kind) != step.kinds.end();
            ASSERT_EQ(saved.has_value(), is_allowed) << step.rows << int(kind);
            if (is_allowed)
                EXPECT_TRUE(EmptyWorkspace().restore(workspace.saved_bytes(kind), any_key, kind)) << step.rows << int(kind);
            else
                EXPECT_EQ(saved.error(), (WorkspaceError { ErrorCode::draw_lan_conflict, refusals[int(kind)] }));
        }

        // Asked for by the operator, the reserve's backup has a refusal of its own where there is no reserve yet.
        auto journal = write_reserve_journal_copy(workspace.competition, workspace.folder.path);
        // "prepared" does not contain "paired", so that step counts as having no reserve yet.
        // After "released" there is a reserve but Reserve is not among the kinds, so the copy must
        // fail, whatever its message.
        bool const is_paired = step.rows.find("paired") != std::string::npos || step.rows.find("promoted") != std::string::npos;
        if (!is_paired)
            EXPECT_EQ(journal.error().message, "Копия журнала доступна после подключения резерва к основному координатору.");
        else
            EXPECT_EQ(journal.has_value(), std::ranges::find(step.kinds, Reserve) != step.kinds.end());
    }
}
