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
    auto review = state.reviews.find({ key.program_id.to_string(), key.performance_id.to_string() });
    if (review == state.reviews.end())
        return nullptr;
    auto const& operations = state.journal.log().operations;
    auto operation = operations.find(review->second);
    return operation != operations.end() && operation->second.key == key ? &operation->second : nullptr;
}

// Changes with everything that the operator is shown.
static std::string token_of(Bytes32 const& package_digest, JumpingOperation const* adopted, std::vector<JumpingOperation const*> const& current)
{
    auto situation = join_bytes(package_digest);
    auto add = [&](JumpingOperation const& operation) {
        append_to(situation, join_bytes(operation.replica_id.high, operation.replica_id.low, operation.counter));
    };
    if (adopted)
        add(*adopted);
    for (auto const* operation : current)
        add(*operation);
    return to_hex(sha256(situation));
}

// The protocols that stand beside each other for a performance, without those that the operator of this computer has decided against.
static std::vector<JumpingOperation const*> find_current_protocols(OperationLog<JumpingOperation> const& log, ProtocolKey const& key, JumpingOperation const* adopted)
{
    std::vector<JumpingOperation const*> current;
    for (auto slot = log.heads.lower_bound({ .key = key }); slot != log.heads.end() && slot->first.key == key; ++slot) {
        for (auto const* operation : current_operations(log, slot->first)) {
            if (!adopted || !clock_precedes(operation->clock, adopted->clock))
                current.push_back(operation);
        }
    }
    sort_by(current, &JumpingOperation::replica_id, &JumpingOperation::counter);
    return current;
}

// Nothing when the performance is settled.
static std::optional<DesktopJumpingSyncRow> build_jumping_review_item(JumpingSyncState const& state, ProtocolKey const& key, DesktopJumpingSetup const* setup)
{
    auto const* adopted = find_adopted_operation(state, key);
    auto operations = find_current_protocols(state.journal.log(), key, adopted);
    if (operations.empty())
        return {};
    auto has_latest_value = [&latest = operations.back()->protocol.value](auto const* operation) { return operation->protocol.value == latest; };
    bool conflicted = !std::ranges::all_of(operations, has_latest_value);
    if (!conflicted && adopted && has_latest_value(adopted))
        return {};

    DesktopJumpingSyncRow row { key.performance_id.to_string(), token_of(state.journal.package_digest(), adopted, operations), conflicted, {} };
    if (adopted && std::ranges::find(operations, adopted) == operations.end())
        operations.push_back(adopted);
    for (auto const* operation : operations) {
        auto const& [entered_under, value] = operation->protocol;
        row.variants.push_back({
            .operation_id = fmt::format("{}:{}", operation->replica_id.to_string(), operation->counter),
            .local = operation == adopted,
            .setup = entered_under,
            .setup_matches = setup && jumping_setup_matches(entered_under, *setup),
            .input = value.input,
        });
    }
    return row;
}

Result<std::vector<DesktopJumpingSyncRow>> list_jumping_review_items(JumpingSyncState const& state, std::string_view program_id, DesktopJumpingSetup const* setup)
{
    auto const id = TRY(parse_id(program_id));
    std::set<ProtocolKey> keys;
    for (auto const& [slot, _] : state.journal.log().heads) {
        if (slot.key.program_id == id)
            keys.insert(slot.key);
    }
    std::vector<DesktopJumpingSyncRow> rows;
    for (auto const& key : keys) {
        if (auto row = build_jumping_review_item(state, key, setup))
            rows.push_back(std::move(*row));
    }
    return rows;
}

static bool is_pending(DesktopJumpingSyncRow const& row, DesktopJumpingSetup const* setup)
{
    auto const adopted = std::ranges::find(row.variants, true, &DesktopJumpingSyncVariant::local);
    return !setup || std::ranges::any_of(row.variants, [&](DesktopJumpingSyncVariant const& variant) {
        return variant.setup_matches && (adopted == row.variants.end() || variant.input != adopted->input);
    });
}

Result<bool> has_pending_protocols(JumpingSyncState const& state, std::string_view program_id, DesktopJumpingSetup const* setup)
{
    auto const rows = TRY(list_jumping_review_items(state, program_id, setup));
    return std::ranges::any_of(rows, [&](auto const& row) { return is_pending(row, setup); });
}

Result<DesktopJumpingSyncVariant const*> find_jumping_variant(DesktopJumpingSyncRow const* row, ConfirmedVariant const& confirmed)
{
    if (!row || row->token != confirmed.token)
        return fail(ErrorCode::jumping_sync_stale);
    auto const variant = std::ranges::find(row->variants, confirmed.operation_id, &DesktopJumpingSyncVariant::operation_id);
    if (variant == row->variants.end())
        return fail(ErrorCode::jumping_sync_stale);
    if (!variant->setup_matches)
        return fail(ErrorCode::jumping_sync_setup_mismatch);
    return &*variant;
}

Result<> record_jumping_protocol(OpenCompetition& competition, DesktopRosterProgram const& program, ProtocolToRecord const& save)
{
    if (!program.judging)
        return fail(ErrorCode::jumping_sync_invalid);
    ProtocolKey const key { TRY(parse_id(program.id)), TRY(parse_id(save.performance_id)), TRY(parse_id(program.judging->id)) };
    auto state = TRY(read_jumping_log_state(competition));
    auto const row = build_jumping_review_item(state, key, save.setup);
    if (save.confirmed_variant) {
        auto const* variant = TRY(find_jumping_variant(row ? &*row : nullptr, *save.confirmed_variant));
        if (variant->input != save.input || !save.paper_confirmed)
            return fail(ErrorCode::jumping_sync_stale);
    } else if (row && is_pending(*row, save.setup)) {
        return fail(ErrorCode::jumping_sync_pending);
    }

    if (!save.paper_confirmed)
        return {};
    if (!save.setup)
        return fail(ErrorCode::results_setup_required);
    return append_local_protocol(state, key, { *save.setup, { jumping_setup_fingerprint(*save.setup), save.input } });
}
