/*
 * The example files must open as they are: the code is the first line of its text file, and the
 * result must equal the roster made from the JSON.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "support/RosterMaker.h"

static std::string example(std::string const& name)
{
    std::ifstream file(TEST_DATA "/../../examples/" + name);
    return { std::istreambuf_iterator(file), {} };
}

TEST(Example, OpensWithItsCode)
{
    auto code = example("weekend-code.txt");
    auto opened = open_desktop_roster_package(example("weekend.trevalon"), decode_transfer_code(code.substr(0, code.find('\n'))));
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->roster, make_roster(example("weekend.json")));
}
