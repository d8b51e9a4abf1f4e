/*
 * Makes a start list and its token from a proposal, and decides whether a previewed list may
 * become the next saved revision. Local proposals and those of another computer pass different
 * checks and then meet in generate_draw_preview, which collects the starts, times them, draws or
 * takes over the order, checks the gaps and hashes the outcome. A save runs the same path again
 * and compares the tokens, so the outcome may depend on nothing but the roster, the program and
 * the proposal with its seed. No state is kept between calls.
 */
#include "draw/DrawPreview.h"

#include <map>

#include "base/Collect.h"
#include "base/Hex.h"
#include "base/Text.h"
#include "core/draw/Draw.h"
#include "draw/ProgramStarts.h"
#include "draw/StartTimetable.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

namespace {

constexpr std::size_t longest_reason = 500;

// The pointer that comes back points into the roster, which must outlive it.
Result<DesktopRosterProgram const*> check_draw_program(DesktopRoster const& roster, std::string_view program_id)
{
    auto const* program = roster.find_program(program_id);
    if (!program)
        return fail(ErrorCode::draw_program_invalid);
    if (roster.abi_version != "1" || roster.core_version != core_version || !rules_of(program->discipline))
        return fail(ErrorCode::draw_unavailable);
    return program;
}

// Keeps the order of the starts. The gap check depends on this, as it judges the entries in the
// sequence in which they are given.
std::vector<DrawEntry> entries_of(std::vector<DrawStart> const& starts)
{
    std::vector<DrawEntry> entries;
    for (auto const& start : starts)
        entries.push_back({ start.horse_id, start.performance_id, start.athlete_id });
    return entries;
}

Result<DrawResult> draw_order(DesktopDrawProposal const& proposal, std::vector<DrawStart> const& starts)
{
    DrawRequest request { proposal.seed.value_or(""), entries_of(starts), proposal.min_rider_gap, proposal.min_horse_gap };
    // Only a proposal without a seed gets 32 random bytes, written as 64 hexadecimal digits. The
    // caller must keep the seed from the result, or the same order cannot be drawn again.
    if (!proposal.seed) {
        Bytes32 seed;
        TRY(fill_with_random_bytes(seed));
        request.seed = to_hex(seed);
    }
    auto drawn = run_start_order_draw_request(request);
    if (drawn)
        return std::move(*drawn);
    // These two codes mean that the input was understood but gave no order that keeps the gaps.
    // Every other failure of the draw is blamed on the input.
    bool has_no_order = drawn.error().code == "draw_search_exhausted" || drawn.error().code == "draw_constraints_unsatisfiable";
    return fail(has_no_order ? ErrorCode::draw_constraints_failed : ErrorCode::draw_input_invalid);
}

// Refused unless the order names each start once.
Result<std::vector<DrawStart>> arrange_starts(std::vector<DrawStart> starts, std::vector<std::string> const& order)
{
    std::map<std::string, DrawStart> waiting;
    // The key is made before the start is moved, since std::move by itself moves nothing until
    // emplace builds the pair.
    for (auto& start : starts)
        waiting.emplace(start.performance_id.to_string(), std::move(start));
    auto arranged = TRY(collect_all_or_first_failure(order, [&](auto const& performance_id) -> Result<DrawStart> {
        // Taking the start out of the map catches both unknown and repeated names. For starts a,
        // b, c and the order a, a, b the second a finds nothing and is refused.
        auto start = waiting.extract(performance_id);
        if (start.empty())
            return fail(ErrorCode::draw_input_invalid);
        return std::move(start.mapped());
    }));
    // What still waits was left out of the order: for starts a, b, c and the order a, c it is b.
    if (!waiting.empty())
        return fail(ErrorCode::draw_input_invalid);
    return arranged;
}

std::string preview_token(DesktopRoster const& roster, DesktopRosterProgram const& program, DesktopDrawProposal const& proposal, DesktopDrawList const& list)
{
    // The proposal is hashed with its expected revision and seed, so the same list proposed after
    // another revision has another token. A change in how these records are written as JSON
    // changes the tokens too, and previews made before it can no longer be saved.
    auto text = json::write(std::tuple { std::string("trevalon.desktop.draw.preview.v1"),
        roster.export_id, roster.competition.id, roster.competition.roster_version, program.id, proposal, list });
    return to_hex(sha256(bytes_of(text)));
}

Result<DesktopDrawPreview> generate_draw_preview(DesktopRoster const& roster, DesktopRosterProgram const& program, DesktopDrawProposal proposal)
{
    auto starts = TRY(collect_program_starts(roster, program));
    if (starts.empty())
        return fail(ErrorCode::draw_input_invalid);
    // The timetable needs only the number of starts, not their order, so a wrong schedule is
    // refused before any order is searched for.
    auto timetable = TRY(make_start_timetable(roster.competition, program, proposal.schedule, starts.size()));

    DesktopDrawList list { .source = DesktopDrawSource::Manual, .core_version = std::string(core_version) };
    auto order = proposal.order;
    // An order by hand and a seed exclude each other, as the list could not follow both.
    if (order && proposal.seed)
        return fail(ErrorCode::draw_input_invalid);
    if (!order) {
        auto drawn = TRY(draw_order(proposal, starts));
        order.emplace();
        for (auto const& item : drawn.order)
            order->push_back(item.performance_id.to_string());
        // The seed goes back into the proposal before the token is made. The page thus receives a
        // proposal that repeats this very order.
        proposal.seed = drawn.seed;
        list.source = DesktopDrawSource::Generated;
        list.seed = drawn.seed;
        list.uniform = drawn.uniform;
    }

    // Drawn orders take the same way as those by hand, so both are checked for completeness and
    // for the gaps. The starts are moved from here and must not be used afterwards.
    auto arranged = TRY(arrange_starts(std::move(starts), *order));
    // A check that cannot be carried out is an input error, while a check that answers no means
    // that the gaps are not kept.
    if (!TRY_OR(check_draw_request({ entries_of(arranged), proposal.min_rider_gap, proposal.min_horse_gap }), ErrorCode::draw_input_invalid))
        return fail(ErrorCode::draw_constraints_failed);
    // The order, the arranged starts and the times run in parallel: index 0 gets position 1 and
    // the first time of the timetable.
    for (std::size_t i = 0; i < arranged.size(); ++i) {
        auto& item = list.items.emplace_back((*order)[i], static_cast<std::uint16_t>(i + 1), arranged[i].start_number);
        if (timetable)
            item.starts_at = timetable->starts_at[i];
    }
    if (timetable)
        list.finishes_at = timetable->finishes_at;

    // Made before the return, which moves the proposal and the list away.
    auto token = preview_token(roster, program, proposal, list);
    return DesktopDrawPreview { std::move(proposal), std::move(list), std::move(token) };
}

// Compares the two gaps alone, so that an order by hand may still come with another schedule.
bool has_gaps_of(DesktopDrawProposal const& known, DesktopDrawProposal const& proposal)
{
    return proposal.min_rider_gap == known.min_rider_gap && proposal.min_horse_gap == known.min_horse_gap;
}

}

