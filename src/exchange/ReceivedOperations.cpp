/*
 * Tests operations from other computers against the open roster, and stops at the first that
 * doesn't fit. Marks are looked up among the slots of the judging revisions they name; protocols
 * are compared with a setup rebuilt from the roster and then computed on trial. Nothing is written
 * here.
 */
#include "exchange/ReceivedOperations.h"

#include "core/dressage/ScoreSheet.h"
#include "draw/ProgramStarts.h"
#include "results/MarkSlots.h"
#include "results/ResultComputation.h"

Result<> check_received_operations(DesktopRoster const& roster, std::vector<ScoreOperation> const& operations)
{
    // Gathered first, so that the slots are collected once for all operations.
    std::set<Uuid> judging_revision_ids;
    for (auto const& operation : operations)
        judging_revision_ids.insert(operation.judging_revision_id);
    auto const slots = TRY_OR(MarkSlots::collect(roster, judging_revision_ids), ErrorCode::score_sync_invalid);
    for (auto const& operation : operations) {
        auto const slot = TRY(slots.find(key_of(operation)));
        if (operation.actor_id != operation.replica_id || !dressage::validate_mark_step(slot.element, to_decimal(operation.points_milli)))
            return fail(ErrorCode::score_sync_invalid);
    }
    return {};
}

namespace {

// What all protocols of one program are tested against.
struct JumpingProgram {
    ProgramResultsProfile profile;
    Uuid judging_revision_id;
    std::set<Uuid> performance_ids;
};

}

static Result<JumpingProgram> find_jumping_program(DesktopRoster const& roster, Uuid program_id)
{
    auto profile = TRY_OR(resolve_program_results_profile(roster, program_id.to_string()), ErrorCode::jumping_sync_invalid);
    std::set<Uuid> performance_ids;
    for (auto const& start : TRY(collect_program_starts(roster, profile.program)))
        performance_ids.insert(start.performance_id);
    // Parsed before the return, which moves the profile away.
    auto const judging_revision_id = Uuid::parse(profile.judging.id).value();
    return JumpingProgram { std::move(profile), judging_revision_id, std::move(performance_ids) };
}

static Result<> check_protocol(ProgramResultsProfile const& profile, Protocol const& protocol)
{
    auto const& entered_under = protocol.setup;
    // Built from this roster's profile, but with the protocol's own revision, timing and allowed
    // time. The comparison below therefore finds differences in the rest of the setup and not in
    // those norms.
    auto const setup = TRY(build_jumping_results_setup(profile, entered_under.revision, entered_under.timing, entered_under.time_allowed));
    if (setup.revision == 0 || setup != entered_under || protocol.value.setup_fingerprint != jumping_setup_fingerprint(setup))
        return fail(ErrorCode::jumping_sync_invalid);
    // Only whether it can be computed matters; the result is dropped.
    TRY(compute_result_from_input(profile, protocol.value.input, &setup, false));
    return {};
}

Result<> check_received_operations(DesktopRoster const& roster, std::vector<JumpingOperation> const& operations)
{
    std::map<Uuid, JumpingProgram> programs;
    for (auto const& [_1, _2, _3, _4, key, protocol] : operations) {
        // Three protocols of one program resolve it once, at the first.
        auto program = programs.find(key.program_id);
        if (program == programs.end())
            program = programs.emplace(key.program_id, TRY(find_jumping_program(roster, key.program_id))).first;
        auto const& [profile, judging_revision_id, performance_ids] = program->second;
        if (key.judging_revision_id != judging_revision_id || !performance_ids.contains(key.performance_id))
            return fail(ErrorCode::jumping_sync_invalid);
        TRY_OR(check_protocol(profile, protocol), ErrorCode::jumping_sync_invalid);
    }
    return {};
}
