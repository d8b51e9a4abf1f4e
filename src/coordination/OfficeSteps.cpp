/*
 * Carries out the steps by which a computer becomes coordinator or follows one, and stops them
 * where start orders would change unasked. become_coordinator looks for another coordinator, tries
 * both decisions in transactions that are taken back, and refuses with the programs that would
 * change; called again with a decision, it skips the question and starts. On the following side,
 * the answer of ask_for_confirmed_order goes to keep_confirmed_order, which refuses, stores or
 * forgets. The file of the followed coordinator also decides which stored orders hold, so it
 * matters whether it or the orders change first.
 */
#include "coordination/OfficeSteps.h"

#include <algorithm>

#include "coordination/OrderInForce.h"
#include "coordination/RestoredLine.h"
#include "database/WorkspaceTables.h"
#include "draw/CoordinatorClaim.h"
#include "lan/LanAddress.h"

static constexpr json::Field changes_fields[] {
    json::field<&DrawLanChanges::adopting>("adopting"),
    json::field<&DrawLanChanges::replacing>("replacing"),
    json::field<&DrawLanChanges::vanishing>("vanishing").left_out(),
};
json::Table const DrawLanChanges::fields { "DrawLanChanges", json::closed, changes_fields };

void DrawLanChanges::replace(std::string const& program_id, std::vector<DesktopDrawItem> const& starts)
{
    // A program without starts lands in both lists, one with starts in replacing alone.
    replacing.push_back(program_id);
    if (starts.empty())
        vanishing.push_back(program_id);
}

static constexpr json::Field refusal_fields[] {
    json::field<&DrawLanRefusal::code>("code"),
    json::field<&DrawLanRefusal::message>("message"),
    json::field<&DrawLanRefusal::replace_orders>("replaceOrders").left_out(),
    json::field<&DrawLanRefusal::changes>("changes").left_out(),
};
json::Table const DrawLanRefusal::fields { "DrawLanRefusal", json::closed, refusal_fields };

DrawLanRefusal DrawLanRefusal::of_another_coordinator(WorkspaceError error, DrawLanChanges changes)
{
    DrawLanRefusal refusal(std::move(error));
    refusal.replace_orders = true;
    refusal.changes = std::move(changes);
    return refusal;
}

namespace {

// In whose place a start would put this computer.
struct OtherCoordinator {
    std::string refusal;
    std::string way_to_later_orders {}; // than those of the backup, where this computer has followed nobody since
};

// At its own address this computer heard itself.
Result<std::optional<OtherCoordinator>> find_other_coordinator(OpenCompetition& own, Ipv4Endpoint const& address, std::optional<Ipv4Endpoint> const& heard_just_now)
{
    auto const kept = TRY(read_followed_coordinator(own));
    // The own address doesn't count as another coordinator, whether just heard or kept. The stored
    // orders are looked at when neither address settles it.
    bool const follows = (heard_just_now && heard_just_now != address) || (kept && parse_draw_lan_address(kept->address) != address);
    if (follows || !TRY(list_orders_from_elsewhere(own)).empty())
        return OtherCoordinator { "Этот компьютер получал старты от другого координатора. Координатор стартов должен быть один." };
    // Asked last, so a computer that follows somebody or holds foreign orders gets the refusal
    // above. The way to later orders is a field of its own because ensure_no_other_coordinator
    // gives other advice and leaves it out.
    if (TRY(has_restored_line(own)))
        return OtherCoordinator { "Соревнование восстановлено из резервной копии, и его координатор мог остаться на другом компьютере. Координатор стартов должен быть один.",
            " Порядки, подтверждённые после этой копии, есть на компьютерах, которые получали старты: пусть координатором станет один из них." };
    return std::nullopt;
}

struct Order {
    std::vector<DesktopDrawItem> items; // none where there is no order
    bool is_confirmed { false };
};

// Of all programs, as they stand in the roster.
Result<std::vector<Order>> read_orders_in_force(OpenCompetition& own)
{
    // One entry for each program in roster order, also where there is no order: find_changes
    // compares two such lists by index.
    std::vector<Order> orders;
    for (auto const& program : own.roster.programs) {
        auto const order = read_order_in_force(own, program.id);
        // Entries that don't make starts count as a program without an order. Any other error ends
        // the reading.
        if (!order && order.error().code != ErrorCode::draw_input_invalid)
            return fail(order.error());
        auto& read = orders.emplace_back();
        if (order && order->draw.current)
            read = { order->draw.current->items, order->confirmed_as.has_value() };
    }
    return orders;
}

// What the decision replaces. Tries it, and takes it back.
Result<DrawLanChanges> find_changes(OpenCompetition& own, OrdersFromElsewhere decision)
{
    auto const before = TRY(read_orders_in_force(own));
    bool const others_have_theirs = !TRY(list_orders_from_elsewhere(own)).empty();
    // Never committed, and it must live until the second reading is done. The trial makes the
    // claim too, so that reading sees the orders as they are under a running coordinator.
    auto const taken_back = TRY(Transaction::begin(own.database));
    TRY(take_over_start_orders(own, Uuid().to_string(), decision));
    auto const after = TRY(read_orders_in_force(own));
    DrawLanChanges changes;
    for (std::size_t i = 0; i < after.size(); ++i) {
        // Where the others had orders of another coordinator, an earlier confirmation of this computer counts again for them, also if the
        // same order is saved here.
        bool const counts_again = others_have_theirs && after[i].is_confirmed && !before[i].is_confirmed;
        // Example: A is saved, and this computer once confirmed A alone. The starts are equal
        // before and after, so counts_again alone puts the program on the list.
        if (after[i].items != before[i].items || counts_again)
            changes.replace(own.roster.programs[i].id, after[i].items);
    }
    return changes;
}

}

