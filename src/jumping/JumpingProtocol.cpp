/*
 * Ties the members of the protocol records to their JSON keys and tells which set-ups time alike.
 * The revision is passed on with a set-up but counts neither in the comparison nor in the
 * fingerprint.
 */
#include "jumping/JumpingProtocol.h"

#include "base/Hex.h"
#include "platform/Sealing.h"

static constexpr json::Field setup_fields[] {
    json::field<&DesktopJumpingSetup::revision>("revision"),
    json::field<&DesktopJumpingSetup::timing>("timing"),
    json::field<&DesktopJumpingSetup::time_allowed>("timeAllowed"),
    json::field<&DesktopJumpingSetup::time_limits>("timeLimits"),
    json::field<&DesktopJumpingSetup::elapsed_step>("elapsedStep"),
};
json::Table const DesktopJumpingSetup::fields { "DesktopJumpingSetup", json::closed, setup_fields };

bool jumping_setup_matches(DesktopJumpingSetup a, DesktopJumpingSetup const& b)
{
    // The parameter is a copy, so the caller's set-up keeps its revision. Revisions 3 and 4 with
    // the same times match.
    a.revision = b.revision;
    return a == b;
}

std::string jumping_setup_fingerprint(DesktopJumpingSetup const& setup)
{
    // The members are hashed by position, so another order changes every fingerprint. A member
    // added to the set-up enters the comparison above by itself, but this tuple only by hand; the
    // two have to agree.
    return to_hex(sha256(bytes_of(json::write(std::tuple { setup.timing, setup.time_allowed, setup.time_limits, setup.elapsed_step }))));
}

static constexpr json::Field key_fields[] {
    json::field<&ProtocolKey::program_id, json::CanonicalUuid>("programId"),
    json::field<&ProtocolKey::performance_id, json::CanonicalUuid>("performanceId"),
    json::field<&ProtocolKey::judging_revision_id, json::CanonicalUuid>("judgingRevisionId"),
};
json::Table const ProtocolKey::fields { "ProtocolKey", json::closed, key_fields };

static constexpr json::Field value_fields[] {
    json::field<&ProtocolValue::setup_fingerprint>("setupFingerprint"),
    json::field<&ProtocolValue::input>("input"),
};
json::Table const ProtocolValue::fields { "ProtocolValue", json::closed, value_fields };

static constexpr json::Field protocol_fields[] {
    json::field<&Protocol::setup>("setup"),
    json::field<&Protocol::value>("value"),
};
json::Table const Protocol::fields { "Protocol", json::closed, protocol_fields };
