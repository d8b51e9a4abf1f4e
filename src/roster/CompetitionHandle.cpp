#include "roster/CompetitionHandle.h"

#include "platform/Files.h"

Result<CompetitionStep> CompetitionHandle::open_step() const
{
    // To borrow a database that is missing would make an empty one.
    if (!TRY(inspect_plain_file(m_path)))
        return fail(ErrorCode::storage_unavailable);
    return CompetitionStep(std::make_unique<BorrowedDatabase>(TRY(m_databases.borrow(m_path))), m_roster, m_memory);
}
