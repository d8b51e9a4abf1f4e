/*
 * Imports packages into a fresh workspace and loads them again. A workspace takes one package for
 * good: the same bytes may come again and change nothing, while other bytes are refused with an
 * error that tells a different competition from a different package. What is stored stays sealed,
 * so loading needs the key, and it notices when the stored bytes were altered.
 */
#include <gtest/gtest.h>

#include "database/WorkspaceDatabase.h"
#include "roster/RosterStore.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

static std::string package_of(std::string_view sketch)
{
    return make_roster_package(make_roster(sketch), any_code);
}

class RosterStore : public testing::Test {
protected:
    Result<WorkspaceSummary> import(std::string const& package)
    {
        return store_roster_import(database, package, TRY(open_desktop_roster_package(package, any_key)).roster);
    }

    TemporaryFolder folder;
    // Needs folder to be made before it, and is closed before folder ends, since members are
    // destroyed in reverse order.
    Connection database { open_workspace_database(folder.path / "workspace.sqlite3").value() };
};

TEST_F(RosterStore, KeepsOnePackageForGood)
{
    auto package = package_of(R"({ "programs": [{ "name": "Езда" }] })");
    EXPECT_EQ(load_roster_import(database, {}).error(), ErrorCode::roster_not_imported);

    auto status = import(package).value();
    EXPECT_EQ(json::write(status), R"({"schemaVersion":)" + std::to_string(workspace_schema_version) + R"(,"workspace":{"name":"Локальный состав"},"operationCount":2,"rosterImported":true})");
    EXPECT_EQ(import(package), status);
    // One more space opens to the same roster, but the bytes decide.
    EXPECT_EQ(import(package + " ").error(), ErrorCode::roster_conflict);
    EXPECT_EQ(import(package_of(R"({ "rosterVersion": "2", "programs": [] })")).error(), ErrorCode::roster_conflict);
    EXPECT_EQ(import(package_of(R"({ "name": "Другой кубок", "programs": [] })")).error(), ErrorCode::roster_different_competition);
    EXPECT_EQ(read_workspace_summary(database).value(), status);

    EXPECT_EQ(load_roster_import(database, any_key).value().roster, make_roster(R"({ "programs": [{ "name": "Езда" }] })"));
    EXPECT_EQ(load_roster_import(database, {}).error(), ErrorCode::invalid_transfer_code);
    EXPECT_EQ(load_roster_import(database, Bytes32 {}).error(), ErrorCode::invalid_roster_package);
}

TEST_F(RosterStore, RefusesAStoredPackageThatWasChanged)
{
    ASSERT_TRUE(import(package_of(R"({ "programs": [] })")));
    // In capitals it is still the same id, so the package loads. One more space in the stored
    // package itself counts as damage.
    ASSERT_TRUE(execute_batch(database, "UPDATE local_roster_import SET competition_id = upper(competition_id)"));
    EXPECT_TRUE(load_roster_import(database, any_key));
    ASSERT_TRUE(execute_batch(database, "UPDATE local_roster_import SET encrypted_package = CAST(encrypted_package || ' ' AS BLOB)"));
    EXPECT_EQ(load_roster_import(database, any_key).error(), ErrorCode::storage_unavailable);
}
