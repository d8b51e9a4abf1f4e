#pragma once

#include "session/ApplicationState.h"

// Opens the window over what is in the folder, and answers the status of the process when it is closed.
int run_program(int argument_count, char** arguments, std::filesystem::path const& data_folder, Surroundings = {});

// Ends the process, which has not opened its window yet.
[[noreturn]] void refuse_to_start(char const* reason);
