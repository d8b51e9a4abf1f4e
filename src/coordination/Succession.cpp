/*
 * Settles what becomes of the orders of other coordinators when this computer takes over, and then
 * makes its claim. take_over_start_orders calls settle, which saves and confirms the orders here
 * through adopt if that is the decision, begins a new line where others may go on with the old
 * one, and forgets the orders of other lines. With Keep, settling is left out.
 */
#include "coordination/Succession.h"

#include <algorithm>

#include "coordination/OrderInForce.h"
#include "coordination/RestoredLine.h"
#include "draw/CoordinatorClaim.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

static constexpr auto reason_of_adopted = "Получено от прежнего координатора";
static constexpr std::uint32_t most_repetitions = 200;

Result<std::vector<LanDrawSnapshot>> list_orders_from_elsewhere(OpenCompetition& competition)
{
    std::vector<LanDrawSnapshot> orders;
    for (auto const& program : competition.roster.programs) {
        auto order = TRY(load_confirmed_snapshot(competition, program.id));
        if (order && !TRY(has_confirmed_order(TRY(competition.find_program(program.id, ErrorCode::draw_program_invalid)), order->cursor)))
            orders.push_back(std::move(*order));
    }
    return orders;
}

// The number by which the order is known, or the next free one where that is taken here or too far away.
static std::uint32_t find_number(DesktopDrawLanConfirmed const& order, std::uint32_t latest)
{
    // Example: with 3 as the latest, order 7 keeps its number; order 2 becomes 4, and so does 250,
    // which is 247 away. The first test also keeps the subtraction from wrapping.
    return order.revision > latest && order.revision - latest <= most_repetitions ? order.revision : latest + 1;
}

static Result<> adopt(OpenCompetition& competition, DesktopDrawLanConfirmed const& order)
{
    auto const scope = TRY(competition.find_program(order.program_id, ErrorCode::draw_program_invalid));
    auto const latest = TRY(read_latest_draw_revision(scope));
    auto revision = latest ? latest->revision : 0;
    // An order that is the latest here, with equal number, settings and starts, is just confirmed
    // and not saved again.
    bool const is_saved = latest && revision == order.revision && latest->proposal == order.settings && latest->list == order.list;
    auto const number = is_saved ? revision : find_number(order, revision);
    // No revision may be left out, and so the order is saved under each number on the way.
    while (revision < number) {
        // From 3 to 5, the first round expects 3 and saves 4, the second expects 4 and saves 5.
        auto proposal = order.settings;
        proposal.expected_revision = revision++;
        auto preview = TRY(preview_lan_draw_candidate(competition.roster, scope.program.id, std::move(proposal)));
        TRY(insert_draw_revision(scope, { revision, std::move(preview.proposal), std::move(preview.list), std::move(preview.token), reason_of_adopted }));
    }
    auto const digest = sha256(bytes_of(json::write(order))); // nobody has sent a command for it
    return confirm_draw_revision(scope, number, { TRY(random_uuid()).to_string(), digest, digest });
}

static Result<> settle(OpenCompetition& competition, OrdersFromElsewhere decision)
{
    auto line_id = TRY(ensure_draw_lan_line(competition));
    auto const orders = TRY(list_orders_from_elsewhere(competition));
    if (decision == OrdersFromElsewhere::Adopt) {
        // Those of this workspace too, where they hold as confirmed for a computer that follows another.
        for (auto const& order : TRY(list_draw_lan_confirmed(competition)))
            TRY(adopt(competition, order));
    }
    // Two coordinators going on under one line could not be told apart by it. The orders were
    // listed before adopting, as they came from elsewhere.
    bool const others_go_on_with_it = TRY(has_restored_line(competition))
        || std::ranges::any_of(orders, [&](auto const& order) { return order.cursor.coordinator_id == line_id; });
    if (others_go_on_with_it)
        line_id = TRY(begin_draw_lan_line(competition));
    return forget_orders_of_other_lines(competition, line_id);
}

Result<std::string> take_over_start_orders(OpenCompetition& competition, std::string const& epoch_id, OrdersFromElsewhere decision)
{
    // This comes before the claim: once that is made, a computer without a reserve takes its own
    // confirmed orders as those that hold, and Adopt would miss the received ones.
    if (decision != OrdersFromElsewhere::Keep)
        TRY(settle(competition, decision));
    TRY(claim_draw_lan_coordinator(competition, epoch_id));
    return ensure_draw_lan_line(competition);
}
