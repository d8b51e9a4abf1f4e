/*
 * Writes a competition on loan into a sealed backup file, and puts such a file back in the place
 * of its copy. Restoring takes two calls: the preview answers a confirmation, and the restore
 * reads everything again and goes on only if it arrives at the same one. Both go through
 * read_managed_backup, which takes the copy's lock, checks the operator and then opens the file.
 * Rights and secrets come from the authorization store, inside its update steps, while the
 * databases are copied, digested and staged between those steps.
 */
#include "managed/ManagedBackup.h"

#include <algorithm>

#include "backup/BackupImage.h"
#include "backup/DesktopBackup.h"
#include "base/Base64Url.h"
#include "managed/ContentDigest.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

static constexpr json::Field preview_fields[] {
    json::field<&ManagedRestorePreview::confirmation>("confirmation"),
    json::field<&ManagedRestorePreview::current_copy>("currentCopy"),
};
json::Table const ManagedRestorePreview::fields { "ManagedRestorePreview", json::closed, preview_fields };

namespace {

constexpr std::string_view tag = "TREVALON-MANAGED-WORKSPACE-BACKUP";
constexpr std::size_t greatest_header = 1024;

// 35 bytes: the 33 of the tag, then 0 and 1. They are compared as a whole, so a file with other
// values in the last two is refused like one with another tag.
Bytes magic()
{
    return join_bytes(tag, std::uint8_t { 0 }, std::uint8_t { 1 });
}

struct Header {
    std::string workspace_id;
    std::string package_sha256;
    Bytes32 salt {};

    static json::Table const fields;
};
constexpr json::Field header_fields[] {
    json::field<&Header::workspace_id, json::PlainString>("workspaceId"),
    json::field<&Header::package_sha256, json::PlainString>("packageSha256"),
    json::field<&Header::salt>("salt"),
};
json::Table const Header::fields { "Header", json::closed, header_fields };

Bytes32 installation_key(InstallationSecret const& secret)
{
    return secret.derive("trevalon.offline-workspace.archive-installation:1");
}

Bytes32 archive_key(Bytes32 const& installation_key, Bytes32 const& roster_key, Bytes32 const& salt, ByteView prefix)
{
    // The prefix contains the header, so a change to any of its bytes gives another key. The
    // random salt makes two backups of the same copy differ in their keys as well.
    return hkdf_sha256(roster_key, salt, join_bytes("trevalon.offline-workspace.archive-key:1", installation_key, prefix));
}

// Both views point into the file that was given to split, which must outlive them.
struct SplitFile {
    Header header;
    ByteView prefix;
    ByteView sealed;
};

std::optional<SplitFile> split(ByteView file)
{
    auto const beginning = magic();
    // Fewer than 37 bytes would leave nothing to read at offsets 35 and 36, where the length
    // stands.
    if (file.size() > greatest_backup_size || file.size() < beginning.size() + 2 || !text_of(file).starts_with(text_of(beginning)))
        return {};
    // The bytes 1 and 44 give 1 * 256 + 44 = 300. The prefix then has 37 + 300 = 337 bytes, and
    // the sealed image begins at offset 337.
    std::size_t const header_size = file[beginning.size()] << 8 | file[beginning.size() + 1];
    auto const rest = file.subspan(beginning.size() + 2);
    // A length beyond the end of the file must be refused before first and subspan cut the rest by
    // it.
    if (header_size > std::min(greatest_header, rest.size()))
        return {};
    auto header = json::read<Header>(text_of(rest.first(header_size)));
    if (!header)
        return {};
    return SplitFile { std::move(*header), file.first(file.size() - rest.size() + header_size), rest.subspan(header_size) };
}

Result<Connection> open_managed_backup(UnlockedSlot const& slot, Bytes32 const& installation_key, ByteView file)
{
    constexpr auto failure = ErrorCode::backup_invalid;
    auto const& grant = slot.access.grant;
    auto const parts = split(file);
    // These values can be read without a key and are mere claims until the sealed record has
    // opened with the prefix as its associated data.
    if (!parts || parts->header.workspace_id != grant.workspace_id || parts->header.package_sha256 != grant.package_sha256)
        return fail(failure);
    auto const key = archive_key(installation_key, slot.roster_key, parts->header.salt, parts->prefix);
    auto const image = TRY_OR(open_sealed_record(key, parts->prefix, parts->sealed), failure);
    auto backup = TRY_OR(open_backup_image(image), failure);
    if (TRY_OR(has_lan_coordination_rows(backup), failure))
        return fail(failure);
    // Both results are dropped, because loading is the test: the roster must fit the grant and the
    // summary must be readable before anybody gets the connection.
    TRY_OR(load_granted_roster(backup, grant, slot.roster_key), failure);
    TRY_OR(read_workspace_summary(backup), failure);
    return backup;
}

// A backup that could take the place of its copy. Nobody opens the copy meanwhile.
struct ReadBackup {
    std::optional<FileLock> lock; // none where the copy has lost its folder
    SlotAccess access;
    Connection workspace;
    ManagedRestorePreview preview;
};

// The lock travels in the result. A restore therefore holds it to its end, while a preview gives
// it up on return.
Result<ReadBackup> read_managed_backup(ManagedStorage const& storage, std::string_view slot_id, std::string_view operator_code, ByteView file)
{
    auto const folder = TRY(managed_slot_folder(storage.root(), slot_id));
    std::optional<FileLock> lock;
    if (TRY_OR(inspect_folder(folder), ErrorCode::managed_access_unavailable))
        lock.emplace(TRY(lock_managed_slot(folder)));

    Bytes32 key;
    // The installation's secret is at hand only within this step, so the key is derived here and
    // carried out through the variable above.
    auto unlocked = TRY(storage.store.update([&](Authorization& authorization) -> Result<UnlockedSlot> {
        auto unlocked = TRY(unlock_slot(authorization, storage.gates, slot_id, operator_code));
        TRY(unlocked.access.admit(SlotUse::Restore));
        key = installation_key(authorization.secret);
        return unlocked;
    }));
    auto workspace = TRY(open_managed_backup(unlocked, key, file));
    // A connection still kept for this copy is closed before the database is fingerprinted.
    storage.databases.close(workspace_database_in(folder));
    auto const current = TRY_OR(fingerprint_workspace(workspace_database_in(folder)), ErrorCode::managed_access_unavailable);
    // The backup's digest is computed only when there is a readable copy to hold it against.
    auto const comparison = !current.is_readable                                                   ? CurrentCopyComparison::Unavailable
        : current.digest == TRY_OR(digest_workspace_content(workspace), ErrorCode::backup_invalid) ? CurrentCopyComparison::Same
                                                                                                   : CurrentCopyComparison::Different;

    auto confirmation = TRY(storage.store.update([&](Authorization& authorization) -> Result<std::string> {
        auto const& slot = *TRY(authorization.find_slot(slot_id));
        auto const comparison_byte = static_cast<std::uint8_t>(comparison);
        // Everything the operator's decision rests on goes in: a renewed grant, a new receipt,
        // another file or other content in the copy each give another text. A slot without a
        // receipt counts with an empty one.
        return encode_base64url(authorization.secret.derive("trevalon.offline-workspace.restore-confirmation:1",
            { slot_id, slot.grant.signature, slot.receipt ? slot.receipt->signature : "", text_of(sha256(file)), text_of({ &comparison_byte, 1 }), text_of(current.digest) }));
    }));
    return ReadBackup { std::move(lock), std::move(unlocked.access), std::move(workspace), { std::move(confirmation), comparison } };
}

}

