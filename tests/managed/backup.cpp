/*
 * Checks that a backup of a managed slot can be written, previewed and restored, and when each of
 * these is refused. A backup is written from an open slot, while a restore needs the slot closed
 * and the confirmation from a preview of its present state. Restoring puts a new slot in place of
 * the old one. The helpers reach into the slot's database directly, so tests can alter or count
 * rows without opening the slot.
 */
#include <fstream>

#include "ManagedTest.h"

namespace fs = std::filesystem;

class ManagedBackup : public ManagedTest {
protected:
    Bytes back_up(OpenManagedSlot const& open)
    {
        // Writing reports only where the file went, so it is read back from there, up to 64 MiB.
        auto const saved = write_managed_backup(storage, open).value();
        return read_file(fs::path(saved.directory) / saved.filename, 64 << 20).value();
    }

    // What the copy on this computer holds, apart from its roster.
    void log(std::string const& slot_id, std::string const& change)
    {
        auto database = open_workspace_database(workspace_database_in(storage.root() / "slots" / slot_id)).value();
        ASSERT_TRUE(execute_batch(database, change));
    }

    std::int64_t count(std::string const& slot_id, std::string const& table)
    {
        auto database = open_workspace_database(workspace_database_in(storage.root() / "slots" / slot_id)).value();
        return query_one_row(database, "SELECT count(*) FROM " + table, {}, &Row::column_i64).value();
    }
};

TEST_F(ManagedBackup, TakesThePlaceOfItsCopy)
{
    // The printf pads with zeros to 36 characters, the length of a written UUID.
    constexpr auto replica = "INSERT INTO local_score_replica VALUES (1, printf('%036d', 1))";
    auto const slot = install("Кубок").slot_id;
    log(slot, replica);
    auto file = back_up(open_managed_slot(storage, slot, code).value());
    // The length is given because the text contains a zero byte: 33 letters and hyphens, the zero
    // and a one make 35.
    EXPECT_TRUE(text_of(file).starts_with(std::string("TREVALON-MANAGED-WORKSPACE-BACKUP\0\1", 35)));

    auto const preview = preview_managed_restore(storage, slot, code, file).value();
    EXPECT_EQ(preview.current_copy, CurrentCopyComparison::Same);
    log(slot, "UPDATE local_workspace SET name = 'Другое'");
    // The name was changed after the preview, so its confirmation no longer fits and nothing is
    // replaced.
    EXPECT_EQ(restore_managed_backup(storage, slot, code, file, preview.confirmation).error(), ErrorCode::workspace_changed);
    auto const second_preview = preview_managed_restore(storage, slot, code, file).value();
    EXPECT_EQ(second_preview.current_copy, CurrentCopyComparison::Different);
    {
        // The open slot lives only in this block. While it does, even a fitting confirmation is
        // refused, and the restore after the block needs it gone.
        auto const open = open_managed_slot(storage, slot, code).value();
        EXPECT_EQ(restore_managed_backup(storage, slot, code, file, second_preview.confirmation).error(), ErrorCode::workspace_busy);
    }
    auto const restored = restore_managed_backup(storage, slot, code, file, second_preview.confirmation).value();
    EXPECT_NE(restored.slot_id, slot);
    auto const entries = list_managed_slots(storage).value();
    ASSERT_EQ(entries.size(), 1);
    EXPECT_EQ(entries[0].id, restored.slot_id);
    // The name is the one from before the update, which shows that the contents come from the
    // file.
    EXPECT_EQ(open_managed_slot(storage, restored.slot_id, code)->status.workspace->name, "Локальный состав");
    // The restored copy logs its marks under a name of its own.
    EXPECT_EQ(count(slot, "local_score_replica"), 1);
    // The row was in the database when the backup was made, so the restore must have removed it.
    // The old folder keeps its row though its slot is no longer listed.
    EXPECT_EQ(count(restored.slot_id, "local_score_replica"), 0);

    // It also helps where the copy is damaged, or gone.
    auto const folder = storage.root() / "slots" / restored.slot_id;
    std::ofstream(folder / "workspace.sqlite3") << "no database";
    // The file was made from the first slot, yet it opens for the slot that took its place. A
    // database that can't be read changes only the comparison, and the preview still succeeds.
    EXPECT_EQ(preview_managed_restore(storage, restored.slot_id, code, file)->current_copy, CurrentCopyComparison::Unavailable);
    fs::remove_all(folder);
    auto const last_preview = preview_managed_restore(storage, restored.slot_id, code, file).value();
    EXPECT_EQ(last_preview.current_copy, CurrentCopyComparison::Unavailable);
    auto const again = restore_managed_backup(storage, restored.slot_id, code, file, last_preview.confirmation);
    ASSERT_TRUE(again);
    EXPECT_TRUE(open_managed_slot(storage, again->slot_id, code));
}

// Both slots share one operator code, so the code alone does not decide whether a file fits.
TEST_F(ManagedBackup, OpensForItsCopyAlone)
{
    auto const slot = install("Кубок").slot_id;
    auto const other = install("Финал").slot_id;
    auto const file = back_up(open_managed_slot(storage, slot, code).value());
    EXPECT_EQ(preview_managed_restore(storage, other, code, file).error(), ErrorCode::backup_invalid);
    EXPECT_EQ(preview_managed_restore(storage, slot, "BBCD-EFGH-2345-6789", file).error(), ErrorCode::managed_operator_code_invalid);
    // Positions 0 and 34 are the first and last byte of the 35-byte opening, the others lie behind
    // it. Flipping one bit in any of them spoils the file.
    for (std::size_t position : { std::size_t { 0 }, std::size_t { 34 }, std::size_t { 36 }, std::size_t { 60 }, std::size_t { 200 }, file.size() - 1 }) {
        auto damaged = file;
        damaged[position] ^= 1;
        EXPECT_EQ(preview_managed_restore(storage, slot, code, damaged).error(), ErrorCode::backup_invalid) << position;
    }
    // Size 0 is an empty file, and 36 is one byte more than the opening.
    for (std::size_t size : { 0, 36, 37, 100, 400 })
        EXPECT_EQ(preview_managed_restore(storage, slot, code, ByteView(file).first(size)).error(), ErrorCode::backup_invalid) << size;

    // Nobody who has lost the right can go back to an earlier state, but it can still be saved for whoever gets it.
    auto const open = open_managed_slot(storage, slot, code).value();
    auto const asked = StatusQuestion::about(open.access).value();
    // The slot is open here, so its lock is already held.
    ASSERT_TRUE(store_status_receipt(storage, asked, answer(asked, 2, Handoff::Pending), SlotLock::Held));
    EXPECT_FALSE(back_up(open).empty());
    clock.pass(std::chrono::hours(24));
    // The grant's 24 hours are over, but the pending handoff still allows saving. Without one the
    // same wait ends in managed_grant_expired, as the next test shows.
    EXPECT_FALSE(back_up(open).empty());
}

TEST_F(ManagedBackup, NeedsACopyAndTheRightToIt)
{
    auto const open = open_managed_slot(storage, install("Кубок").slot_id, code).value();
    ASSERT_TRUE(write_managed_backup(storage, open));
    fs::rename(open.folder / "workspace.sqlite3", open.folder / "moved");
    EXPECT_EQ(write_managed_backup(storage, open).error(), ErrorCode::backup_writing_failed);
    clock.pass(std::chrono::hours(24));
    // The database is still missing, yet the expired grant is what gets reported, so the right is
    // checked first.
    EXPECT_EQ(write_managed_backup(storage, open).error(), ErrorCode::managed_grant_expired);
}
