/*
 * Finds for the key of a mark the program, the pair, the judge and the line of the sheet that it
 * belongs to. Collecting prepares the dressage programs of the wanted judging revisions once, and
 * each lookup then searches these. A slot found holds references, among them one to the pair's
 * name inside this object, so the object must outlive it.
 */
#include "results/MarkSlots.h"

#include <algorithm>

#include "draw/ProgramStarts.h"

static Result<std::map<Uuid, std::string>> pairs_by_performance(DesktopRoster const& roster, DesktopRosterProgram const& program)
{
    std::map<Uuid, std::string> pairs_by_entry;
    for (auto const& entry : roster.entries) {
        if (entry.program_id == program.id)
            pairs_by_entry.emplace(Uuid::parse(entry.id).value(), entry.athlete_name + " / " + entry.horse_name);
    }
    std::map<Uuid, std::string> pairs;
    // A performance with several entries is named after its first one.
    for (auto const& start : TRY(collect_program_starts(roster, program)))
        pairs.emplace(start.performance_id, pairs_by_entry.at(start.entries.front().entry_id));
    return pairs;
}

Result<MarkSlots> MarkSlots::collect(DesktopRoster const& roster, std::set<Uuid> const& judging_revision_ids)
{
    MarkSlots slots;
    for (auto const& program : roster.programs) {
        // Such a program is passed over even if its revision was asked for; a later lookup under
        // that revision fails with score_sync_invalid.
        if (!program.judging || rules_of(program.discipline) != JudgingRules::Dressage)
            continue;
        auto const judging_revision_id = Uuid::parse(program.judging->id).value();
        if (!judging_revision_ids.contains(judging_revision_id))
            continue;
        auto profile = TRY(resolve_program_results_profile(roster, program.id));
        auto pairs = TRY(pairs_by_performance(roster, program));
        // A key names the revision and not the program, so two programs under one revision would
        // leave it open which is meant.
        if (!slots.m_programs.emplace(judging_revision_id, Program { std::move(profile), std::move(pairs) }).second)
            return fail(ErrorCode::score_sync_invalid);
    }
    return slots;
}

Result<MarkSlot> MarkSlots::find(MarkKey const& key) const
{
    auto const program = m_programs.find(key.judging_revision_id);
    if (program == m_programs.end())
        return fail(ErrorCode::score_sync_invalid);
    auto const& [profile, pairs] = program->second;
    auto const& [sheet, panel] = std::get<ProgramResultsProfile::Dressage>(profile.rules);
    auto const pair = pairs.find(key.performance_id);
    auto const judge = std::ranges::find(panel, key.judge_id, &dressage::JudgeAssignment::judge);
    auto const element = std::ranges::find(sheet.elements, key.element_id, &dressage::ScoreElement::id);
    if (pair == pairs.end() || judge == panel.end() || element == sheet.elements.end())
        return fail(ErrorCode::score_sync_invalid);
    // The panel and the assignments run in the same order, so the judge's place in one is the
    // index in the other: the third judge of the panel has assignments[2]. The check above must
    // come first, as the end of the panel is no valid index.
    return MarkSlot { profile.program, pair->second, profile.judging.assignments[judge - panel.begin()], *element };
}
