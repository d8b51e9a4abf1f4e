#include "Program.h"

#include "support/HostOptions.h"

// The program with its window, for tests of the page that need a web service.
int main(int argument_count, char** arguments)
{
    auto const options = HostOptions::read(argument_count, arguments);
    return run_program(argument_count, arguments, options.data_folder, options.surroundings);
}