Result<DesktopDrawPreview> build_draw_preview(DesktopRoster const& roster, std::string_view program_id, std::optional<DesktopSavedDraw> const& saved, DesktopDrawProposal proposal, std::optional<DesktopDrawProposal> const& in_force)
{
    auto const* program = TRY(check_draw_program(roster, program_id));
    // After revision 4 only a proposal that expects 4 is accepted; with nothing saved it must
    // expect 0.
    if (proposal.expected_revision != (saved ? saved->revision : 0))
        return fail(ErrorCode::draw_stale);
    // The gaps belong to the draw. Who moves a start by hand keeps them.
    bool const has_gaps = (saved && has_gaps_of(saved->proposal, proposal)) || (in_force && has_gaps_of(*in_force, proposal));
    // Binds only orders by hand, and only where a saved draw or one in force exists. If the rider
    // gap is 3 in the saved one and 5 in the other, with equal horse gaps, an order with 5 passes
    // and one with 4 is refused. A new draw may choose its gaps freely.
    if (proposal.order && (saved || in_force) && !has_gaps)
        return fail(ErrorCode::draw_input_invalid);
    return generate_draw_preview(roster, *program, std::move(proposal));
}

// Compares neither the expected revision nor the gaps with what is saved here, because the
// proposal follows the state of the other computer.
Result<DesktopDrawPreview> preview_lan_draw_candidate(DesktopRoster const& roster, std::string_view program_id, DesktopDrawProposal proposal)
{
    if (!proposal.order && !proposal.seed)
        return fail(ErrorCode::draw_input_invalid);
    auto const* program = TRY(check_draw_program(roster, program_id));
    return generate_draw_preview(roster, *program, std::move(proposal));
}

Result<DesktopSavedDraw> preview_draw_for_save(DesktopRoster const& roster, std::string_view program_id, std::optional<DesktopSavedDraw> const& saved, DrawSave const& save, std::optional<DesktopDrawProposal> const& in_force)
{
    // Tidied before the comparison below, which looks at the saved reason in its tidied form.
    auto reason = TRY(normalize_typed_text(save.reason, longest_reason, line_characters, ErrorCode::draw_input_invalid));
    // Must come before the preview is made again. A repeated save still expects revision 3 when
    // its first sending has already stored 4, and would be refused as stale.
    if (saved && saved->token == save.token && saved->proposal == save.proposal && saved->reason == reason)
        return *saved;

    // Without its seed, a drawn order would be drawn anew.
    if (!save.proposal.order && !save.proposal.seed)
        return fail(ErrorCode::draw_stale);
    auto preview = TRY(save.is_of_another_computer ? preview_lan_draw_candidate(roster, program_id, save.proposal) : build_draw_preview(roster, program_id, saved, save.proposal, in_force));
    // The greatest number is refused because adding one to it below would wrap around to 0.
    if (preview.token != save.token || save.proposal.expected_revision == UINT32_MAX)
        return fail(ErrorCode::draw_stale);

    // Without a saved draw, the program is loaded as the roster alone describes it, and a current
    // list there is the imported one.
    bool has_start_list = saved || TRY(load_roster_program(roster, program_id, {})).current;
    if (has_start_list && !(save.replaces_confirmed && reason))
        return fail(ErrorCode::draw_confirmation_required);
    return DesktopSavedDraw { save.proposal.expected_revision + 1, std::move(preview.proposal), std::move(preview.list), std::move(preview.token), std::move(reason) };
}
