#pragma once

#include "coordination/DrawMessages.h"
#include "roster/OpenCompetition.h"

// The start orders that a coordinator has confirmed. In its own workspace they are revisions with a receipt. The other computers keep
// the latest one of each program, sealed, to show, print and check it, and go back to no earlier one.
//
// They follow one line of coordination: the identifier that the coordinator's workspace gets at its first start and keeps through
// every restart and every copy of it, unless it takes the place of another. Whoever changes to another line does so program by program:
// each keeps the order that it has until the one in its place is here.

// As the page shows it.
struct DesktopDrawLanConfirmed {
    std::string program_id;
    std::uint32_t revision { 0 }; // of the coordinator
    DesktopDrawList list;
    DesktopDrawProposal settings; // of the list

    static json::Table const fields;
};

// The coordinator's side.

// The line of this workspace, or nothing before its first start as a coordinator.
Result<std::optional<std::string>> read_draw_lan_line(Connection&, Bytes32 const& package_digest);
// Makes it when there is none.
Result<std::string> ensure_draw_lan_line(OpenCompetition&);
// In the place of the one that there was.
Result<std::string> begin_draw_lan_line(OpenCompetition&);

// By which a confirmed command is known again.
struct DrawLanReceipt {
    std::string command_id;
    Bytes32 candidate_digest;
    Bytes32 confirmation_digest;
};
// The saved revision is confirmed for all. One that is already keeps its receipt. Belongs into a transaction.
Result<> confirm_draw_revision(ProgramScope const&, std::uint32_t revision, DrawLanReceipt const&);

// The latest order of the program that this workspace has confirmed, or nothing.
Result<std::optional<LanDrawSnapshot>> load_own_confirmed_order(ProgramScope const&);
// Whether it is one that this workspace has confirmed, now or earlier, under its present line.
Result<bool> has_confirmed_order(ProgramScope const&, LanDrawCursor const&);
// Whether this workspace has confirmed any order, of whatever program.
Result<bool> has_confirmed_orders(OpenCompetition&);

// What another computer has not got yet: the latest confirmed order of the program, or nothing when it knows that one or
// none is confirmed. draw_lan_conflict when it knows an order that this line has never confirmed.
Result<std::optional<LanDrawSnapshot>> serve_confirmed_pull(OpenCompetition&, std::string const& line_id, std::string_view program_id, std::optional<LanDrawCursor> const& known);

// The follower's side.

// What becomes of the orders that this computer has of other lines.
enum class OtherLines {
    Keep, // and nothing is taken from this one, of whatever program
    Replace, // the program's order, also one of this line that its coordinator does not know
};

// Keeps an order in a transaction of its own, once it has been made again from the roster and is the same.
// draw_lan_conflict when it is not, when this computer has a later one, or has orders of another line that are to be kept.
Result<> store_confirmed_snapshot(OpenCompetition&, LanDrawSnapshot const&, OtherLines = OtherLines::Keep);
Result<> forget_confirmed_snapshot(OpenCompetition&, std::string_view program_id);

// For a computer that decides on the orders from now on, or has got the right to: keeps what is confirmed in the workspace from which it
// does so, in the place of whatever it has from elsewhere. Until then it may have heard of less.
Result<> keep_confirmed_orders(OpenCompetition& own, OpenCompetition& coordinated);

// Any line is another than none.
Result<bool> has_orders_of_other_lines(OpenCompetition&, std::optional<std::string> const& line_id);
Result<> forget_orders_of_other_lines(OpenCompetition&, std::optional<std::string> const& line_id);

Result<std::optional<LanDrawSnapshot>> load_confirmed_snapshot(OpenCompetition&, std::string_view program_id);
DesktopDrawLanConfirmed to_confirmed_list(LanDrawSnapshot);
