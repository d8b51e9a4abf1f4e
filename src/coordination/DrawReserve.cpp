/*
 * Reads where this computer stands when the coordinator's role passes to a reserve and back. For
 * each roster package the table local_draw_lan_failover holds the mode and the proof; returns,
 * return requests and rearmings are joined to it by the reserve's id, so rows of another reserve
 * don't count. The path functions find the reserve's copy of the database beside the original.
 * read_failover_state then combines the computer's own database with that copy, if there is one.
 * No query here changes anything.
 */
#include "coordination/DrawReserve.h"

#include "base/Spelling.h"
#include "coordination/RestoredLine.h"
#include "database/Query.h"
#include "platform/Files.h"

using State = DrawLanReserveState;

// The same three texts are columns of local_draw_lan_failover and are read from there in this
// order.
static constexpr json::Field relay_proof_fields[] {
    json::field<&DrawLanRelayProof::coordinator_id>("coordinatorId"),
    json::field<&DrawLanRelayProof::reserve_id>("reserveId"),
    json::field<&DrawLanRelayProof::seed_digest>("seedDigest"),
};
json::Table const DrawLanRelayProof::fields { "DrawLanRelayProof", json::closed, relay_proof_fields };

// None is stored as "proxied", the other states under their own names. read_draw_lan_failover
// finds the state of a row by comparing with this text, so both directions agree.
std::string_view stored_mode(DrawLanReserveState state)
{
    return state == DrawLanReserveState::None ? "proxied" : name_of(state);
}

// Nothing means that the package has no row. That differs from a row with state None, which has a
// proof.
Result<std::optional<DrawLanReserve>> read_draw_lan_failover(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return query_optional_row(competition.database,
        "SELECT mode, coordinator_id, reserve_id, seed_digest FROM local_draw_lan_failover WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest },
        [](Row const& row) -> Result<DrawLanReserve> {
            auto const mode = row.column_text(0);
            // A state that is missing from this list can't be read back: its row ends in
            // storage_unavailable below, like any unknown mode.
            for (auto const state : { State::None, State::Prepared, State::Paired, State::Promoted }) {
                if (mode == stored_mode(state))
                    return DrawLanReserve { state, { row.column_text(1), row.column_text(2), row.column_text(3) } };
            }
            return fail(ErrorCode::storage_unavailable);
        });
}

// Gives the proof only for a row in state None; a missing row and the other three states give
// nothing. read_failover_state takes its presence as the sign of a protected primary.
Result<std::optional<DrawLanRelayProof>> read_proxied_draw_lan_failover(OpenCompetition& competition)
{
    auto const reserve = TRY(read_draw_lan_failover(competition));
    return reserve && reserve->state == State::None ? std::optional(reserve->proof) : std::nullopt;
}

// The join leaves out a return that belongs to another reserve than the present one. The third
// column is a comparison made in SQL, so any phase other than 'received' reads as false.
Result<std::optional<DrawLanReturn>> read_draw_lan_return_phase(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return TRY(query_optional_row(competition.database,
        "SELECT request_id, frontier_digest, phase = 'received'"
        " FROM local_draw_lan_return JOIN local_draw_lan_failover USING (workspace_id, package_digest, reserve_id)"
        " WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest },
        [](Row const& row) { return DrawLanReturn { row.column_text(0), row.column_text(1), row.column_flag(2) }; }));
}

// Joined by the seed digest as well, so a rearming counts only while the failover row has the same
// reserve and the same history. The last two columns name the reserve and the request that came
// before.
Result<std::optional<DrawLanRearm>> read_draw_lan_rearm(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return TRY(query_optional_row(competition.database,
        "SELECT coordinator_id, reserve_id, seed_digest, previous_reserve_id, previous_request_id"
        " FROM local_draw_lan_rearm JOIN local_draw_lan_failover USING (workspace_id, package_digest, reserve_id, seed_digest)"
        " WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest },
        [](Row const& row) {
            return DrawLanRearm { { row.column_text(0), row.column_text(1), row.column_text(2) }, row.column_text(3), row.column_text(4) };
        }));
}

