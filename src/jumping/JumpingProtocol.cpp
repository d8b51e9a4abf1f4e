#include "jumping/JumpingProtocol.h"

static constexpr json::Field setup_fields[] {
    json::field<&DesktopJumpingSetup::revision>("revision"),
    json::field<&DesktopJumpingSetup::timing>("timing"),
    json::field<&DesktopJumpingSetup::time_allowed>("timeAllowed"),
    json::field<&DesktopJumpingSetup::time_limits>("timeLimits"),
    json::field<&DesktopJumpingSetup::elapsed_step>("elapsedStep"),
};
json::Table const DesktopJumpingSetup::fields { "DesktopJumpingSetup", json::closed, setup_fields };

static constexpr json::Field key_fields[] {
    json::field<&ProtocolKey::program_id>("programId"),
    json::field<&ProtocolKey::performance_id>("performanceId"),
    json::field<&ProtocolKey::judging_revision_id>("judgingRevisionId"),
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
