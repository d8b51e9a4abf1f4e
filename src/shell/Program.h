#pragma once

#include "session/ApplicationState.h"

// Opens the window over what is in the folder, and answers the status of the process when it is closed. Where there is no
// folder for the data, it says so in a window and ends.
int run_program(int argument_count, char** arguments, std::optional<std::filesystem::path> const& data_folder, Surroundings = {});
