#pragma once

#include "draw/DrawRecords.h"
#include "roster/Roster.h"

// Previews. A preview is the start list that a proposal makes of a program, with a token that names exactly this list,
// made by exactly this proposal from exactly this roster. The same proposal with its seed always gives the same preview, so
// that a save makes the preview again instead of trusting what the page shows. Nothing here is stored.
//
// Refusals are draw_program_invalid, draw_unavailable for a program that cannot be drawn here, draw_time_invalid for the
// schedule, draw_constraints_failed when an order does not keep the gaps or none is found, and draw_input_invalid for
// everything else that is wrong with a proposal.

// What the secretary sees. The proposal follows the saved draw, which the caller has read with load_desktop_draw; else it is
// draw_stale. The order that holds may be another, with the settings that are given too: who moves a start by hand keeps the gaps of
// either.
Result<DesktopDrawPreview> build_draw_preview(DesktopRoster const&, std::string_view program_id, std::optional<DesktopSavedDraw> const& saved, DesktopDrawProposal, std::optional<DesktopDrawProposal> const& in_force = {});

// What another computer proposes: an order or a seed, whatever is saved here. A random order would be another one at the next
// preview.
Result<DesktopDrawPreview> preview_lan_draw_candidate(DesktopRoster const&, std::string_view program_id, DesktopDrawProposal);

struct DrawSave {
    DesktopDrawProposal proposal; // of the preview, with its seed
    std::string token;
    std::optional<std::string> reason;
    bool replaces_confirmed { false };
    bool is_of_another_computer { false }; // whose gaps are its own
};

// The revision that a save is to append, or the saved one itself when the save was sent twice. draw_stale unless the
// preview is still the same; draw_confirmation_required when there is a start list already, an imported one included, and
// nobody has confirmed with a reason that it is replaced.
Result<DesktopSavedDraw> preview_draw_for_save(DesktopRoster const&, std::string_view program_id, std::optional<DesktopSavedDraw> const& saved, DrawSave const&, std::optional<DesktopDrawProposal> const& in_force = {});
