#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "commands/CommandTable.h"

// The interface is compiled against the names of the commands that there are.
TEST(CommandTable, NamesAreKnownToTheInterface)
{
    auto const* path = TEST_DATA "/../../ui/src/client/commandNames.ts";
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    if (text.str() != all_commands().typescript()) {
        std::ofstream(path) << all_commands().typescript();
        FAIL() << path << " was out of date. It has been written anew and wants to be committed.";
    }
}
