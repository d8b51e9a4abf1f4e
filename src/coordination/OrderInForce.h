#pragma once

#include "coordination/ConfirmedOrders.h"

// Which start order of a program holds. Whoever lists, judges, prints or draws by one asks here. The answer goes by what this
// computer has stored, never by a connection:
//
// - An order that another computer has confirmed holds, and so does one that was confirmed with a reserve.
// - One that this computer has confirmed alone holds while its coordinator runs. Afterwards the order that was saved here last
//   does, or a desk that once tried the coordinator would be bound to its trial for good.
// - Where nothing is confirmed, the saved order holds, or else the one that came with the roster.
struct OrderInForce {
    DesktopProgramDraw draw; // its list is the one that holds, with its revision and settings
    std::optional<LanDrawCursor> confirmed_as; // by whichever coordinator, this computer's own included
    bool overrules_saved { false }; // another one is saved here, or came with the roster
};

// draw_program_invalid for a program that the roster does not have, draw_input_invalid where its entries do not make starts.
Result<OrderInForce> read_order_in_force(OpenCompetition&, std::string_view program_id);

// What the page has to know of the order beside its starts. Nothing where no order was ever confirmed.
Result<std::optional<DesktopOfficeDraw>> describe_office_draw(OpenCompetition&, OrderInForce const&);

// The saved order, with what the office has made of it.
Result<DesktopProgramDraw> load_program_draw(OpenCompetition&, std::string_view program_id);

// Whether the workspace has a part in the start orders of an office, which it can't leave by itself: its coordinator runs, it has a
// reserve or is one, or another computer has confirmed an order that is here.
Result<bool> is_bound_to_office(OpenCompetition&);

// The confirmed orders that hold, in the order of their programs' identifiers.
Result<std::vector<DesktopDrawLanConfirmed>> list_draw_lan_confirmed(OpenCompetition&);
