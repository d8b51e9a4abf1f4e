/*
 * Turns a sketch into a package and opens that package again with the raw key before writing it,
 * so a roster that the program would refuse leaves no output file. A wrong number of arguments
 * ends with status 2, a later failure with status 1.
 */
#include <fstream>
#include <iterator>

#include <fmt/format.h>

#include "platform/Random.h"
#include "support/RosterMaker.h"

// trevalon-roster-maker SKETCH.json PACKAGE.trevalon
//
// Makes the package of a sketched roster under a new transfer code, and prints the code.
int main(int argument_count, char** arguments)
{
    if (argument_count != 3) {
        fmt::print(stderr, "usage: {} SKETCH.json PACKAGE.trevalon\n", arguments[0]);
        return 2;
    }
    std::ifstream file(arguments[1]);
    auto sketch = json::read<RosterSketch>(std::string(std::istreambuf_iterator(file), {}));
    if (!sketch) {
        fmt::print(stderr, "{}:{}:{}: {}\n", arguments[1], sketch.error().line, sketch.error().column, sketch.error().message);
        return 1;
    }

    Bytes32 key;
    if (!fill_with_random_bytes(key))
        return 1;
    auto code = encode_transfer_code(key);
    auto package = make_roster_package(make_roster(*sketch), code);
    if (auto check = open_desktop_roster_package(package, key); !check) {
        fmt::print(stderr, "{}: the program refuses this roster\n", arguments[1]);
        return 1;
    }
    if (!(std::ofstream(arguments[2]) << package << '\n').flush()) {
        fmt::print(stderr, "{}: cannot be written\n", arguments[2]);
        return 1;
    }
    // Comes after the flush, so the code reaches the standard output only once its package has
    // been written.
    fmt::print("{}\n", code);
}