Result<DrawLanEndpoint, DrawLanRefusal> become_coordinator(DrawLanCoordinator& coordinator, CompetitionHandle competition, Ipv4Endpoint const& address, std::optional<Ipv4Endpoint> const& heard_just_now, OrdersFromElsewhere decision, DrawAdmission admission)
{
    auto own = TRY(competition.open_step());
    // The question is put while nobody has decided and this coordinator isn't running already.
    if (decision == OrdersFromElsewhere::Keep && !coordinator.endpoint()) {
        TRY(check_draw_lan_start(own, DrawLanMode::Normal));
        if (auto const other = TRY(find_other_coordinator(own, address, heard_just_now))) {
            // Example: A is saved here, and B from the other coordinator holds. Forget brings A
            // back, so the program is in replacing, and without A in vanishing too. Adopt goes on
            // with B, so the program isn't in adopting.
            auto changes = TRY(find_changes(own, OrdersFromElsewhere::Forget));
            changes.adopting = TRY(find_changes(own, OrdersFromElsewhere::Adopt)).replacing;
            return fail(DrawLanRefusal::of_another_coordinator(draw_lan_conflict(other->refusal + other->way_to_later_orders), std::move(changes)));
        }
    }
    // To find only afterwards that it can't be replaced would be too late: the orders from elsewhere are gone then.
    TRY(keep_followed_coordinator(own, TRY(read_followed_coordinator(own))));
    auto started = TRY(coordinator.start(competition, address, DrawLanMode::Normal, {}, std::move(admission), decision));
    // Forgotten after the start, so that a start that fails leaves this computer knowing whom it
    // followed.
    TRY(stop_if_failed(coordinator, keep_followed_coordinator(own, {})));
    return started;
}

Result<> stop_if_failed(DrawLanCoordinator& coordinator, Result<> rest_of_start)
{
    // An error of the stop is dropped, so the caller gets the one that led to it.
    if (!rest_of_start)
        (void)coordinator.stop();
    return rest_of_start;
}

Result<> ensure_no_other_coordinator(OpenCompetition& own, Ipv4Endpoint const& address, std::optional<Ipv4Endpoint> const& heard_just_now)
{
    auto const other = TRY(find_other_coordinator(own, address, heard_just_now));
    if (!other)
        return {};
    return fail(draw_lan_conflict(other->refusal + " Если у прежнего координатора был резерв, пусть он примет роль: у него последние порядки. Если нет, запустите координатор без резерва, решите, какие порядки действуют, и остановите его. " + way_to_fresh_reserve));
}

Result<> end_coordination_of_dead_program(OpenCompetition& competition)
{
    // It may have been killed before it forgot whom it had followed.
    if (TRY(has_rows_with(competition.database, WorkspaceTable::Role)))
        TRY(keep_followed_coordinator(competition, {}));
    // Not reached when forgetting fails: the claim then stays, and the next call tries both again.
    return end_draw_lan_claim_of_dead_program(competition.database);
}

// An order that this computer has once confirmed alone, and that doesn't hold any more, would count again for whoever follows somebody.
static Result<> forget_what_does_not_hold(OpenCompetition& own)
{
    // All programs or none, since an error returns before the commit. What holds is listed once,
    // before the first order is forgotten.
    auto transaction = TRY(Transaction::begin(own.database));
    auto const holding = TRY(list_draw_lan_confirmed(own));
    for (auto const& program : own.roster.programs) {
        if (std::ranges::find(holding, program.id, &DesktopDrawLanConfirmed::program_id) == holding.end())
            TRY(forget_confirmed_snapshot(own, program.id));
    }
    TRY(transaction.commit());
    return {};
}

