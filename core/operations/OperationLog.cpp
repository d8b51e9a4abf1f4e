/*
 * Compares version vectors by replica; one missing from a clock counts as 0, so {A:1} precedes
 * {A:1, B:2}.
 */
#include "core/operations/OperationLog.h"

std::uint64_t clock_counter(VersionVector const& clock, Uuid replica_id)
{
    auto entry = clock.find(replica_id);
    return entry == clock.end() ? 0 : entry->second;
}

bool clock_precedes(VersionVector const& a, VersionVector const& b)
{
    return a != b && std::ranges::all_of(a, [&](auto const& entry) { return entry.second <= clock_counter(b, entry.first); });
}
