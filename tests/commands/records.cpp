/*
 * Compares the TypeScript generated from the command table with the copy in the interface's
 * sources, and rewrites that copy when the two differ.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "commands/CommandTable.h"

// The interface is compiled against the commands that there are and their records.
TEST(CommandTable, IsKnownToTheInterface)
{
    auto const* path = TEST_DATA "/../../ui/src/client/records.ts";
    std::ifstream file(path);
    ASSERT_TRUE(file) << path << " cannot be found from here. Run this test with ctest.";
    std::stringstream text;
    text << file.rdbuf();
    if (text.str() != all_commands().typescript()) {
        ASSERT_TRUE((std::ofstream(path) << all_commands().typescript()).flush()) << path << " is out of date and cannot be written.";
        // A rewrite still counts as a failure; the next run finds equal text and passes.
        FAIL() << path << " was out of date. It has been written anew and wants to be committed.";
    }
}
