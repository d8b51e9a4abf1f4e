/*
 * Shows the operator where the journal's protocols of a performance differ from the adopted one,
 * and records the protocol that is decided on. find_logged_protocols() gathers the current
 * operations and the adopted one, and both the review rows and the check for pending protocols
 * rest on it. A row carries a token made from what it was built of. When a variant is confirmed,
 * record_jumping_protocol() builds the row again and goes on only if the token is still the same.
 */
#include "jumping/ProtocolReview.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/Collect.h"
#include "base/Hex.h"
#include "platform/Sealing.h"

static constexpr json::Field variant_fields[] {
    json::field<&DesktopJumpingSyncVariant::operation_id>("operationId"),
    json::field<&DesktopJumpingSyncVariant::local>("local"),
    json::field<&DesktopJumpingSyncVariant::setup>("setup"),
    json::field<&DesktopJumpingSyncVariant::setup_matches>("setupMatches"),
    json::field<&DesktopJumpingSyncVariant::input>("input"),
};
json::Table const DesktopJumpingSyncVariant::fields { "DesktopJumpingSyncVariant", json::closed, variant_fields };

static constexpr json::Field row_fields[] {
    json::field<&DesktopJumpingSyncRow::performance_id>("performanceId"),
    json::field<&DesktopJumpingSyncRow::token>("token"),
    json::field<&DesktopJumpingSyncRow::conflicted>("conflicted"),
    json::field<&DesktopJumpingSyncRow::variants>("variants"),
};
json::Table const DesktopJumpingSyncRow::fields { "DesktopJumpingSyncRow", json::closed, row_fields };

static Result<Uuid> parse_id(std::string_view text)
{
    return parse_journal_id(JournalOf<JumpingOperation>::kind, text);
}

// The operation that this computer has adopted, if it stands under this very judging revision.
static JumpingOperation const* find_adopted_operation(JumpingSyncState const& state, ProtocolKey const& key)
{
    // Reviews are kept without the judging revision, so the one found may lead to an operation
    // under another revision. The comparison of keys below turns that into null. The pointer
    // returned leads into the log that the state holds.
    auto review = state.reviews.find({ key.program_id.to_string(), key.performance_id.to_string() });
    if (review == state.reviews.end())
        return nullptr;
    auto const& operations = state.journal.log().operations;
    auto operation = operations.find(review->second);
    return operation != operations.end() && operation->second.key == key ? &operation->second : nullptr;
}

namespace {

// What the journal has for a performance.
struct LoggedProtocols {
    // They stand beside each other, without those that the operator of this computer has decided against.
    std::vector<JumpingOperation const*> current;
    JumpingOperation const* adopted; // by this computer, or null; others may have replaced it

    bool is_settled() const
    {
        // Compares fingerprint and input, so the same result entered on another computer under
        // equal norms is settled. With no current operations this is true; with some but none
        // adopted it is false.
        return std::ranges::all_of(current, [&](auto const* operation) { return adopted && operation->protocol.value == adopted->protocol.value; });
    }

    // Whether another one than this, which may be null, was entered under these norms of time.
    bool have_other_than(DesktopResultInput const* input, DesktopJumpingSetup const& setup) const
    {
        return std::ranges::any_of(current, [&](auto const* operation) {
            auto const& [entered_under, value] = operation->protocol;
            // With a null input every operation under these norms counts. If X and Y were entered
            // under them, asking with X gives true because of Y.
            return jumping_setup_matches(entered_under, setup) && !(input && value.input == *input);
        });
    }

    bool are_pending(DesktopJumpingSetup const& setup) const { return have_other_than(adopted ? &adopted->protocol.value.input : nullptr, setup); }
};

}

