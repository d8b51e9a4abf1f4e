#pragma once

#include "core/jumping/ObstacleLog.h"
#include "core/jumping/Scoring.h"

// Protocols while they are entered: what is there must be right, what is missing only keeps them from being scored.
namespace jumping {

// A phase as far as the operator has entered it; one that was not ridden stays empty.
struct PhaseEntry {
    std::optional<Decimal> elapsed;
    std::optional<std::uint32_t> knockdowns;
    std::optional<std::uint32_t> water_faults;
    std::optional<std::uint32_t> disobediences;
    std::optional<bool> fallen;

    bool operator==(PhaseEntry const&) const = default;
};

struct Protocol {
    std::uint32_t jumping_schema_version { schema_version };
    Route route {};
    Timing timing {};
    // Both lists have an entry for every phase of the route.
    std::vector<Decimal> time_allowed;
    std::vector<PhaseEntry> phases;
    // Its counts replace those of the phases.
    std::optional<ObstacleLog> obstacle_log;
    // Absent until the judges decide.
    std::optional<Decision> decision;
};

struct ProtocolCheck {
    std::string_view core_version { ::core_version };
    std::uint32_t jumping_schema_version { schema_version };
    // Present when the protocol is ready to be scored.
    std::optional<PreparedProtocol> prepared;

    bool ready() const { return prepared.has_value(); }
};

RuleResult<ProtocolCheck> prepare_jumping_protocol(Protocol const&);

}
