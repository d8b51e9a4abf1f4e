/*
 * Reduces a workspace to one SHA-256 value that does not depend on how SQLite has laid it out. The
 * file is first tried as a database: its counted tables are taken in order of name and their rows
 * in order of key, and every value enters the digest as a tagged record with its length. Where the
 * engine finds no sound database, the raw bytes of the file and its log are digested instead, and
 * the result is marked as not readable. Other errors go back to the caller, as they say nothing
 * about the content.
 */
#include "managed/ContentDigest.h"

#include <algorithm>

#include <fmt/format.h>

#include "backup/BackupImage.h"
#include "database/WorkspaceTables.h"
#include "platform/Files.h"
#include "platform/Sealing.h"

namespace {

// The bytes that are digested are a row of records, each a tag, a length and the data.
enum class Tag : std::uint8_t {
    TableName,
    Row,
    Null,
    Integer,
    Real,
    Text,
    Blob,
};

enum class FileTag : std::uint8_t {
    Missing,
    Present,
};

// The length ahead of the data keeps neighbours apart: the texts "ab", "c" and "a", "bc" give
// different digests.
void add_record(RunningSha256& digest, auto tag, ByteView data)
{
    digest.add(join_bytes(static_cast<std::uint8_t>(tag), std::uint64_t { data.size() }));
    digest.add(data);
}

void add_number(RunningSha256& digest, auto tag, std::uint64_t number)
{
    digest.add(join_bytes(static_cast<std::uint8_t>(tag), std::uint64_t { 8 }, number));
}

void add_value(RunningSha256& digest, SqlValue const& value)
{
    auto const& storage = value.storage();
    if (auto const* number = std::get_if<std::int64_t>(&storage))
        add_number(digest, Tag::Integer, static_cast<std::uint64_t>(*number));
    else if (auto const* real = std::get_if<double>(&storage))
        add_number(digest, Tag::Real, std::bit_cast<std::uint64_t>(*real));
    else if (auto const* text = std::get_if<std::string_view>(&storage))
        add_record(digest, Tag::Text, bytes_of(*text));
    else if (auto const* bytes = std::get_if<ByteView>(&storage))
        add_record(digest, Tag::Blob, *bytes);
    else
        add_record(digest, Tag::Null, {});
}

DatabaseResult<> add_rows(RunningSha256& digest, Connection& database, std::string_view table, std::string_view key)
{
    // SQL can't bind names as parameters, so table and key are pasted in and must already be valid
    // there.
    auto rows = TRY(Statement::prepare(database, fmt::format("SELECT * FROM main.{} ORDER BY {}", table, key)));
    while (TRY(rows.step())) {
        auto const row = rows.row();
        add_number(digest, Tag::Row, row.column_count());
        for (int column = 0; column < row.column_count(); ++column)
            add_value(digest, row.column_value(column));
    }
    return {};
}

DatabaseResult<Bytes32> digest_database(std::filesystem::path const& path)
{
    auto database = TRY(open_workspace_database_read_only(path));
    TRY(execute_batch(database, "PRAGMA temp_store = MEMORY; PRAGMA trusted_schema = OFF"));
    // One read transaction spans all the tables, so that they are digested as of the same moment.
    auto reading = TRY(Transaction::begin_reading(database));
    return digest_workspace_content(database);
}

// Whether there is no workspace in the file, as opposed to one that can't be read just now.
bool is_about_content(DatabaseError const& error)
{
    // The low byte is SQLite's primary code. SQLITE_CORRUPT_VTAB, for example, is 267, and 267 &
    // 0xff gives 11, SQLITE_CORRUPT.
    auto const code = error.value & 0xff;
    return error.kind == DatabaseError::EngineFailure && (code == SQLITE_CORRUPT || code == SQLITE_NOTADB || code == SQLITE_SCHEMA);
}

Result<Bytes32> digest_files(std::filesystem::path const& database)
{
    RunningSha256 digest;
    // The -shm file is left out, because SQLite can rebuild it from the log.
    for (auto const* suffix : { "", "-wal" }) {
        auto path = database;
        path += suffix;
        if (!TRY(inspect_plain_file(path))) {
            add_record(digest, FileTag::Missing, {});
            continue;
        }
        auto const content = TRY(read_file(path, greatest_backup_size));
        add_number(digest, FileTag::Present, content.size());
        digest.add(content);
    }
    return digest.finish();
}

}

DatabaseResult<Bytes32> digest_workspace_content(Connection& database)
{
    auto tables = workspace_tables_with(WorkspaceTable::Counts);
    std::ranges::sort(tables, {}, &WorkspaceTable::name);
    RunningSha256 digest;
    for (auto const& table : tables) {
        // A table for which no key is found adds nothing, whereas an empty one still adds its
        // name.
        auto const key = TRY(find_key_columns(database, table.name));
        if (!key)
            continue;
        add_record(digest, Tag::TableName, bytes_of(table.name));
        TRY(add_rows(digest, database, table.name, *key));
    }
    return digest.finish();
}

Result<WorkspaceFingerprint> fingerprint_workspace(std::filesystem::path const& database)
{
    // Only the errors matter here: a companion may be missing, but one that the inspection rejects
    // ends the call before SQLite opens anything.
    for (auto const* suffix : { "-wal", "-shm" }) {
        auto companion = database;
        TRY(inspect_plain_file(companion += suffix));
    }
    if (!TRY(inspect_plain_file(database)))
        return WorkspaceFingerprint { false, TRY(digest_files(database)) };
    auto const digest = digest_database(database);
    if (digest)
        return WorkspaceFingerprint { true, *digest };
    if (!is_about_content(digest.error()))
        return fail(digest.error());
    return WorkspaceFingerprint { false, TRY(digest_files(database)) };
}
