/*
 * Accepts a record only when its reason fits its disposition, and passes on the paper confirmation
 * without requiring it.
 */
#include "core/dressage/OfficialRecord.h"

#include "core/dressage/Violation.h"

namespace dressage {

RuleResult<OfficialRecordResponse> check_official_record_request(OfficialRecord const& record)
{
    auto const& reason = record.reason;
    // Withdrawn needs a reason just as Eliminated does, and SchemeErrors is refused for both.
    bool is_consistent = record.disposition == Disposition::Score
        ? !reason
        : reason && !std::holds_alternative<SchemeErrors>(*reason);
    if (!is_consistent)
        return fail(invalid_official_record.at("reason"));
    return OfficialRecordResponse { .paper_confirmed = record.paper_confirmed };
}

}
