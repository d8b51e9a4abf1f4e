/*
 * Makes, packs and opens the in-memory databases behind backups. For writing, the workspace is
 * copied, cleaned and checked, and the copy is serialized; for reading, the bytes are loaded,
 * checked, migrated if their schema is older, and checked again. is_backup_image guards both
 * directions, so a packed image meets the same size and header rules as one that is opened.
 */
#include "backup/BackupImage.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "database/WorkspaceTables.h"

namespace {

// Where the header of a database file says by which version of the format it is written and read: 1 with a rollback journal,
// 2 with a write-ahead log.
constexpr std::size_t write_version_offset = 18;
constexpr std::size_t read_version_offset = 19;
constexpr std::size_t file_header_size = 100;
constexpr std::string_view file_magic { "SQLite format 3\0", 16 };

DatabaseError refusal(int code, char const* why)
{
    return DatabaseError::engine_failure(code, why);
}

DatabaseResult<Connection> open_scratch_database()
{
    auto database = TRY(Connection::open_in_memory());
    // Foreign keys have to be switched on for each connection, and temporary data is kept in
    // memory rather than in files.
    TRY(execute_batch(database, "PRAGMA temp_store = MEMORY; PRAGMA trusted_schema = OFF; PRAGMA foreign_keys = ON"));
    return database;
}

bool is_backup_image(ByteView image)
{
    // The length is tested first because the two version bytes are then read by index.
    return image.size() >= file_header_size && image.size() <= greatest_backup_size && text_of(image).starts_with(file_magic)
        && image[write_version_offset] == 1 && image[read_version_offset] == 1;
}

Result<> clean(Connection& copy, CoordinatorClaims claims)
{
    auto transaction = TRY(Transaction::begin(copy));
    TRY(clear_tables_with(copy, claims == CoordinatorClaims::Keep ? WorkspaceTable::RoleRequest : WorkspaceTable::Role | WorkspaceTable::RoleRequest));
    TRY(transaction.commit());
    // VACUUM cannot run inside a transaction, so it follows the commit. It rebuilds the database
    // without the free pages where deleted rows could still be read.
    TRY(execute_batch(copy, "VACUUM"));
    return {};
}

}

WorkspaceError too_large_for_backup()
{
    return { ErrorCode::backup_writing_failed, "Соревнование слишком велико для резервной копии." };
}

Result<Connection> copy_for_backup(Connection& workspace, CoordinatorClaims claims)
{
    constexpr auto failure = ErrorCode::backup_writing_failed;

    // The size test and the copying share one read transaction, so the size tested is that of the
    // state that gets copied.
    auto reading = TRY(Transaction::begin_reading(workspace));
    // Held in 64 bits so that the product with the page size cannot overflow; 16384 pages of 4096
    // bytes are exactly 64 MiB and still pass.
    std::uint64_t page_count = TRY(read_pragma_value(workspace, "page_count", &Row::column_u32));
    auto page_size = TRY(read_pragma_value(workspace, "page_size", &Row::column_u32));
    if (page_count * page_size > greatest_backup_size)
        return fail(too_large_for_backup());

    auto copy = TRY_OR(open_scratch_database(), failure);
    // SQLite's backup cannot change the page size of a destination in memory, so it is set while
    // the copy is still empty.
    TRY_OR(execute_batch(copy, "PRAGMA page_size = " + std::to_string(page_size)), failure);
    TRY_OR(copy_database(workspace, copy), failure);
    TRY_OR(reading.commit(), failure);

    TRY_OR(clean(copy, claims), failure);
    TRY_OR(validate_backup_schema(copy), failure);
    return copy;
}

Result<Bytes> pack_backup_image(Connection& copy)
{
    sqlite3_int64 size = 0;
    // The caller owns the serialized memory and must release it with sqlite3_free. A null result
    // becomes an empty view, which is_backup_image refuses.
    std::unique_ptr<unsigned char, decltype(&sqlite3_free)> serialized { sqlite3_serialize(copy.handle(), "main", &size, 0), sqlite3_free };
    ByteView image { serialized.get(), serialized ? static_cast<std::size_t>(size) : 0 };
    if (image.size() > greatest_backup_size)
        return fail(too_large_for_backup());
    if (!is_backup_image(image))
        return fail(ErrorCode::backup_writing_failed);
    return Bytes(image.begin(), image.end());
}

DatabaseResult<Connection> open_backup_image(ByteView image, std::uint32_t oldest_version)
{
    if (!is_backup_image(image))
        return fail(refusal(SQLITE_NOTADB, "this is no image of a database"));
    auto database = TRY(open_scratch_database());
    // SQLite takes over this buffer and may resize it, so it must come from its own allocator.
    // With FREEONCLOSE it is freed even when sqlite3_deserialize fails, so the error path must not
    // free it again.
    auto* content = static_cast<unsigned char*>(sqlite3_malloc64(image.size()));
    if (!content)
        return fail(refusal(SQLITE_NOMEM, "there is no room for the image"));
    std::ranges::copy(image, content);
    auto size = static_cast<sqlite3_int64>(image.size());
    auto code = sqlite3_deserialize(database.handle(), "main", content, size, size, SQLITE_DESERIALIZE_FREEONCLOSE | SQLITE_DESERIALIZE_RESIZEABLE);
    if (code != SQLITE_OK)
        return fail(refusal(code, sqlite3_errstr(code)));

    auto version = TRY(validate_backup_schema(database));
    if (version < oldest_version)
        return fail(refusal(SQLITE_NOTADB, "the image is too old"));
    if (version < workspace_schema_version) {
        auto transaction = TRY(Transaction::begin(database));
        TRY(run_workspace_migrations(database, version, workspace_schema_version));
        TRY(transaction.commit());
        TRY(validate_backup_schema(database));
    }
    return database;
}

DatabaseResult<std::uint32_t> validate_backup_schema(Connection& database)
{
    auto version = TRY(check_workspace_schema(database));
    if (version < oldest_backup_version)
        return fail(refusal(SQLITE_NOTADB, "there are no backups of this version"));
    if (TRY(read_pragma_value(database, "quick_check", &Row::column_text)) != "ok")
        return fail(refusal(SQLITE_CORRUPT, "the database is damaged"));
    if (TRY(query_optional_row(database, "PRAGMA foreign_key_check", {}, &Row::column_text)))
        return fail(refusal(SQLITE_CORRUPT, "a row refers to nothing"));
    return version;
}

DatabaseResult<bool> has_lan_coordination_rows(Connection& database)
{
    return has_rows_with(database, WorkspaceTable::Role | WorkspaceTable::RoleRequest);
}
