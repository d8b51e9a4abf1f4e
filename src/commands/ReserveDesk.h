#pragma once

#include "commands/Context.h"
#include "reserve/ReserveSteps.h"

namespace commands {

// The computer on which the command runs, for whatever asks for its part in the coordination.
inline ReserveDesk desk_of(SessionCall& call)
{
    return { call.competition, *call.session, call.database_path(), call.state.databases, call.state.session.draw_coordinator };
}

}