// Nothing when no return has been requested for the present reserve, even if a request for another
// one is still stored.
Result<std::optional<std::string>> read_return_request_id(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return TRY(query_optional_row(competition.database,
        "SELECT request_id FROM local_draw_lan_return_request JOIN local_draw_lan_failover USING (workspace_id, package_digest, reserve_id)"
        " WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest }, &Row::column_text));
}

WorkspaceError draw_lan_conflict(std::string message)
{
    return { ErrorCode::draw_lan_conflict, std::move(message) };
}

// A missing row and the states None, Prepared and Paired all end in the same conflict.
Result<DrawLanReserve> require_promoted_reserve(OpenCompetition& competition)
{
    auto reserve = TRY(read_draw_lan_failover(competition));
    if (!reserve || reserve->state != State::Promoted)
        return fail(draw_lan_conflict("Передача доступна на активированном резервном координаторе."));
    return std::move(*reserve);
}

// For example, /data/cup.db has its copy at /data/draw-lan-reserve/cup.db. As the file name is
// kept, several databases in one folder have separate copies.
std::filesystem::path reserve_copy_beside(std::filesystem::path const& database)
{
    return database.parent_path() / "draw-lan-reserve" / database.filename();
}

Result<bool> has_reserve_copy(std::filesystem::path const& database)
{
    std::error_code error;
    // A missing file gives false without an error; an error means that the path couldn't be
    // examined. Taking that for absence would let ensure_no_reserve_copy pass although a reserve
    // may be there.
    bool const is_there = std::filesystem::exists(reserve_copy_beside(database), error);
    if (error)
        return fail(ErrorCode::storage_unavailable);
    return is_there;
}

Result<std::filesystem::path> locate_reserve_copy(std::filesystem::path const& database)
{
    if (!TRY(has_reserve_copy(database)))
        return fail(WorkspaceError(ErrorCode::draw_unavailable, "Сначала подготовьте резерв из зашифрованной копии координатора."));
    auto copy = reserve_copy_beside(database);
    // That something exists at the path isn't enough: the parent must pass as a folder and the
    // copy as a plain file, or the path isn't handed out.
    bool const is_in_folder = TRY_OR(inspect_folder(copy.parent_path()), ErrorCode::backup_writing_failed);
    if (!is_in_folder || !TRY(inspect_plain_file(copy)))
        return fail(ErrorCode::storage_unavailable);
    return copy;
}

// The opposite condition to locate_reserve_copy. A failure to look is passed on and not taken for
// absence.
Result<> ensure_no_reserve_copy(std::filesystem::path const& database)
{
    if (TRY(has_reserve_copy(database)))
        return fail(draw_lan_conflict("На этом компьютере уже подготовлен резерв. Используйте действия в разделе резерва."));
    return {};
}

// read_failover_state fills these in according to the case it finds and leaves the others at their
// defaults, among them orders_at_stake.
static constexpr json::Field failover_state_fields[] {
    json::field<&DrawLanFailoverState::protected_primary>("protectedPrimary"),
    json::field<&DrawLanFailoverState::reserve>("reserve"),
    json::field<&DrawLanFailoverState::awaiting_return>("awaitingReturn"),
    json::field<&DrawLanFailoverState::retired>("retired"),
    json::field<&DrawLanFailoverState::returned>("returned"),
    json::field<&DrawLanFailoverState::rearming>("rearming"),
    json::field<&DrawLanFailoverState::replaces_primary>("replacesPrimary").or_default().left_out(),
    json::field<&DrawLanFailoverState::orders_at_stake>("ordersAtStake").or_default().left_out(),
};
json::Table const DrawLanFailoverState::fields { "DrawLanFailoverState", json::closed, failover_state_fields };

// Tells three cases apart: no copy, a copy that is or was a reserve, and a copy that is being
// armed again. The copy may be null, which is the first case; its own database is then the only
// source.
Result<DrawLanFailoverState> read_failover_state(OpenCompetition& own, OpenCompetition* copy)
{
    DrawLanFailoverState state { .protected_primary = TRY(read_proxied_draw_lan_failover(own)).has_value() };
    if (!copy) {
        state.awaiting_return = TRY(read_return_request_id(own)).has_value();
        return state;
    }

    auto const reserve = TRY(read_draw_lan_failover(*copy));
    // State None in the copy is left for the rearming case below, since such a row describes a
    // protected coordinator and not a reserve.
    if (reserve && reserve->state != State::None) {
        state.reserve = reserve->state;
        auto const role = TRY(read_draw_lan_return_phase(*copy));
        // A return row whose phase isn't received means that this side has given the role away. A
        // promoted copy with such a row is retired, and neither protected nor returned.
        state.retired = role && !role->is_received;
        // A coordinator that has given the role to the one before it is the reserve of that one.
        if (state.retired || reserve->state != State::Promoted)
            state.protected_primary = false;
        // Must come after the correction above. Only a promoted copy with a received return, whose
        // own database is still protected, counts as returned.
        state.returned = role && role->is_received && state.protected_primary;
        // Requires that there is no return row at all, so it never holds together with returned.
        state.replaces_primary = !role && state.protected_primary && TRY(has_restored_line(own));
        return state;
    }
    // Here the copy's row is missing or in state None. That fits only a rearming, which needs a
    // protected own database, a row in the copy and a matching rearm entry; any other mixture is
    // reported as a storage error.
    if (!state.protected_primary || !reserve || !TRY(read_draw_lan_rearm(*copy)))
        return fail(ErrorCode::storage_unavailable);
    // While rearming, the request is looked up in the copy, whereas without a copy it is looked up
    // in the computer's own database.
    state.awaiting_return = TRY(read_return_request_id(*copy)).has_value();
    state.rearming = true;
    return state;
}
