#pragma once

#include <filesystem>

// The engine guards a database with record locks of the system. The usual ones belong to the process, and it loses all that
// it has on a file as soon as anything in it closes that file. A file dialogue does so when it looks into what it lists:
// another program then believes itself alone with the database and removes the journal that this one goes on writing to.
//
// These locks belong to the open file instead, and end with it or when the engine gives them back. To other programs they
// are like the usual ones.

// Makes the engine lock so. To be called each time before it opens a database, which it must not when this fails: the engine has no
// memory to start.
[[nodiscard]] bool lock_databases_by_open_file();

// Whether a database, or its companion -shm, is open in any program, this one included.
bool is_database_file_in_use(std::filesystem::path const&);
