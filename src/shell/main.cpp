#include "Program.h"

#include "platform/Folders.h"

int main(int argument_count, char** arguments)
{
    auto const folder = data_folder();
    return run_program(argument_count, arguments, folder ? std::optional(*folder) : std::nullopt);
}
