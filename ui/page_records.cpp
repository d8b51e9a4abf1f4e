// page-records FILE: writes the commands and records of the program for the page, unless the file has them.
#include <fstream>
#include <iostream>
#include <sstream>

#include "commands/CommandTable.h"

int main(int, char** arguments)
{
    auto const* path = arguments[1];
    auto const records = all_commands().typescript();
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    if (text.str() == records)
        return 0;
    if (!(std::ofstream(path) << records).flush()) {
        std::cerr << path << " is out of date and cannot be written.\n";
        return 1;
    }
    std::cerr << path << " was out of date. It has been written anew and wants to be committed.\n";
    return 0;
}