Result<> follow_coordinator(OpenCompetition& own, std::optional<DrawLanAccess> const& coordinator)
{
    // This must come before the access is kept: from then on binds_afterwards answers yes for own
    // orders too, and the trial ones would hold.
    if (coordinator && !TRY(has_restored_line(own)))
        TRY(forget_what_does_not_hold(own));
    return keep_followed_coordinator(own, coordinator);
}

Result<ConfirmedNews> ask_for_confirmed_order(DrawLanQuestion const& ask, std::string const& program_id, std::optional<LanDrawCursor> const& known)
{
    ConfirmedNews news { .program_id = program_id };
    auto answer = ask({ DrawLanRequest::PullConfirmed { program_id, known } });
    // Whoever does not know the order may be another coordinator. What he has confirmed himself tells.
    if (known && !answer && answer.error().code == ErrorCode::draw_lan_conflict) {
        // This stays set when the second question is answered, so keep_confirmed_order knows that
        // the order here stands against the coordinator's. If that question fails as well, its
        // error goes to the caller.
        news.refused_line = known->coordinator_id;
        answer = ask({ DrawLanRequest::PullConfirmed { program_id, {} } });
    }
    auto const response = TRY(std::move(answer));
    auto const* confirmed = std::get_if<LanDrawResponse::ConfirmedSnapshot>(&response.kind);
    if (!confirmed || (confirmed->snapshot && confirmed->snapshot->program_id != program_id))
        return fail(ErrorCode::draw_lan_conflict);
    news.order = confirmed->snapshot;
    return news;
}

// What happens to the program when the order that is confirmed here gives way to the coordinator's.
static Result<> add_change(DrawLanChanges& changes, OpenCompetition& own, ConfirmedNews const& news)
{
    auto const program = TRY(load_program_draw(own, news.program_id));
    auto const saved = program.current ? program.current->items : std::vector<DesktopDrawItem> {};
    auto const in_force = program.office && program.office->in_force ? program.office->in_force->list.items : saved;
    // Without an order from the coordinator, the saved one comes back. Example: B holds, A is
    // saved and the coordinator has none, so A replaces B; without A the program vanishes.
    auto const next = news.order ? news.order->list.items : saved;
    if (in_force != next)
        changes.replace(news.program_id, next);
    return {};
}

Result<DrawLanChanges> find_changes_by_reserve(CompetitionHandle const& own, DrawLanQuestion const& ask)
{
    DrawLanChanges changes;
    auto const role = TRY(own.in_step(read_proxied_draw_lan_failover));
    // Each access to the workspace is a step of its own, and the reserve is asked between them.
    // Without a role, or for an order of another line, nothing is asked.
    for (auto const& order : TRY(own.in_step(list_orders_from_elsewhere))) {
        if (!role || order.cursor.coordinator_id != role->coordinator_id)
            continue;
        auto const news = ask_for_confirmed_order(ask, order.program_id, order.cursor);
        if (!news && news.error().code == ErrorCode::draw_lan_conflict)
            break; // it tells nobody of any order before it is connected
        if (!news)
            return fail(news.error());
        if (news->refused_line)
            TRY(own.in_step([&](OpenCompetition& step) { return add_change(changes, step, *news); }));
    }
    return changes;
}

Result<std::optional<DesktopDrawLanConfirmed>, DrawLanRefusal> keep_confirmed_order(OpenCompetition& own, ConfirmedNews const& news, std::optional<std::string> const& bound_line, bool may_replace)
{
    auto const& [program_id, order, refused_line] = news;
    auto const line = order ? std::optional(order->cursor.coordinator_id) : std::nullopt;
    bool const stand_against = refused_line || (order && TRY(has_orders_of_other_lines(own, line)));
    // Whoever has confirmed nothing may be any coordinator, and so may one that refuses an order of that line.
    bool const go_by_themselves = order && line == bound_line && refused_line != bound_line;
    if (stand_against && !go_by_themselves && !may_replace) {
        // Refused before anything is stored, so the same news can be given again with may_replace.
        DrawLanChanges changes;
        TRY(add_change(changes, own, news));
        return fail(DrawLanRefusal::of_another_coordinator(ErrorCode::draw_lan_conflict, std::move(changes)));
    }

    if (order)
        TRY(store_confirmed_snapshot(own, *order, stand_against ? OtherLines::Replace : OtherLines::Keep));
    else if (stand_against)
        TRY(forget_confirmed_snapshot(own, program_id));
    // Read back from the store: where the news held nothing new, this is the order kept earlier.
    auto stored = TRY(load_confirmed_snapshot(own, program_id));
    return stored ? std::optional(to_confirmed_list(std::move(*stored))) : std::nullopt;
}