static LoggedProtocols find_logged_protocols(JumpingSyncState const& state, ProtocolKey const& key)
{
    LoggedProtocols logged { {}, find_adopted_operation(state, key) };
    auto const& log = state.journal.log();
    // Slots are ordered by key and then by fingerprint. The search starts with an empty
    // fingerprint, which sorts first, so the loop meets every slot of this key, whatever its
    // norms.
    for (auto slot = log.heads.lower_bound({ .key = key }); slot != log.heads.end() && slot->first.key == key; ++slot) {
        for (auto const* operation : current_operations(log, slot->first)) {
            // An operation whose clock precedes the adopted one's was already known when that was
            // written. With {A:1, B:1} adopted, {A:1} is dropped, while {C:1} was entered
            // independently and stays.
            if (!logged.adopted || !clock_precedes(operation->clock, logged.adopted->clock))
                logged.current.push_back(operation);
        }
    }
    // The slots come in the order of fingerprints; sorting by id fixes the order in which the
    // variants are listed and the token is hashed.
    sort_by(logged.current, &JumpingOperation::replica_id, &JumpingOperation::counter);
    return logged;
}

// Changes with everything that the operator is shown.
static std::string token_of(Bytes32 const& package_digest, LoggedProtocols const& logged, DesktopResultInput const* saved)
{
    // An operation goes in by its id alone. The saved input has no such id, so its whole JSON goes
    // in.
    auto situation = join_bytes(package_digest);
    auto add = [&](JumpingOperation const& operation) {
        append_to(situation, join_bytes(operation.replica_id.high, operation.replica_id.low, operation.counter));
    };
    if (logged.adopted)
        add(*logged.adopted);
    for (auto const* operation : logged.current)
        add(*operation);
    if (saved)
        append_to(situation, json::write(*saved));
    return to_hex(sha256(situation));
}

// Nothing when the performance is settled. What is saved here may be null.
static std::optional<DesktopJumpingSyncRow> build_jumping_review_item(JumpingSyncState const& state, ProtocolKey const& key, DesktopJumpingSetup const* setup, DesktopResultInput const* saved)
{
    auto const logged = find_logged_protocols(state, key);
    if (logged.is_settled())
        return {};
    auto operations = logged.current;
    // There is at least one operation here, since none would have been settled. Values X and X
    // give false, X and Y give true. It is worked out before the adopted operation is added, so a
    // single newer protocol that differs from the adopted one gives a row without a conflict.
    bool const conflicted = !std::ranges::all_of(operations, [&](auto const* operation) { return operation->protocol.value == operations.back()->protocol.value; });
    DesktopJumpingSyncRow row { .performance_id = key.performance_id.to_string(), .conflicted = conflicted };
    // An adopted operation that others have replaced is no longer current, but the operator still
    // gets to see it.
    if (logged.adopted && std::ranges::find(operations, logged.adopted) == operations.end())
        operations.push_back(logged.adopted);
    for (auto const* operation : operations) {
        auto const& [entered_under, value] = operation->protocol;
        row.variants.push_back({
            .operation_id = fmt::format("{}:{}", operation->replica_id.to_string(), operation->counter),
            .local = operation == logged.adopted,
            .setup = entered_under,
            .setup_matches = setup && jumping_setup_matches(entered_under, *setup),
            .input = value.input,
        });
    }
    // Reads through the saved pointer, so it may run only after the null check in the condition
    // below. An equal input under other norms counts only if it is the adopted one.
    auto const is_saved = [&](DesktopJumpingSyncVariant const& variant) { return (variant.local || variant.setup_matches) && variant.input == *saved; };
    if (!setup || !saved || std::ranges::any_of(row.variants, is_saved))
        saved = nullptr;
    else
        row.variants.push_back({ .setup = *setup, .setup_matches = true, .input = *saved });
    // By now the saved input is null unless it was added as a variant of its own, so it changes
    // the token only in that case.
    row.token = token_of(state.journal.package_digest(), logged, saved);
    return row;
}

static Result<std::set<ProtocolKey>> find_logged_keys(JumpingSyncState const& state, std::string_view program_id)
{
    auto const id = TRY(parse_id(program_id));
    std::set<ProtocolKey> keys;
    // A key has one head for each fingerprint; the set folds them into one, so that a performance
    // is not listed twice under the same judging revision.
    for (auto const& [slot, _] : state.journal.log().heads) {
        if (slot.key.program_id == id)
            keys.insert(slot.key);
    }
    return keys;
}

