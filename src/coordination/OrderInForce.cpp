/*
 * Works out from stored data which start order of a program holds. find_confirmed_order picks the
 * confirmed order that counts, if there is one, and choose_order lays it over the program's own
 * draw. read_order_in_force hands out that result, load_program_draw keeps the saved order and
 * puts the confirmed one beside it, and list_draw_lan_confirmed goes through the roster's
 * programs.
 */
#include "coordination/OrderInForce.h"

#include <algorithm>

#include "coordination/DrawReserve.h"
#include "coordination/FollowedCoordinator.h"
#include "coordination/RestoredLine.h"
#include "draw/CoordinatorClaim.h"
#include "draw/DrawStore.h"

namespace {

// With a reserve, two computers answer for the confirmed orders.
Result<bool> has_part_in_reserve(OpenCompetition& competition)
{
    return TRY(read_draw_lan_failover(competition)) || TRY(has_reserve_copy(competition.database.file()));
}

// What a computer has confirmed alone binds nobody once its coordinator has ended. The line doesn't tell, since backups carry it.
Result<bool> binds_afterwards(ProgramScope const& scope, LanDrawCursor const& order)
{
    // An order confirmed elsewhere binds at once; an own one binds while a followed coordinator is
    // kept.
    return !TRY(has_confirmed_order(scope, order)) || TRY(read_followed_coordinator(scope.competition));
}

Result<std::optional<LanDrawSnapshot>> find_confirmed_order(OpenCompetition& competition, std::string_view program_id)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    bool const is_alone = !TRY(has_part_in_reserve(competition));
    // While this computer coordinates alone, its own confirmations count and the received snapshot
    // isn't looked at. With a part in a reserve, the snapshot below holds without further tests.
    if (is_alone && TRY(has_draw_lan_claim(competition)))
        return load_own_confirmed_order(scope);
    auto received = TRY(load_confirmed_snapshot(competition, program_id));
    if (received && is_alone && !TRY(binds_afterwards(scope, received->cursor)))
        return std::nullopt;
    return received;
}

struct KnownOrders {
    DesktopProgramDraw own; // that holds without the coordinator, also one that came with the roster
    std::optional<LanDrawSnapshot> confirmed;

    bool overrules_own() const { return confirmed && own.current && own.current->items != confirmed->list.items; }
};

Result<KnownOrders> read_known_orders(OpenCompetition& competition, std::string_view program_id)
{
    auto own = TRY(load_roster_program(competition, program_id));
    auto confirmed = TRY(find_confirmed_order(competition, program_id));
    return KnownOrders { std::move(own), std::move(confirmed) };
}

OrderInForce choose_order(KnownOrders known)
{
    // Asked first, since the moves below empty known. Equal starts don't count as overruling.
    OrderInForce order { .overrules_saved = known.overrules_own() };
    order.draw = std::move(known.own);
    if (known.confirmed) {
        order.draw.revision = known.confirmed->cursor.revision;
        order.draw.current = std::move(known.confirmed->list);
        order.draw.settings = std::move(known.confirmed->proposal);
        order.confirmed_as = std::move(known.confirmed->cursor);
    }
    return order;
}

// Or the workspace from whose backup this one comes has.
Result<bool> has_coordinated_alone(OpenCompetition& competition)
{
    return TRY(has_confirmed_orders(competition)) && !TRY(has_part_in_reserve(competition)) && !TRY(read_followed_coordinator(competition));
}

}

Result<OrderInForce> read_order_in_force(OpenCompetition& competition, std::string_view program_id)
{
    return choose_order(TRY(read_known_orders(competition, program_id)));
}

Result<std::optional<DesktopOfficeDraw>> describe_office_draw(OpenCompetition& competition, OrderInForce const& order)
{
    bool const has_coordinated = TRY(has_coordinated_alone(competition));
    if (!order.confirmed_as && !has_coordinated)
        return std::nullopt;
    // The two flags exclude each other: a workspace that has coordinated alone and still has the
    // restored line reports is_restored and not has_coordinated.
    bool const is_restored = has_coordinated && TRY(has_restored_line(competition));
    DesktopOfficeDraw office { .overrules_saved = order.overrules_saved, .has_coordinated = has_coordinated && !is_restored, .is_restored = is_restored };
    // choose_order fills the list and the settings together with confirmed_as, so both can be read
    // here.
    if (order.confirmed_as)
        office.in_force = { order.draw.revision, *order.draw.current, *order.draw.settings };
    return office;
}

Result<DesktopProgramDraw> load_program_draw(OpenCompetition& competition, std::string_view program_id)
{
    auto known = TRY(read_known_orders(competition, program_id));
    // A copy, because choose_order takes known and puts the confirmed list in place of the saved
    // one, which the caller is to get.
    auto own = known.own;
    auto const order = choose_order(std::move(known));
    own.office = TRY(describe_office_draw(competition, order));
    // describe_office_draw gives an office with in_force whenever confirmed_as is set, so neither
    // is empty here.
    if (order.confirmed_as)
        own.office->in_force->is_own = TRY(has_confirmed_order(TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid)), *order.confirmed_as));
    return own;
}

Result<std::vector<DesktopDrawLanConfirmed>> list_draw_lan_confirmed(OpenCompetition& competition)
{
    std::vector<DesktopDrawLanConfirmed> list;
    for (auto const& program : competition.roster.programs) {
        if (auto confirmed = TRY(find_confirmed_order(competition, program.id)))
            list.push_back(to_confirmed_list(std::move(*confirmed)));
    }
    std::ranges::sort(list, {}, &DesktopDrawLanConfirmed::program_id);
    return list;
}

Result<bool> is_bound_to_office(OpenCompetition& competition)
{
    return TRY(has_draw_lan_claim(competition)) || TRY(has_part_in_reserve(competition)) || !TRY(list_draw_lan_confirmed(competition)).empty();
}
