/*
 * Joins the roster to its database: the package digest is given out only if the stored import
 * belongs to this roster, and each ProgramScope carries it.
 */
#include "roster/OpenCompetition.h"

#include <algorithm>

#include "platform/Sealing.h"
#include "roster/RosterStore.h"

Result<Bytes32> OpenCompetition::package_digest(ErrorCode when_missing)
{
    if (m_package_digest)
        return *m_package_digest;
    auto const stored = TRY(read_roster_import_digest(database));
    if (!stored || !stored->is_of_competition(roster))
        return fail(when_missing);
    Bytes32 digest;
    // The copy below fills a digest of fixed size, so any other stored length has to fail first.
    if (stored->package_digest.size() != digest.size())
        return fail(ErrorCode::storage_unavailable);
    std::ranges::copy(stored->package_digest, digest.begin());
    // Remembered only after both checks, so a failed call leaves nothing behind and the next one
    // reads again.
    m_package_digest = digest;
    return digest;
}

Result<ProgramScope> OpenCompetition::find_program(std::string_view id, ErrorCode when_unknown)
{
    auto const* program = roster.find_program(id);
    if (!program)
        return fail(when_unknown);
    return ProgramScope { *this, *program, TRY(package_digest()) };
}

Result<Bytes> OpenCompetition::seal(ByteView binding, ByteView record) const
{
    return seal_record(key, binding, record);
}

Result<Bytes> OpenCompetition::unseal(ByteView binding, ByteView sealed) const
{
    return open_sealed_record(key, binding, sealed);
}