Result<std::vector<DesktopJumpingSyncRow>> list_jumping_review_items(JumpingSyncState const& state, std::string_view program_id, DesktopJumpingSetup const* setup, SavedProtocols const& saved)
{
    std::vector<DesktopJumpingSyncRow> rows;
    for (auto const& key : TRY(find_logged_keys(state, program_id))) {
        // A performance without a saved protocol is still reviewed, with null in its place.
        auto const protocol = saved.find(key.performance_id.to_string());
        if (auto row = build_jumping_review_item(state, key, setup, protocol == saved.end() ? nullptr : protocol->second))
            rows.push_back(std::move(*row));
    }
    return rows;
}

Result<bool> has_pending_protocols(JumpingSyncState const& state, std::string_view program_id, DesktopJumpingSetup const* setup)
{
    auto const keys = TRY(find_logged_keys(state, program_id));
    return std::ranges::any_of(keys, [&](ProtocolKey const& key) {
        auto const logged = find_logged_protocols(state, key);
        // With a set-up, only protocols entered under its norms count. If the one unsettled
        // protocol was entered under other norms, the answer is false with the set-up and true
        // without it.
        return setup ? logged.are_pending(*setup) : !logged.is_settled();
    });
}

Result<DesktopJumpingSyncVariant const*> find_jumping_variant(DesktopJumpingSyncRow const* row, ConfirmedVariant const& confirmed)
{
    // No row means that the performance has been settled since, which is as stale as a changed
    // token. The variant returned lies inside the row, so the caller has to keep the row while
    // using it.
    if (!row || row->token != confirmed.token)
        return fail(ErrorCode::jumping_sync_stale);
    auto const variant = std::ranges::find_if(row->variants, [&](auto const& variant) { return variant.operation_id == confirmed.operation_id; });
    if (variant == row->variants.end())
        return fail(ErrorCode::jumping_sync_stale);
    if (!variant->setup_matches)
        return fail(ErrorCode::jumping_sync_setup_mismatch);
    return &*variant;
}

Result<> record_jumping_protocol(OpenCompetition& competition, DesktopRosterProgram const& program, ProtocolToRecord const& save)
{
    // With neither a confirmed paper nor a chosen variant, nothing goes into the journal, and this
    // is no error.
    if (!save.paper_confirmed && !save.confirmed_variant)
        return {};
    if (!save.setup)
        return fail(ErrorCode::results_setup_required);
    if (!program.judging)
        return fail(ErrorCode::jumping_sync_invalid);
    ProtocolKey const key { TRY(parse_id(program.id)), TRY(parse_id(save.performance_id)), TRY(parse_id(program.judging->id)) };
    auto state = TRY(read_jumping_log_state(competition));
    if (save.confirmed_variant) {
        // Built from the journal as it is now, so an operation that has arrived since the operator
        // looked changes the token and the confirmation fails.
        auto const row = build_jumping_review_item(state, key, save.setup, save.saved);
        auto const* variant = TRY(find_jumping_variant(row ? &*row : nullptr, *save.confirmed_variant));
        // Adopting a variant means saving exactly its input; a changed one has to be entered
        // without a variant.
        if (variant->input != save.input || !save.paper_confirmed)
            return fail(ErrorCode::jumping_sync_stale);
    } else {
        auto const logged = find_logged_protocols(state, key);
        // If X is current and not adopted, entering X goes through because it agrees, while Y is
        // refused until the operator has decided. If X is the adopted one and stands alone, Y goes
        // through as a correction.
        if (logged.are_pending(*save.setup) && logged.have_other_than(&save.input, *save.setup))
            return fail(ErrorCode::jumping_sync_pending);
    }
    // Adopting another computer's variant also writes a new operation of this computer, and the
    // review then points to that one.
    return append_local_protocol(state, key, { *save.setup, { jumping_setup_fingerprint(*save.setup), save.input } });
}
