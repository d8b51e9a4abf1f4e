#pragma once

#include <array>
#include <optional>
#include <string>

#include "roster/OpenCompetition.h"

// The coordinator of the start orders may have a reserve: another computer with a copy of its workspace, which takes over
// when the coordinator fails and gives the role back later. How far that has come is told by rows of both workspaces. All of
// them belong to one roster package.

// By these three a coordinator and its reserve know each other.
struct DrawLanRelayProof {
    std::string coordinator_id;
    std::string reserve_id;
    std::string seed_digest; // of the history with which the reserve was prepared

    bool operator==(DrawLanRelayProof const&) const = default;
};

enum class DrawLanFailoverMode : std::uint8_t {
    Proxied, // this is the coordinator, and it has a reserve
    Prepared, // this is the reserve, which the coordinator has not met yet
    Paired,
    Promoted, // the reserve has taken over
};

constexpr std::array<std::string_view, 4> spellings(DrawLanFailoverMode)
{
    return { "proxied", "prepared", "paired", "promoted" };
}

struct DrawLanFailover {
    DrawLanFailoverMode mode;
    DrawLanRelayProof proof;
};

// The role on its way back to the coordinator.
struct DrawLanReturn {
    std::string request_id;
    std::string frontier_digest; // of the history at the moment of the release
    bool is_received { false }; // else only released
};

// After a return: the reserve is to be prepared anew, under a new identifier.
struct DrawLanRearm {
    DrawLanRelayProof proof;
    std::string previous_reserve_id;
    std::string previous_request_id;
};

Result<std::optional<DrawLanFailover>> read_draw_lan_failover(OpenCompetition&);

// These two tell of the present reserve only; what was done with an earlier one is not seen.
Result<std::optional<DrawLanReturn>> read_draw_lan_return_phase(OpenCompetition&);
Result<std::optional<DrawLanRearm>> read_draw_lan_rearm(OpenCompetition&);

// Names everything that was drawn and confirmed, in hexadecimal digits. Two workspaces have the same digest when their
// histories are the same.
Result<std::string> derive_reserve_seed_digest(OpenCompetition&, std::string const& coordinator_id);
