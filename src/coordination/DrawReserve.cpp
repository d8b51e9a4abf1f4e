#include "coordination/DrawReserve.h"

#include "base/Spelling.h"
#include "database/Query.h"
#include "platform/Files.h"

static constexpr json::Field relay_proof_fields[] {
    json::field<&DrawLanRelayProof::coordinator_id>("coordinatorId"),
    json::field<&DrawLanRelayProof::reserve_id>("reserveId"),
    json::field<&DrawLanRelayProof::seed_digest>("seedDigest"),
};
json::Table const DrawLanRelayProof::fields { "DrawLanRelayProof", json::closed, relay_proof_fields };

Result<std::optional<DrawLanFailover>> read_draw_lan_failover(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return query_optional_row(competition.database,
        "SELECT mode, coordinator_id, reserve_id, seed_digest FROM local_draw_lan_failover WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest },
        [](Row const& row) -> Result<DrawLanFailover> {
            auto mode = find_by_name<DrawLanFailoverMode>(row.column_text(0));
            if (!mode)
                return fail(ErrorCode::storage_unavailable);
            return DrawLanFailover { *mode, { row.column_text(1), row.column_text(2), row.column_text(3) } };
        });
}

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

Result<DrawLanFailover> require_promoted_reserve(OpenCompetition& competition)
{
    auto failover = TRY(read_draw_lan_failover(competition));
    if (!failover || failover->mode != DrawLanFailoverMode::Promoted)
        return fail(draw_lan_conflict("Передача доступна на активированном резервном координаторе."));
    return std::move(*failover);
}

std::filesystem::path reserve_copy_beside(std::filesystem::path const& database)
{
    return database.parent_path() / "draw-lan-reserve" / database.filename();
}

Result<bool> has_reserve_copy(std::filesystem::path const& database)
{
    std::error_code error;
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
    bool const is_in_folder = TRY_OR(inspect_folder(copy.parent_path()), ErrorCode::backup_writing_failed);
    if (!is_in_folder || !TRY(inspect_plain_file(copy)))
        return fail(ErrorCode::storage_unavailable);
    return copy;
}

Result<> ensure_no_reserve_copy(std::filesystem::path const& database)
{
    if (TRY(has_reserve_copy(database)))
        return fail(draw_lan_conflict("На этом компьютере уже подготовлен резерв. Используйте действия в разделе резерва."));
    return {};
}

static constexpr json::Field failover_state_fields[] {
    json::field<&DrawLanFailoverState::protected_primary>("protectedPrimary"),
    json::field<&DrawLanFailoverState::reserve>("reserve"),
    json::field<&DrawLanFailoverState::awaiting_return>("awaitingReturn"),
    json::field<&DrawLanFailoverState::retired>("retired"),
    json::field<&DrawLanFailoverState::returned>("returned"),
    json::field<&DrawLanFailoverState::rearming>("rearming"),
};
json::Table const DrawLanFailoverState::fields { "DrawLanFailoverState", json::closed, failover_state_fields };

static bool is_proxied(std::optional<DrawLanFailover> const& failover)
{
    return failover && failover->mode == DrawLanFailoverMode::Proxied;
}

Result<DrawLanFailoverState> read_failover_state(OpenCompetition& own, OpenCompetition* copy)
{
    DrawLanFailoverState state { .protected_primary = is_proxied(TRY(read_draw_lan_failover(own))) };
    if (!copy) {
        state.awaiting_return = TRY(read_return_request_id(own)).has_value();
        return state;
    }

    auto const failover = TRY(read_draw_lan_failover(*copy));
    if (failover && !is_proxied(failover)) {
        state.reserve = static_cast<DrawLanReserveState>(failover->mode); // both name the steps of a reserve in the same order
        if (auto const role = TRY(read_draw_lan_return_phase(*copy))) {
            state.retired = !role->is_received;
            state.returned = role->is_received && state.protected_primary;
        }
        return state;
    }
    if (!state.protected_primary || !failover || !TRY(read_draw_lan_rearm(*copy)))
        return fail(ErrorCode::storage_unavailable);
    state.awaiting_return = TRY(read_return_request_id(*copy)).has_value();
    state.rearming = true;
    return state;
}
