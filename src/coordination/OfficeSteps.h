#pragma once

#include "coordination/ConfirmedOrders.h"
#include "coordination/Coordinator.h"
#include "coordination/FollowedCoordinator.h"

// An office has one coordinator of the start orders, and the other computers follow it. How a computer comes to do either stands here,
// each step as a whole; with a reserve, in reserve/ReserveSteps.h. Orders that another coordinator has confirmed never go in silence:
// the step is refused, and does what it was asked for once the operator has decided on them.

// The programs whose start order becomes another one when this computer goes on with the orders of another coordinator, or lets them
// go. Whoever follows can only let them go, and hears of the program for which it has asked.
struct DrawLanChanges {
    std::vector<std::string> adopting;
    std::vector<std::string> replacing;
    std::vector<std::string> vanishing {}; // those of the latter that have no order then

    // The program has these starts then.
    void replace(std::string const& program_id, std::vector<DesktopDrawItem> const& starts);

    static json::Table const fields;
};

struct DrawLanRefusal {
    ErrorCode code;
    std::string message;
    bool replace_orders { false }; // the operator may decide
    std::optional<DrawLanChanges> changes {}; // by either decision

    DrawLanRefusal(WorkspaceError error)
        : code(error.code)
        , message(std::move(error.message))
    {
    }
    static DrawLanRefusal of_another_coordinator(WorkspaceError, DrawLanChanges);

    static json::Table const fields;
};

// Makes this computer the coordinator, which follows nobody. That takes a decision where there is another one: this computer has heard
// of it just now or when the competition was last open, has orders of it, or comes from its backup.
Result<DrawLanEndpoint, DrawLanRefusal> become_coordinator(DrawLanCoordinator&, CompetitionHandle, Ipv4Endpoint const& address, std::optional<Ipv4Endpoint> const& heard_just_now, OrdersFromElsewhere decision, DrawAdmission);

// For what belongs to a start and is done after it: where that has failed, the coordinator doesn't run on beside the error. No transaction
// may be open, or the coordinator waits for it and leaves its claim behind.
Result<> stop_if_failed(DrawLanCoordinator&, Result<> rest_of_start);

// Before a coordinator gets its first reserve, which takes the orders over as they are: nobody is asked there, so draw_lan_conflict where
// become_coordinator would ask, with the way to a reserve for the orders that are decided on.
Result<> ensure_no_other_coordinator(OpenCompetition&, Ipv4Endpoint const& address, std::optional<Ipv4Endpoint> const& heard_just_now);

// For whoever opens the competition: a program that was killed while it coordinated leaves its claim behind.
Result<> end_coordination_of_dead_program(OpenCompetition&);

// Follows the coordinator from now on, or nobody. Whoever agrees to another one does so before the first order changes, and goes on with
// it after a break. Until it has answered, an order that this computer has once confirmed alone, as a trial, stays without effect. In a
// restored workspace it may be the one of the office, and holds.
Result<> follow_coordinator(OpenCompetition&, std::optional<DrawLanAccess> const&);

// What the coordinator says of a program's confirmed order.
struct ConfirmedNews {
    std::string program_id;
    std::optional<LanDrawSnapshot> order; // nothing when there is none, or none that is new here
    std::optional<std::string> refused_line; // of the order that this computer has, when the coordinator does not know it
};

Result<ConfirmedNews> ask_for_confirmed_order(DrawLanQuestion const&, std::string const& program_id, std::optional<LanDrawCursor> const& known);

// For the main computer: what happens to its orders of the common line that the reserve lacks. Another computer has confirmed them, with a
// copy of the reserve's journal.
Result<DrawLanChanges> find_changes_by_reserve(CompetitionHandle const& own, DrawLanQuestion const&);

// Keeps what the coordinator has said, and answers the confirmed order that this computer has then. Where its part in a reserve binds
// it to a line, an order of that line takes the place of any other unasked. Those of other programs stay until they are asked for.
Result<std::optional<DesktopDrawLanConfirmed>, DrawLanRefusal> keep_confirmed_order(OpenCompetition&, ConfirmedNews const&, std::optional<std::string> const& bound_line, bool may_replace);
