/*
 * Reads the draw and results of a program and hands their inputs on to be sorted by mark key.
 */
#include "results/SavedMarks.h"

#include "draw/DrawStore.h"
#include "results/Results.h"

std::vector<SavedInput> saved_inputs(DesktopResultsView const& view)
{
    std::vector<SavedInput> inputs;
    for (auto const& row : view.rows)
        inputs.push_back({ row.performance_id, row.current ? &row.current->input : nullptr });
    return inputs;
}

Result<MarksByKey> program_saved_marks(OpenCompetition& competition, DesktopRosterProgram const& program)
{
    auto const draw = TRY(load_roster_program(competition, program.id));
    auto const results = TRY(compute_results_overview(competition, program, draw));
    if (!results)
        return fail(ErrorCode::score_sync_invalid);
    // The inputs point into the rows of the results, which therefore have to stay alive throughout
    // this call.
    return saved_marks_by_slot(program, saved_inputs(results->view));
}
