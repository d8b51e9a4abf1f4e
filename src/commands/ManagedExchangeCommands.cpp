/*
 * Lets the page work with the managed web draw of a program and exchange scores for a copy on
 * loan. The draw commands build a ManagedDrawExchange for the call from the application state, the
 * workspace epoch and the program, and ask it for one step, so nothing is carried from one command
 * to the next here. The score commands go through exchange_scores_of_copy and differ in how the
 * journal is chosen and whether the start counts as by hand or by timer.
 */
#include "base/Text.h"
#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "loans/ManagedDrawExchange.h"
#include "loans/ManagedScoreExchange.h"

namespace commands {

namespace {

Result<ManagedWebDraw> get_managed_web_draw_cache(ApplicationCall& call, Uuid const& program_id, RequiredWorkspaceEpoch const& epoch)
{
    return ManagedDrawExchange(call.state, epoch.text, program_id).show();
}

Result<ManagedWebDraw> refresh_managed_web_draw(ApplicationCall& call, Uuid const& program_id, RequiredWorkspaceEpoch const& epoch)
{
    return ManagedDrawExchange(call.state, epoch.text, program_id).refresh();
}

Result<ManagedWebDraw> preview_managed_web_draw(ApplicationCall& call, Uuid const& program_id, std::uint32_t local_revision, RequiredWorkspaceEpoch const& epoch)
{
    return ManagedDrawExchange(call.state, epoch.text, program_id).preview(local_revision);
}

Result<ManagedWebDraw> confirm_managed_web_draw(ApplicationCall& call, Uuid const& program_id, WebDrawDecision decision, std::string const& reason, RequiredWorkspaceEpoch const& epoch)
{
    // The reason is judged after trimming, so one of spaces alone is refused as empty, and spaces
    // around it do not count towards the limit.
    auto const trimmed = trim(reason);
    // UTF-16 units are what a JavaScript string's length counts. A character beyond the basic
    // plane takes two, so 1000 such characters pass and 1001 do not.
    if (trimmed.empty() || count_utf16_units(trimmed) > 2000)
        return fail(ErrorCode::draw_stale);
    return ManagedDrawExchange(call.state, epoch.text, program_id).confirm({ decision, std::string(trimmed) });
}

Result<ManagedWebDraw> release_managed_web_draw(ApplicationCall& call, Uuid const& program_id, RequiredWorkspaceEpoch const& epoch)
{
    return ManagedDrawExchange(call.state, epoch.text, program_id).release();
}

// The journal is a template argument because the command table takes functions without extra
// state; each journal thus gets a command of its own.
template<JournalExchange const& journal>
Result<ManagedScoreExchangeResult> exchange_managed_scores(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    return exchange_scores_of_copy(call.state, epoch.text, journal, ExchangeStart::ByHand);
}

Result<ManagedScoreExchangeResult> exchange_managed_scores_automatically(ApplicationCall& call, ScoreDiscipline discipline, RequiredWorkspaceEpoch const& epoch)
{
    return exchange_scores_of_copy(call.state, epoch.text, exchange_of(discipline), ExchangeStart::ByTimer);
}

// The epoch has no name in these lists, since it does not come from the named arguments.
constexpr Command managed_exchange_commands[] {
    command<get_managed_web_draw_cache>("get_managed_web_draw_cache", { "programId" }),
    command<refresh_managed_web_draw>("refresh_managed_web_draw", { "programId" }),
    command<preview_managed_web_draw>("preview_managed_web_draw", { "programId", "localRevision" }),
    command<confirm_managed_web_draw>("confirm_managed_web_draw", { "programId", "decision", "reason" }),
    command<release_managed_web_draw>("release_managed_web_draw", { "programId" }),
    command<exchange_managed_scores<mark_exchange>>("exchange_managed_dressage_scores"),
    command<exchange_managed_scores<protocol_exchange>>("exchange_managed_jumping_scores"),
    command<exchange_managed_scores_automatically>("exchange_managed_scores_automatically", { "discipline" }),
};

}

}

std::span<Command const> managed_exchange_commands()
{
    return commands::managed_exchange_commands;
}
