/*
 * Puts together the dates of a copy from two sources: the last entry is looked up through the open
 * connection, the arrival is the creation time of the database file itself.
 */
#include "workspace/CopyDates.h"

#include "database/WorkspaceTables.h"
#include "platform/Files.h"

static constexpr json::Field date_fields[] {
    json::field<&CopyDates::id>("id"),
    json::field<&CopyDates::last_entry_at>("lastEntryAt"),
    json::field<&CopyDates::arrived_at>("arrivedAt"),
};
json::Table const CopyDates::fields { "CopyDates", json::closed, date_fields };

Result<CopyDates> read_copy_dates(Connection& connection, std::string const& id, std::filesystem::path const& database)
{
    auto const last_entry = TRY(find_last_entry(connection));
    return CopyDates { id, last_entry, find_creation_time(database) };
}
