/*
 * Fills every table of a workspace and checks, table by table, how the backup, the managed copy
 * and the content digest treat it. The tables named here are the exceptions, so a new table is
 * expected to be copied, to count as content and to change the digest. ElementsAre compares the
 * order too, which is alphabetical in each list.
 */
#include <gmock/gmock.h>

#include "backup/BackupImage.h"
#include "managed/ContentDigest.h"
#include "managed/SlotFolders.h"
#include "support/EveryTable.h"
#include "support/TemporaryFolder.h"

using testing::ElementsAre;

// Which tables a workspace may lose, and which of them speak of it. A new table with what people enter changes nothing here.
TEST(WorkspaceTables, AreTreatedAsWhatTheyAre)
{
    TemporaryFolder folder;
    auto workspace = open_workspace_database(folder.path / "workspace.sqlite3").value();
    add_rows(workspace, "INSERT INTO local_workspace VALUES (1, 'Кубок');"
                        "INSERT INTO local_operation VALUES (1, 1, 'workspace_created', 0);"
                        "INSERT INTO local_roster_import VALUES (1, id(1), x'00', zeroblob(32))");
    fill_every_table(workspace);

    // Both copies come from the same full workspace. Keeping the claims empties only the return
    // requests, while dropping them empties the coordinator and the lease as well.
    auto saved = copy_for_backup(workspace, CoordinatorClaims::Keep).value();
    EXPECT_THAT(list_empty_tables(saved), ElementsAre("local_draw_lan_return_request"));
    auto handed_over = copy_for_backup(workspace, CoordinatorClaims::Drop).value();
    EXPECT_THAT(list_empty_tables(handed_over), ElementsAre("local_draw_lan_coordinator", "local_draw_lan_lease", "local_draw_lan_return_request"));
    EXPECT_THAT(list_tables_where(workspace, {}, [](Connection& one) { return has_lan_coordination_rows(one).value(); }),
        ElementsAre("local_draw_lan_coordinator", "local_draw_lan_return_request"));

    auto staged = stage_managed_copy(folder.path, workspace).value();
    // Opened from the staged folder before it is published. The replicas are left out here, though
    // a backup keeps them.
    auto copy = open_workspace_database(workspace_database_in(staged.temporary_path())).value();
    EXPECT_THAT(list_empty_tables(copy), ElementsAre("local_draw_lan_lease", "local_jumping_replica", "local_score_replica"));

    // The predicate is negated, so these are the tables whose rows alone do not make a workspace
    // count as used.
    EXPECT_THAT(list_tables_where(workspace, {}, [](Connection& one) { return !workspace_holds_rows(one).value(); }),
        ElementsAre("local_draw_lan_coordinator", "local_draw_lan_lease", "local_draw_lan_line", "local_draw_lan_receipt", "local_draw_lan_return_request",
            "local_jumping_replica", "local_managed_draw_web", "local_score_replica"));

    auto empty = open_workspace_database(folder.path / "empty.sqlite3").value();
    // The digest of an empty workspace is the measure: a table whose rows leave it unchanged is
    // outside the digest. The line, receipt and draw web tables are missing from this list but
    // present in the one above, so they change the digest without making the workspace count as
    // used.
    auto const nothing = digest_workspace_content(empty).value();
    EXPECT_THAT(list_tables_where(workspace, {}, [&](Connection& one) { return digest_workspace_content(one).value() == nothing; }),
        ElementsAre("local_draw_lan_coordinator", "local_draw_lan_lease", "local_draw_lan_return_request", "local_jumping_replica", "local_score_replica"));
}
