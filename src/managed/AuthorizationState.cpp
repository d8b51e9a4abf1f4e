/*
 * Describes the stored form of what this installation knows of operators and copies, and seals
 * with an operator's code. The code itself is not stored. A verifier shows that a code is right by
 * opening to a known text, and the roster key of a copy lies in a second envelope. Both also need
 * the installation's secret and a context that has to be the same for sealing and opening.
 */
#include "managed/AuthorizationState.h"

#include <fmt/format.h>

#include <algorithm>

static constexpr json::Field operator_fields[] {
    json::field<&Operator::channel>("channel"),
    json::field<&Operator::account_id>("account_id"),
    json::field<&Operator::verifier>("verifier"),
};
json::Table const Operator::fields { "Operator", json::closed, operator_fields };

static constexpr json::Field slot_fields[] {
    json::field<&ManagedSlot::id>("id"),
    json::field<&ManagedSlot::channel>("channel"),
    json::field<&ManagedSlot::grant>("grant"),
    json::field<&ManagedSlot::receipt>("receipt"),
    json::field<&ManagedSlot::transfers>("transfers"),
    json::field<&ManagedSlot::status_key>("status_key"),
    json::field<&ManagedSlot::wrapped_roster>("wrapped_roster"),
};
json::Table const ManagedSlot::fields { "Slot", json::closed, slot_fields };

static constexpr json::Field state_fields[] {
    json::field<&AuthorizationState::clock>("clock"),
    json::field<&AuthorizationState::operators>("operators"),
    json::field<&AuthorizationState::workspaces>("workspaces"),
    json::field<&AuthorizationState::attempts>("attempts"),
};
json::Table const AuthorizationState::fields { "State", json::closed, state_fields };

// What every verifier holds. Its length is fixed by the stores that exist.
static constexpr std::string_view verifier_text = "trevalon operator code";
static_assert(verifier_text.size() == 22);

// The channel and the account are part of the context, so a verifier that is copied to another
// account does not open there, even with the same code.
static std::string verifier_context(Channel channel, std::string_view account_id)
{
    return fmt::format("trevalon.offline-workspace.operator:1:{}:{}", name_of(channel), account_id);
}

Result<Operator> Operator::make(InstallationSecret const& secret, Channel channel, std::string account_id, OperatorCode const& code)
{
    // Sealed before the next line moves account_id away, since the context is made from it.
    auto verifier = TRY(CodeEnvelope::seal(secret, code, verifier_context(channel, account_id), bytes_of(verifier_text)));
    return Operator { channel, std::move(account_id), std::move(verifier) };
}

// A wrong code and a verifier that cannot be opened both give false. The caller learns no reason.
bool Operator::has_code(InstallationSecret const& secret, OperatorCode const& code) const
{
    auto const text = verifier.open(secret, code, verifier_context(channel, account_id));
    return text && text_of(*text) == verifier_text;
}

// The roster key is bound to the grant. Where a new grant has another binding text, the key must
// be unwrapped with the old grant and wrapped again with the new one.
static std::string roster_context(OfflineGrant const& grant)
{
    return "trevalon.offline-workspace.roster-key:1:" + grant.binding_text();
}

Result<> ManagedSlot::wrap_roster_key(InstallationSecret const& secret, OperatorCode const& code, OfflineGrant const& grant, Bytes32 const& roster_key)
{
    // If sealing fails, the earlier envelope stays as it was.
    wrapped_roster = TRY(CodeEnvelope::seal(secret, code, roster_context(grant), roster_key));
    return {};
}

Result<Bytes32> ManagedSlot::unwrap_roster_key(InstallationSecret const& secret, OperatorCode const& code, OfflineGrant const& grant) const
{
    auto const bytes = TRY(wrapped_roster.open(secret, code, roster_context(grant)));
    Bytes32 key;
    // The size is checked before copying, because the copy below writes as many bytes as the
    // envelope held, and key has room for 32.
    if (bytes.size() != key.size())
        return fail(ErrorCode::managed_operator_code_invalid);
    std::ranges::copy(bytes, key.begin());
    return key;
}
