#pragma once

#include <filesystem>

#include "database/Connection.h"
#include "json/Record.h"

// By which people tell two copies of one competition apart. The times of its files don't: a restore renews them.
struct CopyDates {
    std::string id; // of the copy
    // In seconds since 1970.
    std::optional<std::int64_t> last_entry_at; // that somebody made, also before the copy was here
    std::optional<std::int64_t> arrived_at; // on this computer, as far as that is known

    static json::Table const fields;
};

Result<CopyDates> read_copy_dates(Connection&, std::string const& id, std::filesystem::path const& database);
