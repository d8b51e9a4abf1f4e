/*
 * Keeps a workspace's roster package in the row of local_roster_import with workspace_id 1 and
 * reads it back. Storing compares the new package with that row inside one transaction, then
 * inserts it, accepts an identical one or fails. Reading the package recomputes its SHA-256
 * against the stored digest, and loading goes on to open it with the key and compare the
 * competition identifiers.
 */
#include "roster/RosterStore.h"

#include <strings.h>

#include <algorithm>

#include "base/Text.h"
#include "database/Query.h"
#include "platform/Sealing.h"

static constexpr json::Field status_fields[] {
    json::field<&WorkspaceRosterStatus::status>("status"),
    json::field<&WorkspaceRosterStatus::roster>("roster"),
};
json::Table const WorkspaceRosterStatus::fields { "WorkspaceRosterStatus", json::closed, status_fields };

bool RosterIdentity::is_of_competition(DesktopRoster const& roster) const
{
    // Letter case is ignored, so "ab-1F" and "AB-1f" name the same competition.
    return strcasecmp(competition_id.c_str(), roster.competition.id.c_str()) == 0;
}

static Result<> insert_package(Connection& connection, std::string_view package, Bytes32 const& digest, DesktopRoster const& roster)
{
    TRY(insert_workspace_rows(connection, "Локальный состав"));
    TRY(execute_statement_with_params(connection,
        "INSERT INTO local_roster_import (workspace_id, competition_id, encrypted_package, package_digest) VALUES (1, ?1, ?2, ?3)",
        { roster.competition.id, bytes_of(package), digest }));
    return {};
}

Result<WorkspaceSummary> store_roster_import(Connection& connection, std::string_view package, DesktopRoster const& roster)
{
    struct Stored {
        RosterIdentity identity;
        // The database compares the bytes and returns only the answer, so a package of several
        // megabytes is not copied out for it.
        bool is_same_package;
    };

    auto digest = sha256(bytes_of(package));
    auto transaction = TRY(Transaction::begin(connection));
    auto stored = TRY(query_optional_row(connection,
        "SELECT competition_id, package_digest, encrypted_package = ?1 FROM local_roster_import WHERE workspace_id = 1",
        { bytes_of(package) },
        [](Row const& row) { return Stored { { row.column_text(0), row.column_bytes(1) }, row.column_flag(2) }; }));
    // The tests go from coarse to fine, and their order decides the error. Another competition is
    // told first, and another digest within the same competition is a conflict. If the digests
    // agree but the bytes do not, the stored package no longer matches its own digest, which
    // counts as a storage failure.
    if (!stored)
        TRY(insert_package(connection, package, digest, roster));
    else if (!stored->identity.is_of_competition(roster))
        return fail(ErrorCode::roster_different_competition);
    else if (!std::ranges::equal(stored->identity.package_digest, digest))
        return fail(ErrorCode::roster_conflict);
    else if (!stored->is_same_package)
        return fail(ErrorCode::storage_unavailable);
    // Read before the commit, so the summary shows the row just inserted, and a failure to read it
    // leaves the import uncommitted.
    auto status = TRY(read_workspace_summary(connection));
    TRY(transaction.commit());
    return status;
}

struct StoredPackage {
    RosterIdentity identity;
    Bytes package;
};

static Result<StoredPackage> read_stored_package(Connection& connection)
{
    auto stored = TRY(query_optional_row(connection,
        "SELECT competition_id, package_digest, encrypted_package FROM local_roster_import WHERE workspace_id = 1", {},
        [](Row const& row) { return StoredPackage { { row.column_text(0), row.column_bytes(1) }, row.column_bytes(2) }; }));
    if (!stored)
        return fail(ErrorCode::roster_not_imported);
    // The digest vouches for the bytes. The UTF-8 test is there because both callers go on to use
    // them as text.
    if (!std::ranges::equal(stored->identity.package_digest, sha256(stored->package)) || !is_valid_utf8(text_of(stored->package)))
        return fail(ErrorCode::storage_unavailable);
    return std::move(*stored);
}

Result<std::string> read_roster_package(Connection& connection)
{
    return std::string(text_of(TRY(read_stored_package(connection)).package));
}

Result<OpenRoster> load_roster_import(Connection& connection, std::optional<Bytes32> const& key)
{
    auto const stored = TRY(read_stored_package(connection));
    auto opened = TRY(open_desktop_roster_package(text_of(stored.package), key));
    // The competition_id column lies outside the package and its digest, so only the opened roster
    // can show whether the two belong together.
    if (!stored.identity.is_of_competition(opened.roster))
        return fail(ErrorCode::storage_unavailable);
    return opened;
}

DatabaseResult<std::optional<RosterIdentity>> read_roster_import_digest(Connection& connection)
{
    // Leaves the package in the database and recomputes no digest. Without a row the answer is an
    // empty optional, not roster_not_imported.
    return query_optional_row(connection, "SELECT competition_id, package_digest FROM local_roster_import WHERE workspace_id = 1", {},
        [](Row const& row) { return RosterIdentity { row.column_text(0), row.column_bytes(1) }; });
}