Result<SavedFileLocation> write_managed_backup(ManagedStorage const& storage, OpenManagedSlot const& open)
{
    constexpr auto failure = ErrorCode::backup_writing_failed;

    auto const key = TRY(storage.store.update([&](Authorization& authorization) -> Result<Bytes32> {
        // The access in the opened slot dates from its opening, so the rights are looked up anew.
        auto const access = TRY(find_unlocked_slot(authorization, storage.gates, open.access.grant, open.access.slot_id)).access;
        TRY(access.admit(SlotUse::Open));
        return installation_key(authorization.secret);
    }));
    // A database that has vanished must not be saved as an empty one.
    auto const path = workspace_database_in(open.folder);
    if (!TRY_OR(inspect_plain_file(path), failure))
        return fail(failure);
    auto workspace = TRY_OR(storage.databases.borrow(path), failure);
    auto copy = TRY(copy_for_backup(workspace, CoordinatorClaims::Drop));
    // What was just copied must be the competition that was lent.
    TRY_OR(load_granted_roster(copy, open.access.grant, open.roster.key), failure);

    Header header { open.access.grant.workspace_id, open.access.grant.package_sha256 };
    TRY_OR(fill_with_random_bytes(header.salt), ErrorCode::managed_access_unavailable);
    auto const header_text = json::write(header);
    auto const prefix = join_bytes(magic(), static_cast<std::uint16_t>(header_text.size()), header_text);
    auto const image = TRY(pack_backup_image(copy));
    // Checked before the prefix is used for a key, since its length field has only 16 bits and
    // split accepts no header above 1024 bytes.
    if (header_text.size() > greatest_header)
        return fail(failure);
    // The limit holds for the whole file, as it does in split, so that no backup is written which
    // could not be read back.
    if (prefix.size() + image.size() + seal_overhead > greatest_backup_size)
        return fail(too_large_for_backup());
    auto const sealed = TRY_OR(seal_record(archive_key(key, open.roster.key, header.salt, prefix), prefix, image), failure);
    // The file is published only once both parts are in it; a failed append returns before that.
    auto file = TRY(backup_files.create_file(open.folder, "trevalon-managed-", ".trevalon-managed-backup"));
    TRY(file.append(prefix));
    TRY(file.append(sealed));
    return file.publish();
}

Result<ManagedRestorePreview> preview_managed_restore(ManagedStorage const& storage, std::string_view slot_id, std::string_view operator_code, ByteView file)
{
    return TRY(read_managed_backup(storage, slot_id, operator_code, file)).preview;
}

Result<SlotAccess> restore_managed_backup(ManagedStorage const& storage, std::string_view slot_id, std::string_view operator_code, ByteView file, std::string_view confirmation)
{
    auto read = TRY(read_managed_backup(storage, slot_id, operator_code, file));
    // Nobody held the lock between the preview and this call, so the copy, its grant or the file
    // may have changed since.
    if (!equal_in_constant_time(bytes_of(read.preview.confirmation), bytes_of(confirmation)))
        return fail(ErrorCode::workspace_changed);
    auto folder = TRY(stage_managed_copy(storage.root(), read.workspace));
    return storage.store.update([&](Authorization& authorization) -> Result<SlotAccess> {
        // The store was free while the folder was being staged, so the grant and the right to
        // restore are checked once more.
        auto const current = TRY(find_unlocked_slot(authorization, storage.gates, read.access.grant, slot_id));
        TRY(current.access.admit(SlotUse::Restore));
        auto const id = TRY_OR(random_uuid(), ErrorCode::managed_access_unavailable).to_string();
        // The folder comes before the slot's new id: if publishing fails, the slot still names its
        // old folder.
        TRY_OR(folder.publish(id), ErrorCode::backup_writing_failed);
        current.slot.id = id;
        auto access = current.access;
        access.slot_id = id;
        return access;
    });
}
