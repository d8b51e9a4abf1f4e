#pragma once

#include <array>
#include <optional>
#include <string>

#include "roster/OpenCompetition.h"

// The coordinator of the start orders may have a reserve: another computer with a copy of its workspace, which takes over
// when the coordinator fails and gives the role back later. How far that has come is told by rows of both workspaces. All of
// them belong to one roster package.
//
// Pages, databases and other computers have more words for it: to them the whole matter is a "failover", a coordinator with a
// reserve is "proxied" or "protected", and a reserve that answers for its coordinator is a "relay".

// By these three a coordinator and its reserve know each other.
struct DrawLanRelayProof {
    std::string coordinator_id;
    std::string reserve_id;
    std::string seed_digest; // of the history with which the reserve was prepared

    bool operator==(DrawLanRelayProof const&) const = default;
    static json::Table const fields;
};

// How far a workspace has come as the reserve.
enum class DrawLanReserveState : std::uint8_t {
    None, // it is the coordinator's
    Prepared, // the coordinator has not met it yet
    Paired,
    Promoted, // it has taken over
};

constexpr std::array<std::string_view, 4> spellings(DrawLanReserveState)
{
    return { "none", "prepared", "paired", "promoted" };
}

// The coordinator and its reserve, as the workspace of either knows them.
struct DrawLanReserve {
    DrawLanReserveState state { DrawLanReserveState::None };
    DrawLanRelayProof proof;
};

// As the workspace writes it: "proxied" in the coordinator's.
std::string_view stored_mode(DrawLanReserveState);

// The role on its way back to the coordinator.
struct DrawLanReturn {
    std::string request_id;
    std::string frontier_digest; // of the history at the moment of the release
    bool is_received { false }; // else only released

    bool operator==(DrawLanReturn const&) const = default;
};

// After a return: the reserve is to be prepared anew, under a new identifier.
struct DrawLanRearm {
    DrawLanRelayProof proof;
    std::string previous_reserve_id;
    std::string previous_request_id;

    bool operator==(DrawLanRearm const&) const = default;
};

// Nothing in a workspace that has no reserve and is none.
Result<std::optional<DrawLanReserve>> read_draw_lan_failover(OpenCompetition&);
// Nothing unless it is the coordinator's and has a reserve.
Result<std::optional<DrawLanRelayProof>> read_proxied_draw_lan_failover(OpenCompetition&);

// These tell of the present reserve only; what was done with an earlier one is not seen.
Result<std::optional<DrawLanReturn>> read_draw_lan_return_phase(OpenCompetition&);
Result<std::optional<DrawLanRearm>> read_draw_lan_rearm(OpenCompetition&);
// By which this computer has asked the reserve to give the role back.
Result<std::optional<std::string>> read_return_request_id(OpenCompetition&);

// The refusal of a step that does not fit, with what to do instead.
WorkspaceError draw_lan_conflict(std::string message);

// For what only the reserve may do that has taken over: else draw_lan_conflict.
Result<DrawLanReserve> require_promoted_reserve(OpenCompetition&);

// A reserve keeps its copy of the coordinator's database in a folder beside its own.
std::filesystem::path reserve_copy_beside(std::filesystem::path const& database);
Result<bool> has_reserve_copy(std::filesystem::path const& database);
// Its path. draw_unavailable when there is none.
Result<std::filesystem::path> locate_reserve_copy(std::filesystem::path const& database);
// draw_lan_conflict when this computer has such a copy, and with it a part in the coordination already.
Result<> ensure_no_reserve_copy(std::filesystem::path const& database);

// The part of this computer in all this, as the page shows it.
struct DrawLanFailoverState {
    bool protected_primary { false }; // the coordinator, with a reserve
    DrawLanReserveState reserve { DrawLanReserveState::None };
    bool awaiting_return { false };
    bool retired { false }; // a reserve that has given the role back
    bool returned { false }; // the coordinator, which has it back
    bool rearming { false }; // and prepares the next reserve
    bool replaces_primary { false }; // with the role, on a backup of the coordinator, which may come back and ask for it
    std::vector<std::string> orders_at_stake {}; // programs whose order may change when the role goes on (find_orders_at_stake)

    static json::Table const fields;
};

// The copy is null when this computer has none.
Result<DrawLanFailoverState> read_failover_state(OpenCompetition& own, OpenCompetition* copy);
