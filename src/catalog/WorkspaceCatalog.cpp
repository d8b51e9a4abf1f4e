/*
 * Finds, opens and fills the workspaces below a data folder. A slot is either the data folder
 * itself, under a fixed id, or a folder in "workspaces" named by a canonical identifier. Listing
 * and matching read the databases without changing them and get past a slot that fails, while
 * opening and importing borrow connections from WorkspaceDatabases. An import checks the package,
 * takes the catalog lock and then picks an existing slot or stages a new one, which gets its final
 * name only when it is filled.
 */
#include "catalog/WorkspaceCatalog.h"

#include <algorithm>

#include "base/Uuid.h"
#include "database/WorkspaceDatabase.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

namespace fs = std::filesystem;

static constexpr json::Field summary_fields[] {
    json::field<&WorkspaceSlotSummary::id>("id"),
    json::field<&WorkspaceSlotSummary::roster_imported>("rosterImported"),
    json::field<&WorkspaceSlotSummary::unavailable>("unavailable").or_default().left_out(),
};
json::Table const WorkspaceSlotSummary::fields { "WorkspaceSlotSummary", json::closed, summary_fields };

static constexpr json::Field match_fields[] {
    json::field<&WorkspaceSlotMatch::id>("id"),
    json::field<&WorkspaceSlotMatch::name>("name"),
    json::field<&WorkspaceSlotMatch::starts_on>("startsOn"),
    json::field<&WorkspaceSlotMatch::ends_on>("endsOn"),
};
json::Table const WorkspaceSlotMatch::fields { "WorkspaceSlotMatch", json::closed, match_fields };

namespace {

// The id of the workspace that lies directly in the data folder. It is no identifier, so it can't
// collide with a folder's name.
constexpr std::string_view legacy_slot = "legacy";

fs::path slots_folder(fs::path const& data_folder)
{
    return data_folder / "workspaces";
}

// Whether the folder holds a workspace. Without its database it does not, whatever else lies there.
Result<bool> inspect_workspace_files(fs::path const& folder)
{
    if (!TRY(inspect_plain_file(workspace_database_in(folder))))
        return false;
    // Only a failure of these inspections counts. The files accompany the database at times, so
    // their absence is fine. The suffix is joined to the file name itself, without a separator.
    for (auto const* suffix : { "-wal", "-shm", "-journal" })
        TRY(inspect_plain_file(workspace_database_in(folder) += suffix));
    return true;
}

// What a killed program saved last stands in the journal.
fs::file_time_type find_last_save(fs::path const& folder)
{
    std::error_code error;
    auto const database = workspace_database_in(folder);
    // For a missing journal file_size returns the greatest value, which is above 0, so the error
    // has to be asked as well. A journal that is there but empty holds no save, and the database's
    // own time counts.
    auto const has_journal = fs::file_size(journal_of(database), error) > 0 && !error;
    // If this fails too, the time is the earliest possible one, and the slot loses against other
    // copies.
    return fs::last_write_time(has_journal ? journal_of(database) : database, error);
}

Result<std::vector<std::string>> list_slot_ids(fs::path const& data_folder)
{
    std::vector<std::string> ids;
    if (!TRY(inspect_folder(data_folder)))
        return ids;
    if (TRY(inspect_folder(slots_folder(data_folder)))) {
        std::error_code error;
        fs::directory_iterator entry(slots_folder(data_folder), error);
        // Advanced with an error code because ++ would throw. A failure ends the loop, and the
        // check behind it keeps a partial list from passing for a complete one.
        for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
            // Other names are passed over, among them the catalog lock and the staging folders of
            // slots not yet finished.
            if (auto name = entry->path().filename().native(); Uuid::parse_canonical(name))
                ids.push_back(std::move(name));
        }
        if (error)
            return fail(ErrorCode::storage_unavailable);
        // A directory is listed in no particular order. Sorting comes before the fixed id is put
        // at the front, where it stays.
        std::ranges::sort(ids);
    }
    // A fault there shows up again when the slot is used.
    if (inspect_workspace_files(data_folder).value_or(true))
        ids.emplace(ids.begin(), legacy_slot);
    return ids;
}

// Neither creates nor migrates anything. Nothing when the folder holds no workspace.
Result<std::optional<Connection>> open_slot_database_read_only(fs::path const& folder)
{
    if (!TRY(inspect_workspace_files(folder)))
        return std::nullopt;
    return TRY(open_workspace_database_read_only(workspace_database_in(folder)));
}

// As it is made by default, it stands for a slot without a workspace.
struct SlotContent {
    fs::file_time_type last_save;
    CopyDates dates;
    bool has_workspace { false };
    std::optional<RosterIdentity> roster;
};

