#include <gtest/gtest.h>

// Of every fuzzer. What the tests' own helpers expect and do not find is a fault here too. Files lie in memory, where flushing costs
// nothing.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    GTEST_FLAG_SET(break_on_failure, true);
    setenv("TMPDIR", "/dev/shm", 1);
    return 0;
}
