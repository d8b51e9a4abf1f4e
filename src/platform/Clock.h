#pragma once

#include <cstdint>

// Since 1970-01-01 UTC. Follows the computer's clock, which may be set.
std::uint64_t utc_milliseconds();

// Since the computer started, its sleep included. Never goes back, and every process of the computer reads the same.
std::uint64_t milliseconds_since_start();