Result<SlotContent> read_slot(fs::path const& data_folder, std::string const& id)
{
    // Not passed on at once, because one failure has a meaning here: the folder exists without a
    // database, or vanished since it was listed. Other failures leave through the TRY below.
    auto folder = resolve_workspace_slot(data_folder, id);
    if (!folder && folder.error() == ErrorCode::workspace_changed)
        return SlotContent {}; // a folder without a database
    SlotContent content { .last_save = find_last_save(TRY(folder)) };
    auto database = TRY(open_slot_database_read_only(*folder));
    if (!database)
        return SlotContent {};

    // Held to the end, so that the version, the roster and the dates come from one state of the
    // database.
    auto reading = TRY(Transaction::begin_reading(*database));
    auto version = TRY(read_workspace_schema_version(*database));
    // Each query waits for the schema version it needs. At version 0 there is no workspace to
    // report, at version 1 a workspace but no roster.
    if (version >= 1)
        content.has_workspace = TRY(query_one_row(*database, "SELECT EXISTS(SELECT 1 FROM local_workspace WHERE id = 1)", {}, &Row::column_flag));
    if (version >= 2)
        content.roster = TRY(read_roster_import_digest(*database));
    content.dates = TRY(read_copy_dates(*database, id, workspace_database_in(*folder)));
    return content;
}

// Nothing when no roster of the slot can open with the key.
Result<std::optional<WorkspaceSlotMatch>> match_slot(fs::path const& data_folder, std::string const& id, Bytes32 const& roster_key)
{
    auto database = TRY(open_slot_database_read_only(TRY(resolve_workspace_slot(data_folder, id))));
    if (!database)
        return std::nullopt;
    auto reading = TRY(Transaction::begin_reading(*database));
    if (TRY(read_workspace_schema_version(*database)) < 2)
        return std::nullopt;
    // Cheap checks of the stored shape before the package is opened with the key: a package within
    // the size limit, a digest of 32 bytes, a competition id of 36 characters, and a workspace row
    // that it belongs to.
    auto is_candidate = TRY(query_one_row(*database,
        "SELECT EXISTS(SELECT 1 FROM local_roster_import JOIN local_workspace ON local_workspace.id = workspace_id"
        " WHERE workspace_id = 1 AND typeof(encrypted_package) = 'blob' AND length(encrypted_package) BETWEEN 1 AND ?1"
        " AND typeof(package_digest) = 'blob' AND length(package_digest) = 32"
        " AND typeof(competition_id) = 'text' AND length(competition_id) = 36)",
        { greatest_package_size }, &Row::column_flag));
    if (!is_candidate)
        return std::nullopt;
    auto opened = TRY(load_roster_import(*database, roster_key));
    auto const& competition = opened.roster.competition;
    return WorkspaceSlotMatch { id, competition.name, competition.starts_on, competition.ends_on };
}

}

Result<std::vector<WorkspaceSlotSummary>> list_workspace_slots(fs::path const& data_folder)
{
    std::vector<WorkspaceSlotSummary> slots;
    for (auto& id : TRY(list_slot_ids(data_folder))) {
        auto content = read_slot(data_folder, id);
        // A slot that can't be read stays in the list, marked, so that it doesn't silently
        // disappear. One that reads well but has no workspace is left out.
        if (!content)
            slots.push_back({ .id = std::move(id), .unavailable = true });
        else if (content->has_workspace)
            slots.push_back({ .id = std::move(id), .roster_imported = content->roster.has_value() });
    }
    return slots;
}

Result<std::vector<CopyDates>> list_copy_dates(fs::path const& data_folder)
{
    std::vector<CopyDates> dates;
    for (auto const& id : TRY(list_slot_ids(data_folder))) {
        // Here an unreadable slot is skipped, since it has no dates to give.
        if (auto content = read_slot(data_folder, id); content && content->has_workspace)
            dates.push_back(std::move(content->dates));
    }
    return dates;
}

Result<std::vector<WorkspaceSlotMatch>> find_workspace_slots_by_code(fs::path const& data_folder, std::string_view transfer_code)
{
    auto const key = decode_transfer_code(transfer_code);
    if (!key)
        return fail(ErrorCode::invalid_transfer_code);
    std::vector<WorkspaceSlotMatch> matches;
    for (auto const& id : TRY(list_slot_ids(data_folder))) {
        // The outer test is for success, the inner one for a match. A slot that fails counts as no
        // match, so a well-formed code that opens nothing gives an empty list and no error.
        if (auto match = match_slot(data_folder, id, *key); match && *match)
            matches.push_back(std::move(**match));
    }
    return matches;
}

Result<fs::path> resolve_workspace_slot(fs::path const& data_folder, std::string_view id)
{
    bool has_data_folder = TRY(inspect_folder(data_folder));
    // This id resolves to the data folder even when no database or folder is there yet, so callers
    // must check for the database themselves. Only a failed inspection is reported.
    if (id == legacy_slot) {
        if (has_data_folder)
            TRY(inspect_workspace_files(data_folder));
        return data_folder;
    }
    // The id is checked before it becomes part of a path, so a text with separators or dots never
    // gets that far.
    if (!has_data_folder || !Uuid::parse_canonical(id) || !TRY(inspect_folder(slots_folder(data_folder))))
        return fail(ErrorCode::workspace_changed);
    auto folder = slots_folder(data_folder) / id;
    if (!TRY(inspect_folder(folder)) || !TRY(inspect_workspace_files(folder)))
        return fail(ErrorCode::workspace_changed);
    return folder;
}

