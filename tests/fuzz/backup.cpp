#include "Changes.h"
#include "backup/BackupImage.h"
#include "backup/DesktopBackup.h"
#include "platform/Sealing.h"
#include "support/RosterMaker.h"

// Whoever has the transfer code can seal any image. Whatever the image, restoring it ends with a whole workspace or an
// error, and an error leaves the workspace empty.
//
// The first byte of the input says what follows it: an image, or changes of a good one.

static Connection create_workspace()
{
    auto database = Connection::open_in_memory().value();
    // Small pages: more of the changes hit something.
    check(execute_batch(database, "PRAGMA page_size = 512; PRAGMA foreign_keys = ON").has_value());
    check(run_workspace_migrations(database, 0, workspace_schema_version).has_value());
    return database;
}

static Bytes make_good_image()
{
    auto database = create_workspace();
    auto package = make_roster_package(make_roster(R"({ "programs": [{ "name": "Езда" }] })"), any_code);
    check(store_roster_import(database, package, open_desktop_roster_package(package, any_key)->roster).has_value());
    check(execute_batch(database,
        "INSERT INTO local_draw_revision SELECT 1, package_digest, printf('%036d', 7), 1, randomblob(40), 100 FROM local_roster_import;"
        "INSERT INTO local_result_setup SELECT 1, package_digest, printf('%036d', 7), 1, randomblob(900), 100 FROM local_roster_import;"
        "INSERT INTO local_result_revision SELECT 1, package_digest, printf('%036d', 7), printf('%036d', 8), 1, randomblob(40), 100 FROM local_roster_import")
              .has_value());
    auto copy = copy_for_backup(database, CoordinatorClaims::Keep).value();
    return pack_backup_image(copy).value();
}

static Bytes image_from(ByteView input)
{
    static Bytes const good_image = make_good_image();
    if (input.empty() || input[0] % 2 == 1)
        return Bytes(input.begin() + !input.empty(), input.end());
    auto image = good_image;
    Changes changes(input.subspan(1));
    change_bytes(image, changes);
    return image;
}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    static Connection workspace = create_workspace();

    auto sealed = seal_record(any_key, bytes_of("trevalon.desktop-backup:1"), image_from({ data, size })).value();
    auto file = join_bytes("TREVALON-BACKUP", std::uint8_t { 0 }, std::uint8_t { 1 }, sealed);
    if (restore_desktop_backup_file(workspace, file, any_key, DesktopBackupKind::Workspace)) {
        check(read_pragma_value(workspace, "integrity_check", &Row::column_text) == "ok");
        workspace = create_workspace();
    } else {
        check(workspace_holds_rows(workspace) == false);
    }
    return 0;
}
