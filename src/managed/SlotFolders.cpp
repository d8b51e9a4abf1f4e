/*
 * Locates, locks and stages the folders of slots below one root, and loads a slot's roster.
 * find_managed_slot builds on managed_slot_folder, which may name a folder that does not exist,
 * and also requires the database. New slots are filled in a staging folder that is returned still
 * under its temporary name.
 */
#include "managed/SlotFolders.h"

#include "base/Hex.h"
#include "base/Uuid.h"
#include "database/WorkspaceTables.h"

namespace fs = std::filesystem;

static constexpr auto unavailable = ErrorCode::managed_access_unavailable;

fs::path managed_slots_in(fs::path const& root)
{
    return root / "slots";
}

Result<fs::path> managed_slot_folder(fs::path const& root, std::string_view slot_id)
{
    // The id is checked before it becomes part of a path, so text such as "../x" cannot lead out
    // of the slots folder.
    if (!Uuid::parse_canonical(slot_id) || !TRY_OR(inspect_folder(root), unavailable))
        return fail(ErrorCode::managed_access_denied);
    // Only a failed inspection matters here; its answer is dropped.
    TRY_OR(inspect_folder(managed_slots_in(root)), unavailable);
    return managed_slots_in(root) / slot_id;
}

Result<fs::path> find_managed_slot(fs::path const& root, std::string_view slot_id)
{
    auto folder = TRY(managed_slot_folder(root, slot_id));
    if (!TRY_OR(inspect_folder(folder), unavailable) || !TRY_OR(inspect_plain_file(workspace_database_in(folder)), unavailable))
        return fail(unavailable);
    return folder;
}

Result<FileLock> lock_managed_slot(fs::path const& slot_folder)
{
    auto lock = FileLock::acquire(slot_folder / "local.lock");
    // A held lock keeps its own error, so that callers can tell it from a file failure.
    if (!lock && lock.error() != ErrorCode::workspace_busy)
        return fail(unavailable);
    return lock;
}

Result<PendingFolder> stage_managed_slot(fs::path const& root, std::function<Result<>(fs::path const&)> const& fill)
{
    TRY_OR(ensure_folder(managed_slots_in(root)), unavailable);
    auto folder = TRY_OR(PendingFolder::create(managed_slots_in(root), "staging-"), unavailable);
    TRY(fill(workspace_database_in(folder.temporary_path())));
    return folder;
}

Result<PendingFolder> stage_managed_copy(fs::path const& root, Connection& workspace)
{
    auto const fill = [&](fs::path const& path) -> Result<> {
        auto copy = TRY(Connection::open(path));
        TRY(execute_batch(copy, "PRAGMA synchronous = FULL"));
        TRY(copy_database(workspace, copy));
        // The source workspace stays untouched: the personal tables are cleared in the copy, and
        // an error on the way returns before the commit.
        auto transaction = TRY(Transaction::begin(copy));
        TRY(clear_tables_with(copy, WorkspaceTable::Personal));
        TRY(transaction.commit());
        return {};
    };
    return TRY_OR(stage_managed_slot(root, fill), ErrorCode::backup_writing_failed);
}

Result<OpenRoster> load_granted_roster(Connection& workspace, OfflineGrant const& grant, Bytes32 const& roster_key)
{
    constexpr auto refusal = ErrorCode::managed_access_denied;
    auto const stored = TRY_OR(read_roster_import_digest(workspace), refusal);
    // Comparing digests first refuses another package's roster before roster_key is used at all.
    if (!stored || to_hex(stored->package_digest) != grant.package_sha256)
        return fail(refusal);
    auto open = TRY_OR(load_roster_import(workspace, roster_key), refusal);
    if (open.roster.competition.id != grant.competition_id)
        return fail(refusal);
    return open;
}
