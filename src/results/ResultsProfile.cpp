/*
 * Finds the rules and the deciding judge for a program of the open roster. The program, the
 * versions and the deciding position are checked before the discipline's own profile is looked up,
 * and each failed check gives the same error. The answer refers into the roster and must not
 * outlive it.
 */
#include "results/ResultsProfile.h"

#include <algorithm>

#include "base/Collect.h"

static constexpr ErrorCode unavailable = ErrorCode::results_unavailable;

static Result<dressage::JudgeAssignment> judge_of(DesktopJudgeAssignment const& assignment)
{
    // The rules have the same letters in another order, and no jury.
    auto const position = find_by_name<JudgePosition>(name_of(assignment.position));
    // One position without a counterpart makes the whole judging unsupported, since dressage_rules
    // stops at the first failure.
    if (!position)
        return fail(unavailable);
    return dressage::JudgeAssignment { Uuid::parse(assignment.judge_person_id).value(), *position };
}

static Result<ProgramResultsProfile::Dressage> dressage_rules(DesktopRosterJudging const& judging)
{
    auto const* sheet = dressage::find_score_profile(judging.profile_id, judging.profile_version);
    auto panel = TRY(collect_all_or_first_failure(judging.assignments, judge_of));
    if (!sheet || !dressage::check_judge_panel(panel))
        return fail(unavailable);
    return ProgramResultsProfile::Dressage { *sheet, std::move(panel) };
}

static Result<jumping::Profile> jumping_rules(DesktopRosterJudging const& judging)
{
    auto const* profile = jumping::find_jumping_profile(judging.profile_id, judging.profile_version);
    // The caller has already found a jury among the assignments, so with exactly one assignment
    // that one is the jury.
    if (!profile || judging.assignments.size() != 1)
        return fail(unavailable);
    return *profile;
}

Result<ProgramResultsProfile> resolve_program_results_profile(DesktopRoster const& roster, std::string_view program_id)
{
    auto const* program = roster.find_program(program_id);
    auto const rules = program ? rules_of(program->discipline) : std::nullopt;
    if (!rules || !program->judging)
        return fail(unavailable);
    auto const& judging = *program->judging;
    // The judging carries a core version of its own, so it can be refused even where the roster's
    // version matches.
    if (roster.abi_version != "1" || roster.core_version != core_version || judging.core_version != core_version)
        return fail(unavailable);
    // A program that names no profile goes by its judging alone; one that does must agree with it
    // in both id and version.
    if (program->profile && (program->profile->profile_id != judging.profile_id || program->profile->profile_version != judging.profile_version))
        return fail(unavailable);

    bool const is_dressage = rules == JudgingRules::Dressage;
    // Dressage is decided at C and show jumping by the jury. The id of this assignment is kept by
    // reference.
    auto const deciding = std::ranges::find(judging.assignments, is_dressage ? JudgingPanel::C : JudgingPanel::Jury, &DesktopJudgeAssignment::position);
    if (deciding == judging.assignments.end())
        return fail(unavailable);
    if (is_dressage)
        return ProgramResultsProfile { *program, judging, deciding->id, TRY(dressage_rules(judging)) };
    return ProgramResultsProfile { *program, judging, deciding->id, TRY(jumping_rules(judging)) };
}
