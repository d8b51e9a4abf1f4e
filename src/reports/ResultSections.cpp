/*
 * Builds the printed results sections of a program, one for each chosen class. The notes about
 * judging rules are written first from the results of the program, then add_result_table fills the
 * columns and rows, and the closing notes follow. The table has to come before those closing
 * notes, because one of them depends on whether any rows were added.
 */
#include "reports/ResultSections.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/Collect.h"
#include "reports/ReportTexts.h"
#include "reports/ResultTable.h"

// The judges stand in the order of their assignments, the same order in which the dressage table
// gets its judge columns.
static std::string describe_judges(std::vector<DesktopJudgeAssignment> const& assignments)
{
    std::vector<std::string> judges;
    for (auto const& judge : assignments)
        judges.push_back(fmt::format("{} — {}", label_of(judge.position), judge.judge_name));
    return fmt::format("Судейская коллегия: {}.", fmt::join(judges, ", "));
}

static std::string describe_timing(DesktopJumpingSetup const& setup)
{
    std::vector<std::string> norms;
    // Stops at the shorter list: with two allowed times and one limit, only phase 1 is written and
    // no index runs past an end.
    for (std::size_t i = 0; i < std::min(setup.time_allowed.size(), setup.time_limits.size()); ++i)
        norms.push_back(fmt::format("фаза {}: {} с / {} с", i + 1, with_decimal_comma(setup.time_allowed[i]), with_decimal_comma(setup.time_limits[i])));
    return fmt::format("Хронометраж: {}. Нормы / пределы: {}. Редакция {}.",
        setup.timing == jumping::Timing::Electronic ? "электронный" : "ручной", fmt::join(norms, ", "), setup.revision);
}

static std::vector<std::string> describe_rules(std::optional<ResultsOverview> const& results)
{
    if (!results)
        return { "Для программы нет доступных локальных результатов." };
    auto const& profile = results->view.profile;
    std::vector<std::string> notes { fmt::format("Профиль: {}.", profile.label) };
    if (!profile.assignments.empty())
        notes.push_back(describe_judges(profile.assignments));
    // Dressage ends here, as the timing and phase notes belong to jumping alone.
    if (profile.rules == JudgingRules::Dressage) {
        notes.push_back("Ошибки: схемы / технические. Штраф указан в процентных пунктах.");
        return notes;
    }
    if (auto const& setup = results->view.jumping_setup)
        notes.push_back(describe_timing(*setup));
    notes.push_back("Штрафы фаз: препятствия / время / всего.");
    return notes;
}

static Result<DesktopReportSection> build_result_section(ReportProgramContext const& context, DesktopRosterClass const& ranking)
{
    auto const& program = context.program;
    DesktopReportSection section {
        .program_id = program.id,
        .class_id = ranking.id,
        .notes = describe_rules(context.results),
    };
    section.heading = TRY(format_program_caption(program)) + " · " + ranking.name;
    if (program.judging)
        section.judging_revision_id = program.judging->id;

    TRY(add_result_table(section, context, ranking));

    if (ranking.is_team)
        section.notes.push_back("Индивидуальные места пар в командном зачёте.");
    // Without results, or without rows, there are no places to wait for, so the note is left out.
    if (context.results && !section.rows.empty() && context.places_of(ranking).empty())
        section.notes.push_back("Места появятся после подтверждения результатов всех пар зачёта.");
    add_arena(section.notes, program);
    return section;
}

// Without a class_id every class is taken. An id that matches no class selects nothing, which is
// not treated as a failure here.
Result<std::vector<DesktopReportSection>> build_result_sections(ReportProgramContext const& context, std::optional<std::string> const& class_id)
{
    std::vector<DesktopRosterClass const*> classes;
    for (auto const& [id, ranking] : context.classes) {
        if (!class_id || id == *class_id)
            classes.push_back(ranking);
    }
    return collect_all_or_first_failure(classes, [&](DesktopRosterClass const* ranking) { return build_result_section(context, *ranking); });
}
