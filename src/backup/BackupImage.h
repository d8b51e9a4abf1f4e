#pragma once

#include "database/WorkspaceDatabase.h"

// What every backup carries: the image of a workspace database, an SQLite database file of at most 64 MiB that needs no
// journal beside it. A writer copies the workspace, looks at the copy, and packs it; a reader opens the image and copies
// what it needs from there. Both work on a database in memory that nobody else sees.

constexpr std::size_t greatest_backup_size = 64 << 20;

// What the operator is told of a competition that has grown past it.
WorkspaceError too_large_for_backup();

// An image may be as old as the first schema with results.
constexpr std::uint32_t oldest_backup_version = 4;

enum class CoordinatorClaims {
    Keep,
    Drop,
};

// Copies the workspace as it stands at one moment; others may go on writing. Left out is what only this computer may hold:
// its requests to have the coordinator's role back, and its claims to that role where they are to be dropped. Nothing
// deleted can be found in the copy.
Result<Connection> copy_for_backup(Connection& workspace, CoordinatorClaims);

// The image of such a copy.
Result<Bytes> pack_backup_image(Connection& copy);

// Opens an image that may come from anybody, and brings it to the current schema. Whatever its triggers, views and indexes
// may say, none of them runs: an image whose schema is not to the letter the one of its version is refused before anything
// else in it is read, and so is one that is damaged or has references to nowhere.
DatabaseResult<Connection> open_backup_image(ByteView, std::uint32_t oldest_version = oldest_backup_version);

// The same check for a database that is open already. Answers its version.
DatabaseResult<std::uint32_t> validate_backup_schema(Connection&);

// Whether this computer coordinates start orders from the database, or has asked to have that role back.
DatabaseResult<bool> has_lan_coordination_rows(Connection&);
