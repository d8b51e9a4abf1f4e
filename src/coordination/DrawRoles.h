#pragma once

#include "coordination/DrawReserve.h"

// How the coordinator's role goes to the reserve and comes back. At any time at most one workspace of a line may confirm
// orders by itself, whatever its computer knows of the others:
//
//     step                   done by        who may confirm afterwards
//     prepare                reserve        the coordinator
//     record, then pair      coordinator,   the reserve: first the coordinator gives the right away, then the reserve takes it.
//                            then reserve   A protected coordinator hands every request on.
//     promote                reserve        the reserve, without the coordinator
//     release, then receive  reserve,       the coordinator
//                            then coordinator
//     rearm                  coordinator,   nobody until they pair again
//                            then reserve
//
// Each step is one transaction on the workspace whose part changes. Done again it answers the same and changes nothing, so that whoever was
// killed or has lost an answer repeats the step. Whatever does not fit is draw_lan_conflict and says what to do.

// How a computer coordinates. All but the first need a reserve.
enum class DrawLanMode : std::uint8_t {
    Normal,
    Protected, // every request is answered by the reserve
    Relay, // as the reserve of a protected coordinator
    Promoted, // as the reserve that has taken over, or as the coordinator that has the role back
};

constexpr std::array<std::string_view, 4> spellings(DrawLanMode)
{
    return { "normal", "protected", "relay", "promoted" };
}

// The database from which this computer coordinates in this way: its own, or its copy of the coordinator's.
Result<std::filesystem::path> locate_coordinated_workspace(std::filesystem::path const& own, DrawLanMode);
// Whether the workspace may be coordinated from in this way.
Result<> check_draw_lan_start(OpenCompetition&, DrawLanMode);

// For the main computer, once the orders there aren't those with which its reserve was prepared.
inline constexpr auto way_to_fresh_reserve = "Создайте свежую копию основного компьютера. На резерве создайте резервную копию, восстановите её как новое соревнование и подготовьте резерв в нём из свежей копии основного.";

// Makes a copy of the coordinator's workspace a reserve with an identifier of its own.
Result<> mark_reserve_copy_prepared(OpenCompetition& copy);

// The coordinator notes the reserve whose proof it has got. From then on it coordinates through this reserve only.
Result<> record_proxied_failover(OpenCompetition& coordinator, DrawLanRelayProof const&);
// The reserve accepts the coordinator, which has sent the proof back.
Result<> pair_draw_lan_failover(OpenCompetition& reserve, DrawLanRelayProof const&);

Result<> promote_draw_lan_failover(OpenCompetition& reserve);
// The same on a third computer, when there is only the reserve's journal: what has arrived takes the reserve's place.
Result<> take_over_with_journal(OpenCompetition& own, OpenCompetition& arrived);

// The code by which the coordinator asks its reserve for the role.
Result<std::string> request_draw_lan_return(OpenCompetition& coordinator);
// The reserve ends its part. Its workspace then goes to the coordinator as a file.
Result<> release_draw_lan_return(OpenCompetition& reserve, std::string_view request_code);
// The coordinator takes the role with what has come in that file. Without a copy of its own yet, the workspace that has come
// becomes that copy: the caller then puts it in place. Else all that is new in it goes into the copy.
Result<> receive_draw_lan_return(OpenCompetition& own, OpenCompetition* copy, OpenCompetition& arrived);

// After that the coordinator calls its reserve to service again, under a new identifier. Its copy then goes there as a file.
Result<> save_draw_lan_rearm(OpenCompetition& copy);
// The reserve shows the orders of that journal from then on.
Result<> receive_draw_lan_rearm(OpenCompetition& own, OpenCompetition& copy, OpenCompetition& arrived);

// The programs whose order here another coordinator has confirmed, and may change once the role of this computer goes on: the journal
// of the role lacks it. The copy is null when this computer has none.
Result<std::vector<std::string>> find_orders_at_stake(OpenCompetition& own, OpenCompetition* copy);

// What the journal of a reserve lacks of the confirmed orders that this computer has received. draw_lan_conflict when no coordinator has
// met that reserve.
enum class MissingOrders : std::uint8_t {
    None,
    OfItsLine,
    OfOwnPair, // on a main computer: the journal is of another pair, and nobody can tell which is newer
};
Result<MissingOrders> find_missing_orders(OpenCompetition& journal, OpenCompetition& own);
