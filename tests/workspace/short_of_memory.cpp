/*
 * Saves to a database with allocation budgets from 0 to 11, and checks that running short does not
 * stop a later borrower from saving.
 */
#include <gtest/gtest.h>

#include "../support/ScarceMemory.h"
#include "../support/TemporaryFolder.h"
#include "workspace/WorkspaceDatabases.h"

TEST(ShortOfMemory, ADatabaseIsGivenBackAllTheSame)
{
    TemporaryFolder const folder;
    auto const path = folder.path / "workspace.sqlite3";
    WorkspaceDatabases databases;
    auto const save = [&](int allocations) {
        allocations_left = allocations;
        bool is_saved = false;
        try {
            // As the step of a job does.
            auto const database = std::make_unique<BorrowedDatabase>(databases.borrow(path).value());
            // OR IGNORE lets the same row be saved again in later rounds without a key conflict.
            is_saved = execute_batch(*database, "INSERT OR IGNORE INTO local_workspace VALUES (1, 'Кубок')").has_value();
        } catch (std::bad_alloc const&) {
        }
        allocations_left = INT_MAX;
        return is_saved;
    };
    // The unlimited save of round 3 shows that the attempt with 2 allocations left the database
    // usable.
    for (int allocations = 0; allocations < 12; ++allocations) {
        EXPECT_TRUE(save(INT_MAX)) << allocations;
        save(allocations);
    }
}
