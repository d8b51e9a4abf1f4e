#include "Program.h"

#include "platform/Folders.h"

int main(int argument_count, char** arguments)
{
    auto folder = data_folder();
    if (!folder)
        refuse_to_start("there is no folder for the data: neither XDG_DATA_HOME nor HOME names one that can be used");
    return run_program(argument_count, arguments, *folder);
}
