/*
 * Defines how the status of an operator code is written as JSON and how it is made from access to
 * a slot.
 */
#include "commands/ManagedCopy.h"

namespace commands {

static constexpr json::Field code_status_fields[] {
    json::field<&ManagedOperatorCodeStatus::slot_id>("slotId"),
    json::field<&ManagedOperatorCodeStatus::operator_code>("operatorCode"),
    json::field<&ManagedOperatorCodeStatus::checked_at>("checkedAt"),
    json::field<&ManagedOperatorCodeStatus::expires_at>("expiresAt"),
};
json::Table const ManagedOperatorCodeStatus::fields { "ManagedOperatorCodeStatus", json::closed, code_status_fields };

ManagedOperatorCodeStatus code_status_of(SlotAccess const& access)
{
    // The operator code is left empty, so a status made here doesn't carry one; the expiry is that
    // of the grant.
    return { access.slot_id, {}, access.checked_at(), access.grant.expires_at };
}

}
