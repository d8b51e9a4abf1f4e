#pragma once

#include "coordination/OfficeSteps.h"
#include "workspace/SavedFiles.h"

// What the operators of an office do to have a reserve, to let it take over, and to get the coordinator's role back
// (coordination/DrawRoles.h). Most steps carry the journal of start orders from one computer to another in a file. What
// comes in one becomes this computer's copy, beside its own database, or goes into the copy. A new copy is there whole or
// not at all, and takes the place of none.
//
// Each step stands here as a whole. It asks for all that it needs before it changes anything, and keeps every coordinator away
// from the workspaces meanwhile; one that runs on this computer is draw_lan_conflict.

// The computer on which a step is done.
struct ReserveDesk {
    OpenCompetition& own;
    OpenRoster const& roster;
    std::filesystem::path database; // the own one
    WorkspaceDatabases& databases;
    DrawLanCoordinator const& coordinator;
};

Result<DrawLanFailoverState> read_failover_state(ReserveDesk const&);

// The line of coordination to which this computer is bound, as the coordinator with a reserve or as the reserve.
Result<std::optional<std::string>> read_bound_line(ReserveDesk const&);

// Whether this computer is the reserve of the coordinator that it follows, and not that of an earlier one. `order` is what it has of the
// program for which it has asked there.
Result<bool> is_reserve_of_followed(ReserveDesk const&, std::optional<LanDrawCursor> const& order);

// Makes this computer the reserve, with the coordinator's ordinary backup.
Result<> prepare_reserve(ReserveDesk const&, ByteView backup);

// How a computer coordinates that has a reserve, or is one.
struct StartWithReserve {
    DrawLanMode mode;
    Ipv4Endpoint address; // of this computer
    DrawLanReserveAddress reserve {}; // of a protected coordinator
    std::optional<DrawLanClient::Answer> heard_just_now {}; // from the coordinator that this computer has followed until now
    bool replace_orders { false }; // that the reserve lacks: the operator has agreed
};

// Starts the coordinator from the workspace that the mode needs, unless another coordinator still answers: the role goes on without a
// question, except where the reserve lacks orders that the main computer has. What is confirmed there holds on this computer at once, and
// not only when its page has heard of it.
Result<DrawLanEndpoint, DrawLanRefusal> start_with_reserve(DrawLanCoordinator&, WorkspaceDatabases&, std::filesystem::path const& own_database, OpenRoster const&, StartWithReserve const&);

// After such a coordinator has ended, however that was: its last orders may be in the copy alone. Nothing where this computer has other
// orders by now, or follows somebody.
Result<> keep_last_orders_of_copy(ReserveDesk const&);

// On the reserve, also while it runs: saves the journal, for a third computer.
Result<SavedFileLocation> save_reserve_journal(ReserveDesk const&);
// On that computer: takes the place of a reserve that is lost together with the coordinator.
Result<> restore_reserve(ReserveDesk const&, ByteView journal);

// On the coordinator: the code by which it asks the reserve for the role.
Result<std::string> request_role(ReserveDesk const&);
// On the reserve: gives the role back, in a file.
Result<SavedFileLocation> release_role(ReserveDesk const&, std::string_view request_code);
// On the coordinator: takes it.
Result<> receive_role(ReserveDesk const&, ByteView file);

// On the coordinator that has the role back: calls the reserve to service again, with a file.
Result<SavedFileLocation> save_rearm(ReserveDesk const&);
// On the reserve.
Result<> receive_rearm(ReserveDesk const&, ByteView file);
