#pragma once

#include "coordination/DrawMessages.h"
#include "roster/OpenCompetition.h"

// What becomes of the orders from elsewhere when a workspace begins to decide the start orders. Another workspace has confirmed them,
// under a line of coordination of its own or under the same one, with which every copy of a workspace goes on.
enum class OrdersFromElsewhere {
    Keep, // there are none
    Adopt, // each that holds is confirmed here, under its number or, where that is taken, the next free one
    Forget, // where this workspace has confirmed orders earlier, the last of them comes back
};

// Those that this computer has received.
Result<std::vector<LanDrawSnapshot>> list_orders_from_elsewhere(OpenCompetition&);

// Claims the start orders for the run, within the caller's transaction, and answers its line. Who decides on orders from elsewhere
// takes the place of another coordinator: a line with which the other may go on is left to it.
Result<std::string> take_over_start_orders(OpenCompetition&, std::string const& epoch_id, OrdersFromElsewhere);