Result<OpenedWorkspaceSlot> open_workspace_slot(WorkspaceDatabases& databases, fs::path const& data_folder, std::string const& id, std::string_view transfer_code)
{
    auto folder = TRY(resolve_workspace_slot(data_folder, id));
    // Needed for the fixed id, which resolves without a database; for the others
    // resolve_workspace_slot has already looked.
    if (!TRY(inspect_plain_file(workspace_database_in(folder))))
        return fail(ErrorCode::workspace_changed);
    auto database = TRY(databases.borrow(workspace_database_in(folder)));
    auto roster = TRY(load_roster_import(database, decode_transfer_code(transfer_code)));
    auto status = TRY(read_workspace_summary(database));
    return OpenedWorkspaceSlot { id, std::move(roster), std::move(status) };
}

Result<OpenedWorkspaceSlot> import_workspace_slot(WorkspaceDatabases& databases, fs::path const& data_folder, std::string_view package, std::string_view transfer_code)
{
    // Done before the lock and the folders, so a wrong code or a damaged package leaves nothing
    // behind.
    auto opened = TRY(open_desktop_roster_package(package, decode_transfer_code(transfer_code)));
    auto digest = sha256(bytes_of(package));
    // Held until the function returns, so that two imports can't both find no copy and each create
    // one.
    auto lock = TRY(acquire_catalog_lock(data_folder));

    // Called at most once, since it moves the opened roster out, and only after the database has
    // stored it.
    auto store_in = [&](std::string_view id) -> Result<OpenedWorkspaceSlot> {
        auto database = TRY(databases.borrow(workspace_database_in(TRY(resolve_workspace_slot(data_folder, id)))));
        auto status = TRY(store_roster_import(database, package, opened.roster));
        return OpenedWorkspaceSlot { std::string(id), std::move(opened), status };
    };
    // Compared from left to right: the last entry, then the last save, then the id. A copy without
    // entries ranks below one with any, and of two with entries at 100 and 200 the second wins.
    std::optional<std::tuple<std::optional<std::int64_t>, fs::file_time_type, std::string>> latest_copy;
    bool has_competition = false;
    bool is_legacy_slot_free = false;
    for (auto const& id : TRY(list_slot_ids(data_folder))) {
        auto content = read_slot(data_folder, id);
        if (!content)
            continue;
        if (!content->roster) {
            is_legacy_slot_free |= content->has_workspace && id == legacy_slot;
        } else if (content->roster->is_of_competition(opened.roster)) {
            has_competition = true;
            if (std::ranges::equal(content->roster->package_digest, digest))
                latest_copy = std::max(latest_copy, { { content->dates.last_entry_at, content->last_save, id } });
        }
    }
    // Asked before the conflict: the same package again leads back to its latest copy, even if
    // another slot holds a different package of that competition.
    if (latest_copy)
        return store_in(std::get<std::string>(*latest_copy));
    if (has_competition)
        return fail(ErrorCode::roster_conflict);
    if (is_legacy_slot_free)
        return store_in(legacy_slot);
    return create_staged_slot(databases, data_folder, [&](Connection& database) -> Result<std::pair<OpenRoster, WorkspaceSummary>> {
        auto status = TRY(store_roster_import(database, package, opened.roster));
        return std::pair(std::move(opened), status);
    });
}

Result<FileLock> acquire_catalog_lock(fs::path const& data_folder)
{
    // The lock file lies in the slots folder, so both folders must exist first.
    TRY(ensure_folder(data_folder));
    TRY(ensure_folder(slots_folder(data_folder)));
    return FileLock::acquire(slots_folder(data_folder) / ".catalog.lock");
}

Result<OpenedWorkspaceSlot> create_staged_slot(WorkspaceDatabases& databases, fs::path const& data_folder, FillSlot const& fill)
{
    auto staging = TRY(PendingFolder::create(slots_folder(data_folder), ".staging-"));
    auto const path = workspace_database_in(staging.temporary_path());
    // A function of its own, so that the borrowed connection is gone before the database is closed
    // below.
    auto fill_database = [&]() -> Result<std::pair<OpenRoster, WorkspaceSummary>> {
        auto database = TRY(databases.borrow(path));
        return fill(database);
    };
    auto filled = fill_database();
    // Closed on success and failure alike, before the folder is published or given up. Only then
    // is the result of the filling looked at.
    databases.close(path);
    auto [roster, status] = TRY(std::move(filled));
    // The slot becomes visible to list_slot_ids with this name, and by then it is completely
    // filled.
    auto id = TRY(random_uuid()).to_string();
    TRY(staging.publish(id));
    return OpenedWorkspaceSlot { id, std::move(roster), std::move(status) };
}
