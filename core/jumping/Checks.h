#pragma once

#include "core/jumping/Scoring.h"

// The checks of single values that a set-up, a protocol under entry and a protocol to be scored have in common. Phases
// are counted from 0.
namespace jumping {

RuleResult<> check_schema_version(std::uint32_t);

// Twice the time allowed, which must be positive.
RuleResult<Decimal> time_limit_of_phase(std::size_t phase, Decimal time_allowed);

// An elimination by the judges needs a reason.
RuleResult<> check_decision(Decision const&);

RuleResult<> check_elapsed(std::size_t phase, std::optional<Decimal> elapsed, Timing);

}
