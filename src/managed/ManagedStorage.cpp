/*
 * Checks the code that an operator types, either against the stored operators or against codes
 * held in memory, and turns a new one into a stored operator. prove_operator only reads the
 * pending codes; keep_operator then adds the operator to the authorization state, but neither
 * removes the pending code nor touches the attempts. One mutex guards the pending list, so a
 * single call is atomic and a sequence of calls is not.
 */
#include "managed/ManagedStorage.h"

#include <algorithm>

#include "base/Text.h"
#include "platform/Clock.h"

static constexpr std::uint64_t longest_wait = 60 * 60 * 1000;

bool PendingOperatorCodes::Entry::is(Channel other_channel, std::string_view other_account, OperatorCode const& other_code) const
{
    return channel == other_channel && account_id == other_account && code == other_code;
}

void PendingOperatorCodes::add(Channel channel, std::string account_id, OperatorCode const& code)
{
    std::lock_guard const lock(m_mutex);
    auto const now = milliseconds_since_start();
    // Old entries are dropped only when a code is added, so contains has to compare the time
    // itself.
    std::erase_if(m_entries, [&](Entry const& entry) { return entry.expires_at <= now; });
    m_entries.push_back({ channel, std::move(account_id), code, now + longest_wait });
}

bool PendingOperatorCodes::contains(Channel channel, std::string_view account_id, OperatorCode const& code) const
{
    std::lock_guard const lock(m_mutex);
    return std::ranges::any_of(m_entries, [&](Entry const& entry) { return entry.is(channel, account_id, code) && milliseconds_since_start() < entry.expires_at; });
}

void PendingOperatorCodes::remove(Channel channel, std::string_view account_id, OperatorCode const& code)
{
    std::lock_guard const lock(m_mutex);
    std::erase_if(m_entries, [&](Entry const& entry) { return entry.is(channel, account_id, code); });
}

Result<OperatorProof> prove_operator(Authorization& authorization, ManagedStorage const& storage, Channel channel, std::string_view account_id, std::optional<std::string> const& typed_code)
{
    constexpr auto refusal = ErrorCode::managed_operator_code_invalid;

    auto& attempts = authorization.state.attempts;
    // Returning before count_failure means that blank input, or a try during the wait, neither
    // raises the count nor prolongs the wait.
    if (attempts.are_locked(authorization.now) || !typed_code || trim(*typed_code).empty())
        return fail(refusal);
    auto const& operators = authorization.state.operators;
    auto const known = std::ranges::find_if(operators, [&](Operator const& entry) { return entry.channel == channel && entry.account_id == account_id; });
    bool const is_new = known == operators.end();
    auto const code = OperatorCode::parse(*typed_code);
    // known may be dereferenced only when is_new is false. A stored account is held to its own
    // code, and a pending code for it is not considered.
    if (!code || !(is_new ? storage.pending_codes.contains(channel, account_id, *code) : known->has_code(authorization.secret, *code))) {
        attempts.count_failure(authorization.now);
        return fail(refusal);
    }
    attempts = {};
    return OperatorProof { *code, is_new };
}

Result<> keep_operator(Authorization& authorization, Channel channel, std::string_view account_id, OperatorProof const& proof)
{
    // If make fails, TRY returns before push_back, and the list stays as it was.
    if (proof.is_new)
        authorization.state.operators.push_back(TRY(Operator::make(authorization.secret, channel, std::string(account_id), proof.code)));
    return {};
}
