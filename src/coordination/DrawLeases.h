#pragma once

#include "coordination/DrawMessages.h"
#include "roster/OpenCompetition.h"

// What the coordinator does with the requests of other computers. A computer asks for a preview of its order and thereby
// leases the program; while the lease lasts, that order can be confirmed and no other computer's. A confirmed order becomes
// the program's next revision, and in the same transaction gets a receipt by which the command is known again: sent once
// more, because its answer was lost, it answers the same and changes nothing.
//
// Each run of the coordinator has an epoch of its own, with which it has claimed the start orders (draw/CoordinatorClaim.h).
// Every function stands in a transaction of its own.

// draw_lan_busy while another order is leased; saved when this very order is the confirmed one.
Result<LanDrawResponse> grant_draw_lan_lease(OpenCompetition&, std::string const& epoch_id, DrawLanRequest::Preview const&);
Result<LanDrawResponse> confirm_draw_lan_candidate(OpenCompetition&, std::string const& epoch_id, DrawLanRequest::Confirm const&);
// A lease that is not there any more is released as well.
Result<LanDrawResponse> release_draw_lan_lease(OpenCompetition&, std::string const& epoch_id, DrawLanRequest::Release const&);

// What this computer sends of its own to have a saved revision confirmed. draw_revision_not_found when there is none of
// that number.
Result<LanDrawCandidate> build_lan_draw_candidate(OpenCompetition&, std::string_view program_id, std::uint32_t revision);
