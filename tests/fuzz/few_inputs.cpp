#include <algorithm>
#include <cstdint>
#include <random>
#include <vector>

// In place of the fuzzing engine, which only clang has: a few inputs, always the same ones. So every run of the tests shows
// whether a fuzzer still does what it is for.

extern "C" int LLVMFuzzerInitialize(int*, char***);
extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const*, std::size_t);

int main(int argument_count, char** arguments)
{
    LLVMFuzzerInitialize(&argument_count, &arguments);
    std::minstd_rand random;
    for (std::size_t size = 0; size < 20; ++size) {
        std::vector<std::uint8_t> input(size);
        std::ranges::generate(input, [&] { return static_cast<std::uint8_t>(random()); });
        LLVMFuzzerTestOneInput(input.data(), input.size());
    }
}
