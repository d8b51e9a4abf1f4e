/*
 * Works out for each program of the open competition how far it is prepared: entries, start list,
 * judging, timing and saved results. The values are filled in step by step from the order in force
 * and the overview of results, so a program whose entries make no starts returns early with what
 * is known by then. Any other error fails the whole answer.
 */
#include "results/Readiness.h"

#include <algorithm>

#include "coordination/OrderInForce.h"
#include "results/Results.h"

static constexpr json::Field program_fields[] {
    json::field<&DesktopProgramReadiness::program_id>("programId"),
    json::field<&DesktopProgramReadiness::name>("name"),
    json::field<&DesktopProgramReadiness::admitted_count>("admittedCount"),
    json::field<&DesktopProgramReadiness::has_start_list>("hasStartList"),
    json::field<&DesktopProgramReadiness::judging_ready>("judgingReady"),
    json::field<&DesktopProgramReadiness::timing_ready>("timingReady"),
    json::field<&DesktopProgramReadiness::saved_result_count>("savedResultCount"),
};
json::Table const DesktopProgramReadiness::fields { "DesktopProgramReadiness", json::closed, program_fields };

static constexpr json::Field readiness_fields[] {
    json::field<&DesktopReadiness::app_version>("appVersion"),
    json::field<&DesktopReadiness::schema_version>("schemaVersion"),
    json::field<&DesktopReadiness::programs>("programs"),
};
json::Table const DesktopReadiness::fields { "DesktopReadiness", json::closed, readiness_fields };

static Result<DesktopProgramReadiness> compute_program_readiness(OpenCompetition& competition, DesktopRosterProgram const& program)
{
    DesktopProgramReadiness readiness { .program_id = program.id, .name = program.name };
    readiness.admitted_count = static_cast<std::uint32_t>(std::ranges::count(competition.roster.entries, program.id, &DesktopRosterEntry::program_id));
    auto const rules = rules_of(program.discipline);
    // From here on false means "not yet", while no value means that the discipline has no timing
    // to prepare. The early return below relies on this being set already.
    if (rules)
        readiness.timing_ready = false;

    auto const order = read_order_in_force(competition, program.id);
    // A state of the program and not a failure: the answer keeps its count of entries, and the
    // rest stays not ready.
    if (!order && order.error() == ErrorCode::draw_input_invalid)
        return readiness; // its entries do not make starts
    if (!order)
        return fail(order.error());
    auto const& draw = order->draw;
    auto const results = TRY(compute_results_overview(competition, program, draw));
    readiness.judging_ready = results.has_value();
    // With 12 performances and 11 in the list this is false. The test for an empty list is needed
    // because 0 items would equal 0 rows.
    readiness.has_start_list = draw.current && !draw.current->items.empty() && draw.current->items.size() == draw.rows.size();
    // has_start_list has to be tested first: it guards the access to draw.current, which may be
    // absent, and keeps out an empty list, for which all_of would be true.
    if (rules == JudgingRules::Dressage)
        readiness.timing_ready = readiness.has_start_list && std::ranges::all_of(draw.current->items, &std::optional<std::string>::has_value, &DesktopDrawItem::starts_at);
    else if (rules == JudgingRules::ShowJumping)
        readiness.timing_ready = results && results->view.jumping_setup;
    // Without an overview the count stays at 0. Rows that have no current result are not counted.
    if (results)
        readiness.saved_result_count = static_cast<std::uint32_t>(std::ranges::count_if(results->view.rows, &std::optional<DesktopSavedResult>::has_value, &DesktopResultRow::current));
    return readiness;
}

Result<DesktopReadiness> compute_desktop_readiness(OpenCompetition& competition)
{
    // One transaction spans all programs, so that their figures belong to the same state of the
    // database.
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    DesktopReadiness readiness;
    readiness.programs = TRY(collect_all_or_first_failure(competition.roster.programs, [&](DesktopRosterProgram const& program) {
        return compute_program_readiness(competition, program);
    }));
    return readiness;
}
