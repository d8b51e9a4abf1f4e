/*
 * Tests the workspace summary and the creation of the one local workspace, against an in-memory
 * database. The fixture migrates a new database from version 0 for each test, so no rows carry
 * over from one test to the next.
 */
#include <gtest/gtest.h>

#include "workspace/WorkspaceSummary.h"

static std::string repeat(std::string_view text, int times)
{
    std::string repeated;
    while (times-- > 0)
        repeated += text;
    return repeated;
}

struct Workspace : testing::Test {
    Workspace() { EXPECT_TRUE(run_workspace_migrations(connection, 0, workspace_schema_version)); }

    Connection connection = Connection::open_in_memory().value();
};

TEST_F(Workspace, IsCreatedOnceUnderItsTrimmedName)
{
    EXPECT_EQ(json::write(read_workspace_summary(connection).value()), R"({"schemaVersion":)" + std::to_string(workspace_schema_version) + R"(,"workspace":null,"operationCount":0,"rosterImported":false})");
    // The no-break space is trimmed like the plain space and the newline, and the creation itself
    // counts as the first operation.
    EXPECT_EQ(json::write(create_local_workspace(connection, " \u00a0Кубок осени\n").value()), R"({"schemaVersion":)" + std::to_string(workspace_schema_version) + R"(,"workspace":{"name":"Кубок осени"},"operationCount":1,"rosterImported":false})");
    auto created = read_workspace_summary(connection).value();
    EXPECT_EQ(create_local_workspace(connection, "Другой").error(), ErrorCode::workspace_exists);
    EXPECT_EQ(read_workspace_summary(connection), created);

    // One import and one draw revision raise the count from 1 to 3. The printf calls make texts of
    // 36 characters, 35 zeros and a 1.
    ASSERT_TRUE(execute_batch(connection, "INSERT INTO local_roster_import VALUES (1, printf('%036d', 1), x'00', zeroblob(32));"
                                          "INSERT INTO local_draw_revision VALUES (1, zeroblob(32), printf('%036d', 1), 1, zeroblob(30), 0)"));
    auto summary = read_workspace_summary(connection).value();
    EXPECT_EQ(summary.operation_count, 3u);
    EXPECT_TRUE(summary.roster_imported);
}

TEST_F(Workspace, NamesAreOneLineOfAtMost120Characters)
{
    // The literal is split after \x7f because a following b would be read as another hex digit.
    for (auto const& name : { std::string(" \t"), repeat("Я", 121), std::string("a\nb"), std::string("a\tb"), std::string("a\x7f") + "b", std::string("a\u0085b") })
        EXPECT_EQ(create_local_workspace(connection, name).error(), ErrorCode::invalid_name) << name;
    EXPECT_FALSE(read_workspace_summary(connection).value().workspace);
    // These 120 letters take 240 bytes in UTF-8, so the limit counts characters and not bytes.
    EXPECT_TRUE(create_local_workspace(connection, repeat("Я", 120)));
}
