#pragma once

#include "draw/DrawStore.h"
#include "platform/Files.h"

// One office computer may coordinate the start orders for the others over the network. Its coordinator claims them: it holds
// a lock file beside the workspace's database for as long as it runs, and a row in the database names its run. When another
// computer has previewed a change of a program there, the program is leased to it for up to five minutes, until it confirms
// the change or lets go. No lease outlives the claim under which it was given.
//
// Nobody else knows what the claim and its leases say; whoever copies or compares whole workspaces goes by what their tables are
// (database/WorkspaceTables.h). The functions that get a ProgramScope belong into a transaction.

// Keeps every other coordinator away from the connection's database. draw_lan_busy when one is running.
Result<FileLock> lock_draw_lan_coordinator_file(Connection&);

// Puts this run, which holds the lock, in the place of earlier ones. Belongs into a transaction with whatever else is to be so from
// then on.
Result<> claim_draw_lan_coordinator(OpenCompetition&, std::string const& epoch_id);
Result<bool> has_draw_lan_claim(ProgramScope const&, std::string const& epoch_id);
// Whether any run has it, in this program or in another.
Result<bool> has_draw_lan_claim(OpenCompetition&);

// A program that was killed leaves its claim behind, and so does a coordinator that ends while the database is busy for long. Whoever opens
// the competition or has stopped the coordinator does away with it, so that a claim that is there is one of a coordinator that runs.
Result<> end_draw_lan_claim_of_dead_program(Connection&);

// Ends the claim of this run, if it still has it, or that of any. Whoever coordinates under it can't confirm anything any
// more.
DatabaseResult<> retire_draw_lan_coordinator_epoch(Connection&, std::string const& epoch_id);
DatabaseResult<> clear_draw_lan_coordinators(Connection&);

// Before a change of the program on this computer: where the program is still leased by a coordinator that no longer runs,
// ends its claim. The caller keeps the lock until the transaction has ended. draw_lan_busy when the coordinator runs.
Result<std::optional<FileLock>> clear_draw_lan_coordinator(ProgramScope const&);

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

// Leases the program anew, in the place of a lease that has run out.
Result<DrawLanLease> insert_draw_lan_lease(ProgramScope const&, std::string const& command_id, Bytes32 const& candidate_digest, std::uint32_t expected_revision, std::string const& preview_token);

// Ends the lease, if it is there. Answers whether it was still active.
Result<bool> end_draw_lan_lease(ProgramScope const&, std::string const& lease_id);
