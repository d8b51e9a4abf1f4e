#pragma once

#include <filesystem>

#include "base/Result.h"

// The folder of everything that the program keeps for this user: local.trevalon.desktop in $XDG_DATA_HOME when that is
// an absolute path, else in ~/.local/share. Created for this user alone when it is missing.
Result<std::filesystem::path> data_folder();

// What this user keeps to himself, apart from the data: local.trevalon.keys in $XDG_CONFIG_HOME, or in ~/.config.
Result<std::filesystem::path> keys_folder();

// Asks the desktop to show a folder. The path must be absolute.
Result<> show_in_file_manager(std::filesystem::path const& folder);
