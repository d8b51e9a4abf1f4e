#pragma once

#include <array>
#include <functional>

#include "database/Query.h"

// The database of one workspace, workspace.sqlite3 in the workspace's folder.
//
// Its schema is made by numbered migrations, the files of migrations/, and its user_version is the number of the last
// one that ran. A migration never changes once it has left this computer: databases in the field were made by its text,
// and a backup is accepted only when its schema is the same to the letter. A change of the schema is a new file.
//
// Histories in it are only appended to. Its triggers refuse everything else.

constexpr std::uint32_t workspace_schema_version = 12;
extern std::array<char const*, workspace_schema_version> const workspace_migrations;

std::filesystem::path workspace_database_in(std::filesystem::path const& folder);

// What the engine keeps beside a database while that is open: the journal, with what was saved last, and its index.
std::filesystem::path journal_of(std::filesystem::path database);
std::filesystem::path journal_index_of(std::filesystem::path database);

// Opens the database, creates it when the file is missing, and brings its schema to the current version. A database of
// a newer program is refused and left as it is, and so is one with a schema of somebody else's.
DatabaseResult<Connection> open_workspace_database(std::filesystem::path const&);

// Opens a database as it is, to read it, and leaves no file behind. Refuses the same ones. Its schema may be an old one: ask
// for the version before reading a table.
DatabaseResult<Connection> open_workspace_database_read_only(std::filesystem::path const&);

// Whether the connection can save. Where the system once refuses to open the database, its journal or the index of that for
// writing, the engine opens them to read, and the connection does no more for as long as it lives.
bool can_write(Connection&);

// The number of the last migration that ran. A database of a newer program is refused.
DatabaseResult<std::uint32_t> read_workspace_schema_version(Connection&);

// The same, and refuses a schema that is not to the letter the one of that version. Databases come from elsewhere, in a copied
// folder or a backup; a trigger could swallow what is saved, and a view never end. Nothing of the schema runs before.
DatabaseResult<std::uint32_t> check_workspace_schema(Connection&);

// Runs the migrations behind version `from` up to `to`. The caller holds the transaction around it, if there is to be
// one.
DatabaseResult<> run_workspace_migrations(Connection&, std::uint32_t from, std::uint32_t to);

// Whether anything was ever stored in the workspace.
DatabaseResult<bool> workspace_holds_rows(Connection&);

// Takes a trigger away for the time of a step and puts it back as it was. Belongs into a transaction, which must not be
// committed when this fails.
Result<> without_trigger(Connection&, std::string const& trigger, std::function<Result<>()> const& step);
