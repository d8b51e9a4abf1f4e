/*
 * Tests the catalog of workspace slots on real folders: importing, listing, resolving, opening and
 * finding by code. Each test gets a fresh data folder and two sealed packages, one for each of two
 * codes, and then looks both at the answers and at what is left on the disk. A slot is a folder
 * below "workspaces", while the id "legacy" means the data folder itself. The tests build damaged,
 * doubled and half-made slots by hand, since imports don't produce them.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "catalog/WorkspaceCatalog.h"
#include "database/WorkspaceDatabase.h"
#include "support/EveryTable.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

namespace fs = std::filesystem;

static std::string const autumn_code = "BAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8";

// The data folder is a path that does not exist at first, so a test that needs it before any
// import has to create it. The members are initialised in order: the path needs the temporary
// folder.
class Catalog : public testing::Test {
protected:
    static std::string package(std::string_view sketch, std::string const& code = any_code)
    {
        return make_roster_package(make_roster(sketch), code);
    }

    // The listing as the page gets it.
    std::string list() const { return json::write(list_workspace_slots(data).value()); }

    // A slot folder whose database has what the statements made.
    void make_slot(std::string const& id, std::string const& sql)
    {
        fs::create_directories(data / "workspaces" / id);
        auto database = open_workspace_database(data / "workspaces" / id / "workspace.sqlite3").value();
        // A failed assertion here leaves this helper and not the test, which goes on and fails
        // where it looks at the slot.
        ASSERT_TRUE(execute_batch(database, sql));
    }

    std::vector<std::string> names_in_catalog() const
    {
        // The order of a directory listing is not defined, so results with several names must be
        // compared without regard to it. The folder has to exist, or the iterator throws.
        std::vector<std::string> names;
        for (auto const& entry : fs::directory_iterator(data / "workspaces"))
            names.push_back(entry.path().filename());
        return names;
    }

    TemporaryFolder folder;
    fs::path data { folder.path / "data" };
    WorkspaceDatabases databases;
    std::string const spring { package(R"({ "name": "Кубок весны", "programs": [] })") };
    std::string const autumn { package(R"({ "name": "Кубок осени", "startsOn": "2026-09-11", "programs": [] })", autumn_code) };
};

TEST_F(Catalog, KeepsEachCompetitionInASlotOfItsOwn)
{
    // Nothing is on the disk yet. The listing is empty and no error, and "legacy" resolves
    // although there is nothing in it to open.
    EXPECT_EQ(list(), "[]");
    EXPECT_EQ(resolve_workspace_slot(data, "legacy"), data);
    EXPECT_EQ(open_workspace_slot(databases, data, "legacy", any_code).error(), ErrorCode::workspace_changed);

    auto first = import_workspace_slot(databases, data, spring, any_code).value();
    auto second = import_workspace_slot(databases, data, autumn, autumn_code).value();
    EXPECT_EQ(first.roster.roster.competition.name, "Кубок весны");
    EXPECT_TRUE(first.status.roster_imported);
    EXPECT_THAT(list_workspace_slots(data).value(), testing::UnorderedElementsAre(WorkspaceSlotSummary { first.id, true }, WorkspaceSlotSummary { second.id, true }));
    EXPECT_EQ(find_workspace_slots_by_code(data, autumn_code), (std::vector { WorkspaceSlotMatch { second.id, "Кубок осени", "2026-09-11", "2026-09-13" } }));
    // A well-formed code that fits no slot gives an empty list, an empty code gives an error.
    EXPECT_EQ(find_workspace_slots_by_code(data, 'C' + any_code.substr(1)), std::vector<WorkspaceSlotMatch> {});
    EXPECT_EQ(find_workspace_slots_by_code(data, "").error(), ErrorCode::invalid_transfer_code);

    // The same file with the same code leads back to its slot. One more space makes it another
    // file of the same competition, which is a conflict, and the wrong code is refused before that
    // matters.
    EXPECT_EQ(import_workspace_slot(databases, data, spring, any_code).value().id, first.id);
    EXPECT_EQ(import_workspace_slot(databases, data, spring + " ", any_code).error(), ErrorCode::roster_conflict);
    EXPECT_EQ(import_workspace_slot(databases, data, spring, autumn_code).error(), ErrorCode::invalid_roster_package);
    EXPECT_EQ(open_workspace_slot(databases, data, first.id, any_code).value().roster.roster, first.roster.roster);
    EXPECT_EQ(open_workspace_slot(databases, data, first.id, autumn_code).error(), ErrorCode::invalid_roster_package);
    // Two slots and the lock file: the repeated and the refused imports have left no folders.
    EXPECT_THAT(names_in_catalog(), testing::UnorderedElementsAre(".catalog.lock", first.id, second.id));
}

TEST_F(Catalog, UsesTheWorkspaceOfTheDataFolderWhileItHasNoRoster)
{
    fs::create_directory(data);
    auto database = open_workspace_database(data / "workspace.sqlite3").value();
    EXPECT_EQ(list(), "[]");
    // This import must come before the workspace is created below. The database in the data folder
    // has no workspace yet, so the competition gets a slot of its own; afterwards it would move
    // into "legacy", as the spring one does.
    EXPECT_NE(import_workspace_slot(databases, data, autumn, autumn_code).value().id, "legacy");

    ASSERT_TRUE(create_local_workspace(database, "Проба"));
    EXPECT_THAT(list(), testing::StartsWith(R"([{"id":"legacy","rosterImported":false},{)"));
    EXPECT_EQ(import_workspace_slot(databases, data, spring, any_code).value().id, "legacy");
    // The import fills the existing workspace and keeps the name it had.
    EXPECT_EQ(read_workspace_summary(database).value().workspace->name, "Проба");
    EXPECT_EQ(open_workspace_slot(databases, data, "legacy", any_code).value().roster.roster.competition.name, "Кубок весны");
}

TEST_F(Catalog, MeetsForeignAndDamagedFolders)
{
    auto slots = data / "workspaces";
    // Works for one digit, which makes the last group twelve characters long.
    auto id = [](int number) { return "00000000-0000-4000-8000-00000000000" + std::to_string(number); };
    // Slot 0 is sound but has no roster. Slot 1 has a database without a workspace, and slot 3 has
    // no database; neither is listed. The rest are listed as unavailable: 2 has a newer schema, 4
    // is a file, 5 a symbolic link, 6 shares its database with 0, and 7 holds text in place of a
    // database.
    make_slot(id(0), "INSERT INTO local_workspace (id, name) VALUES (1, 'Проба')");
    make_slot(id(1), "");
    make_slot(id(2), "PRAGMA user_version = " + std::to_string(workspace_schema_version + 1));
    fs::create_directory(slots / id(3));
    std::ofstream(slots / id(4)) << "no folder";
    fs::create_directory_symlink(slots / id(0), slots / id(5));
    fs::create_directory(slots / id(6));
    fs::create_hard_link(slots / id(0) / "workspace.sqlite3", slots / id(6) / "workspace.sqlite3");
    std::ofstream(data / "workspace.sqlite3-wal") << "without its database";
    fs::create_directory(slots / id(7));
    std::ofstream(slots / id(7) / "workspace.sqlite3") << "no database";
    // The view counts without end, so a listing that simply queried it would hang.
    make_slot(id(8), "DROP TABLE local_roster_import; CREATE VIEW local_roster_import AS"
                     " WITH RECURSIVE number(value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM number) SELECT max(value) AS workspace_id FROM number");
    // Neither an id with a capital letter nor a staging folder counts as a slot, so the listing
    // leaves both out.
    fs::create_directory(slots / "00000000-0000-4000-8000-00000000000A");
    fs::create_directory(slots / ".staging-0Ab1c2");

    // The second name of its database makes the first slot unavailable too.
    auto unavailable = [](std::string const& slot) { return R"({"id":")" + slot + R"(","rosterImported":false,"unavailable":true})"; };
    // Slots come in the order of their ids, whatever order the file system gives.
    EXPECT_EQ(list(), "[" + unavailable(id(0)) + "," + unavailable(id(2)) + "," + unavailable(id(4)) + "," + unavailable(id(5)) + "," + unavailable(id(6)) + "," + unavailable(id(7)) + "," + unavailable(id(8)) + "]");
    // Looking at a damaged database must not leave side files next to it.
    EXPECT_FALSE(fs::exists(slots / id(7) / "workspace.sqlite3-wal"));
    EXPECT_FALSE(fs::exists(slots / id(8) / "workspace.sqlite3-shm"));
    EXPECT_EQ(find_workspace_slots_by_code(data, any_code), std::vector<WorkspaceSlotMatch> {});
    EXPECT_TRUE(import_workspace_slot(databases, data, spring, any_code));

    // The relative path leads to a folder that exists, so it is the form of the id that gets it
    // refused. An id that is there but damaged gives another error, below.
    for (auto const& unknown : { id(3), id(9), std::string("00000000-0000-4000-8000-00000000000A"), std::string("../workspaces/" + id(1)), std::string() })
        EXPECT_EQ(resolve_workspace_slot(data, unknown).error(), ErrorCode::workspace_changed) << unknown;
    for (auto const& damaged : { id(4), id(5), id(6) })
        EXPECT_EQ(resolve_workspace_slot(data, damaged).error(), ErrorCode::storage_unavailable) << damaged;

    // Without the second link the database of slot 0 has one name again, and the slot is
    // available.
    fs::remove_all(slots / id(6));
    EXPECT_THAT(list(), testing::StartsWith(R"([{"id":")" + id(0) + R"(","rosterImported":false},)"));
}

// Whoever moves folders about, or copies one back, may have a competition twice.
TEST_F(Catalog, OpensTheCopyThatWasWrittenLast)
{
    auto const slots = data / "workspaces";
    auto const original = import_workspace_slot(databases, data, spring, any_code).value().id;
    auto const write = [&](std::string const& copy, std::string const& sql) {
        auto database = open_workspace_database(slots / copy / "workspace.sqlite3").value();
        add_rows(database, sql);
    };
    // The two ids sort before and after the usual ones, so neither the first nor the last slot can
    // win by its place in the order. Writing to the copy and then to the original makes each of
    // them the latest in turn.
    for (auto const* copy : { "00000000-0000-4000-8000-000000000000", "ffffffff-ffff-4fff-bfff-ffffffffffff" }) {
        fs::copy(slots / original, slots / copy);
        for (auto const& latest : { std::string(copy), original }) {
            write(latest, "UPDATE local_workspace SET name = name || '!'");
            EXPECT_EQ(import_workspace_slot(databases, data, spring, any_code).value().id, latest);
        }
    }

    // A restored backup is the newest file, and yet older than what people have entered since.
    auto const restored = "00000000-0000-4000-8000-000000000000";
    auto const before = std::time(nullptr);
    // The last column is the time of entry. The original ends at 200 and the restored copy at 150,
    // so the original wins although the other file is written later. The third copy has no entries
    // and thus no date.
    write(original, "INSERT INTO local_draw_revision VALUES (1, D, id(7), 1, randomblob(40), 100), (1, D, id(6), 1, randomblob(40), 200)");
    write(restored, "INSERT INTO local_draw_revision VALUES (1, D, id(7), 1, randomblob(40), 150)");
    EXPECT_EQ(import_workspace_slot(databases, data, spring, any_code).value().id, original);
    auto const copies = list_copy_dates(data).value();
    EXPECT_EQ(copies.size(), 3);
    for (auto const& [id, last_entry_at, arrived_at] : copies) {
        EXPECT_EQ(last_entry_at, id == original ? std::optional(200) : (id == restored ? std::optional(150) : std::nullopt));
        EXPECT_LE(std::abs(arrived_at.value_or(before) - before), 60); // some file systems don't tell
    }
}

TEST_F(Catalog, LeavesNothingOfAnImportThatFails)
{
    {
        // While the lock is held, an import answers that the workspace is busy. The staged slot is
        // made under this same lock, so it takes none itself. Its callback writes a workspace
        // before it fails, which leaves something to clear away.
        auto lock = acquire_catalog_lock(data).value();
        EXPECT_EQ(import_workspace_slot(databases, data, spring, any_code).error(), ErrorCode::workspace_busy);
        auto failed = create_staged_slot(databases, data, [](Connection& database) -> Result<std::pair<OpenRoster, WorkspaceSummary>> {
            TRY(create_local_workspace(database, "Проба"));
            return fail(ErrorCode::backup_invalid);
        });
        EXPECT_EQ(failed.error(), ErrorCode::backup_invalid);
    }
    EXPECT_EQ(names_in_catalog(), std::vector<std::string> { ".catalog.lock" });
}
