#pragma once

#include "draw/DrawStore.h"
#include "platform/Files.h"

// One office computer may coordinate the start orders for the others over the network. Its coordinator holds a lock file
// beside the workspace's database for as long as it runs, and a row in the database names its run. When another computer
// has previewed a change of a program there, the program is leased to it for up to five minutes, until it confirms the
// change or lets go.

constexpr std::int64_t draw_lan_lease_milliseconds = 300'000;

struct DrawLanLease {
    std::string lease_id;
    std::string command_id;
    Bytes candidate_digest;
    std::uint32_t expected_revision { 0 };
    std::string preview_token;
    std::uint32_t remaining_seconds { 0 }; // at least 1
};

// Nothing when the program is not leased, or no longer.
Result<std::optional<DrawLanLease>> read_active_draw_lan_lease(ProgramScope const&);

// Keeps every other coordinator away from the connection's database. draw_lan_busy when one is running.
Result<FileLock> lock_draw_lan_coordinator_file(Connection&);

// Before a change of the program on this computer: where the program is still leased by a coordinator that no longer runs,
// withdraws that run with all its leases, within the caller's transaction. The caller keeps the lock until that
// transaction has ended. draw_lan_busy when the coordinator runs.
Result<std::optional<FileLock>> clear_draw_lan_coordinator(ProgramScope const&);
