/*
 * Checks how a database is packed into an image and how such an image is opened again. Helpers
 * build an in-memory database of a chosen schema version, change it with SQL, pack it and reduce
 * the outcome of opening to one SQLite code. The tests cover the rows a copy leaves out, older
 * versions being brought forward, and the refusal of foreign schemas, damaged bytes and endless
 * page trees.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "backup/BackupImage.h"
#include "support/TemporaryFolder.h"

static Connection create_database(std::uint32_t version)
{
    auto database = Connection::open_in_memory().value();
    EXPECT_TRUE(run_workspace_migrations(database, 0, version));
    EXPECT_TRUE(execute_batch(database, "INSERT INTO local_workspace VALUES (1, 'Кубок')"));
    return database;
}

// The change itself has to succeed, so what is wrong with the image is left for opening to find.
// The message reads changed.error() only when the expectation fails.
static Bytes image_of(std::uint32_t version, std::string const& change)
{
    auto database = create_database(version);
    auto changed = execute_batch(database, change);
    EXPECT_TRUE(changed) << change << ": " << changed.error().text;
    return pack_backup_image(database).value();
}

static std::int64_t refusal(ByteView image)
{
    auto opened = open_backup_image(image);
    return opened ? SQLITE_OK : opened.error().value;
}

static std::uint32_t count(Connection& database, std::string const& table)
{
    return query_one_row(database, "SELECT count(*) FROM " + table, {}, &Row::column_u32).value();
}

TEST(BackupImage, LeavesOutWhatOnlyThisComputerMayHold)
{
    TemporaryFolder folder;
    auto workspace = open_workspace_database(folder.path / "workspace.sqlite3").value();
    std::string secret = "the request that must not travel";
    ASSERT_TRUE(execute_batch(workspace, "INSERT INTO local_workspace VALUES (1, 'Кубок');"
                                         "INSERT INTO local_roster_import VALUES (1, printf('%036d', 1), x'00', zeroblob(32));"
                                         "INSERT INTO local_draw_lan_line VALUES (1, zeroblob(32), printf('%036d', 2));"
                                         "INSERT INTO local_draw_lan_coordinator VALUES (1, zeroblob(32), printf('%036d', 3));"
                                         "INSERT INTO local_draw_lan_return_request VALUES (1, zeroblob(32), printf('%036d', 4), printf('%036d', 5), '"
            + secret + "')"));

    auto kept = copy_for_backup(workspace, CoordinatorClaims::Keep).value();
    auto image = pack_backup_image(kept).value();
    // The raw bytes are searched as well as the rows, because SQLite can leave the content of
    // deleted rows in unused parts of its pages.
    EXPECT_EQ(text_of(image).find(secret), std::string_view::npos);
    auto opened = open_backup_image(image).value();
    EXPECT_EQ(count(opened, "local_draw_lan_return_request"), 0u);
    EXPECT_EQ(count(opened, "local_draw_lan_coordinator"), 1u);
    EXPECT_EQ(count(opened, "local_draw_lan_line"), 1u);
    EXPECT_EQ(has_lan_coordination_rows(opened), true);

    auto dropped = copy_for_backup(workspace, CoordinatorClaims::Drop).value();
    EXPECT_EQ(has_lan_coordination_rows(dropped), false);
    EXPECT_EQ(count(workspace, "local_draw_lan_return_request"), 1u);
}

TEST(BackupImage, OfEveryVersionWithResultsIsBroughtToTheCurrentOne)
{
    for (auto version = oldest_backup_version; version <= workspace_schema_version; ++version) {
        auto opened = open_backup_image(image_of(version, "")).value();
        EXPECT_EQ(validate_backup_schema(opened), workspace_schema_version);
        EXPECT_EQ(count(opened, "local_workspace"), 1u);
    }
    EXPECT_TRUE(open_backup_image(image_of(10, ""), 10));
    EXPECT_FALSE(open_backup_image(image_of(9, ""), 10));
    EXPECT_EQ(refusal(image_of(3, "")), SQLITE_NOTADB);
    // A version outside the accepted range gives SQLITE_NOTADB, while an accepted version whose
    // schema does not match it gives SQLITE_SCHEMA, as the next test shows.
    EXPECT_EQ(refusal(image_of(workspace_schema_version, "PRAGMA user_version = " + std::to_string(workspace_schema_version + 1))), SQLITE_NOTADB);
}

TEST(BackupImage, IsRefusedWithAForeignSchemaBeforeAnythingOfItRuns)
{
    // Even the extra space in "RAISE( ABORT", which changes no behaviour, is refused, so the
    // wording of the schema counts and not only its meaning. The view named local_score_replica
    // would fail with an integer overflow if it were read, since abs has no result for the
    // smallest 64-bit integer; SQLITE_SCHEMA therefore shows that it was refused unread.
    for (auto const* change : {
             "CREATE INDEX extra ON local_operation (kind)",
             "CREATE TABLE extra (value)",
             "CREATE VIEW extra AS SELECT name FROM local_workspace",
             "CREATE TRIGGER extra AFTER INSERT ON local_workspace BEGIN DELETE FROM local_operation; END",
             "DROP TRIGGER local_operation_no_delete",
             "DROP TABLE local_score_replica; CREATE VIEW local_score_replica AS SELECT abs(-9223372036854775807 - 1) AS workspace_id",
             "PRAGMA writable_schema = ON; UPDATE sqlite_schema SET sql = replace(sql, 'RAISE(ABORT', 'RAISE( ABORT') WHERE name = 'local_operation_no_delete'",
             "PRAGMA writable_schema = ON; UPDATE sqlite_schema SET sql = replace(sql, 'id = 1', 'id > 0') WHERE name = 'local_workspace'",
             "PRAGMA user_version = 11",
         })
        EXPECT_EQ(refusal(image_of(workspace_schema_version, change)), SQLITE_SCHEMA) << change;
}

TEST(BackupImage, IsRefusedWhenDamaged)
{
    EXPECT_EQ(refusal(image_of(workspace_schema_version, "INSERT INTO local_operation VALUES (1, 7, 'workspace_created', 0)")), SQLITE_CORRUPT);
    // With check constraints switched off, a row that breaks "id = 1" gets in while the schema
    // stays right, so only a look at the rows can find it.
    EXPECT_EQ(refusal(image_of(workspace_schema_version, "PRAGMA ignore_check_constraints = ON; INSERT INTO local_workspace VALUES (2, 'Второй')")), SQLITE_CORRUPT);
    // Two tables that share their rows.
    EXPECT_EQ(refusal(image_of(workspace_schema_version,
                  "PRAGMA writable_schema = ON;"
                  "UPDATE sqlite_schema SET rootpage = (SELECT rootpage FROM sqlite_schema WHERE name = 'local_score_replica') WHERE name = 'local_jumping_replica'")),
        SQLITE_CORRUPT);

    auto const image = image_of(workspace_schema_version, "");
    auto changed = [&](auto const& change) {
        auto copy = image;
        change(copy);
        return refusal(copy);
    };
    EXPECT_EQ(changed([](Bytes&) {}), SQLITE_OK);
    // Bytes 18 and 19 of the SQLite header are the write and read versions, where 2 stands for
    // write-ahead logging.
    EXPECT_EQ(changed([](Bytes& copy) { copy[18] = copy[19] = 2; }), SQLITE_NOTADB);
    EXPECT_EQ(changed([](Bytes& copy) { copy[0] = 's'; }), SQLITE_NOTADB);
    EXPECT_EQ(changed([](Bytes& copy) { copy.resize(99); }), SQLITE_NOTADB);
    EXPECT_EQ(changed([](Bytes& copy) { copy.resize(greatest_backup_size + 1); }), SQLITE_NOTADB);
    // What the cut or the zeros hit first decides the code, so only success is ruled out here.
    EXPECT_NE(changed([](Bytes& copy) { copy.resize(copy.size() / 2); }), SQLITE_OK);
    EXPECT_NE(changed([](Bytes& copy) { std::fill(copy.begin() + 100, copy.end(), 0); }), SQLITE_OK);
}

// The last page of the schema gives way to a page that names another one forty times, which names a third one forty times, and
// so on. Reading every row would take longer than anybody lives.
TEST(BackupImage, IsRefusedWithAnEndlessSchema)
{
    auto database = create_database(workspace_schema_version);
    // Its only page passes for one of the schema.
    ASSERT_TRUE(execute_batch(database, "CREATE TABLE last_page (type, name, tbl_name, rootpage, sql);"
                                        "INSERT INTO last_page SELECT * FROM sqlite_schema WHERE sql IS NULL LIMIT 1"));
    auto next = query_one_row(database, "SELECT rootpage FROM sqlite_schema WHERE name = 'last_page'", {}, &Row::column_u32).value();
    auto image = pack_backup_image(database).value();
    auto const page_size = read_pragma_value(database, "page_size", &Row::column_u32).value();

    constexpr std::uint16_t children = 40;
    // Each cell takes 5 bytes, a 4-byte page number and a 1-byte key, and the cells fill the end
    // of the page. With pages of 4096 bytes they would begin at 4096 - 200 = 3896.
    auto const cells = static_cast<std::uint16_t>(page_size - 5 * children);
    for (int level = 0; level < 12; ++level) {
        // The header of an interior table page: type 5, no free block, the number of cells, where
        // they begin, no fragments, and the right-most child. That child and the 40 cells all name
        // the same page, so twelve levels give 41^12 paths, about 2 * 10^19.
        auto page = join_bytes(std::uint8_t { 5 }, std::uint16_t { 0 }, children, cells, std::uint8_t { 0 }, next);
        for (std::uint16_t child = 0; child < children; ++child)
            append_to(page, static_cast<std::uint16_t>(cells + 5 * child));
        page.resize(cells);
        for (int child = 0; child < children; ++child)
            append_to(page, join_bytes(next, std::uint8_t { 1 }));
        append_to(image, page);
        // Pages count from 1, so the number of pages so far is also the number of the page just
        // appended.
        next = static_cast<std::uint32_t>(image.size() / page_size);
    }
    constexpr std::size_t page_count_offset = 28;
    constexpr std::size_t last_child_of_schema_offset = 108;
    // One number serves both places, since the last page appended is the top of the new tree and
    // its number equals the page count. Offset 108 is the right-most child of page 1, whose own
    // header follows the 100 bytes of the file header.
    for (auto offset : { page_count_offset, last_child_of_schema_offset })
        std::ranges::copy(join_bytes(next), image.begin() + static_cast<std::ptrdiff_t>(offset));
    // This code means that the reading was broken off, not that damage was found.
    EXPECT_EQ(refusal(image), SQLITE_INTERRUPT);
}
