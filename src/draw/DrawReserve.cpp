/*
 * Reads how far the handover between a coordinator and its reserve has come, and computes the
 * digest of the draw history by which the two recognise each other. Every query is limited to
 * workspace 1 and to the digest of the open roster package, so rows of another package are not
 * seen. The failover row is the anchor: the return and the rearm are read only through a join with
 * it. Nothing is written here.
 */
#include "draw/DrawReserve.h"

#include "base/Hex.h"
#include "base/Spelling.h"
#include "database/Query.h"
#include "platform/Sealing.h"

Result<std::optional<DrawLanFailover>> read_draw_lan_failover(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return query_optional_row(competition.database,
        "SELECT mode, coordinator_id, reserve_id, seed_digest FROM local_draw_lan_failover WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest },
        [](Row const& row) -> Result<DrawLanFailover> {
            auto mode = find_by_name<DrawLanFailoverMode>(row.column_text(0));
            // A mode that has no spelling in the enum is reported as a storage failure and not
            // taken for a missing row, which would mean that there is no reserve.
            if (!mode)
                return fail(ErrorCode::storage_unavailable);
            return DrawLanFailover { *mode, { row.column_text(1), row.column_text(2), row.column_text(3) } };
        });
}

Result<std::optional<DrawLanReturn>> read_draw_lan_return_phase(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    // The join on reserve_id drops a return that belongs to an earlier reserve. The comparison in
    // the last column gives 1 or 0 and is read as a flag.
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
    // Here the seed digest must agree as well. If the failover row names r2 and the rearm row
    // still r1, the result is empty.
    return TRY(query_optional_row(competition.database,
        "SELECT coordinator_id, reserve_id, seed_digest, previous_reserve_id, previous_request_id"
        " FROM local_draw_lan_rearm JOIN local_draw_lan_failover USING (workspace_id, package_digest, reserve_id, seed_digest)"
        " WHERE workspace_id = 1 AND package_digest = ?1",
        { package_digest },
        [](Row const& row) {
            // The first three columns form the proof, so their order in the query must stay that
            // of its members.
            return DrawLanRearm { { row.column_text(0), row.column_text(1), row.column_text(2) }, row.column_text(3), row.column_text(4) };
        }));
}

static Bytes with_length(ByteView part)
{
    // The length in front keeps neighbouring parts apart. Without it "ab" and "c" would give the
    // same bytes as "a" and "bc". Numbers have a fixed width and need none.
    return join_bytes(std::uint64_t { part.size() }, part);
}

static Bytes with_length(std::string const& part)
{
    return with_length(bytes_of(part));
}

Result<std::string> derive_reserve_seed_digest(OpenCompetition& competition, std::string const& coordinator_id)
{
    auto const package_digest = TRY(competition.package_digest());
    // The sorting is part of the digest: without it the database might return equal histories in
    // different sequences. The sealed records enter as they are stored, unopened, together with
    // their times.
    auto revisions = TRY(query_all_rows(competition.database,
        "SELECT program_id, revision, sealed_record, recorded_at FROM local_draw_revision"
        " WHERE workspace_id = 1 AND package_digest = ?1 ORDER BY program_id, revision",
        { package_digest },
        [](Row const& row) {
            return join_bytes("revision", with_length(row.column_text(0)), row.column_u32(1), with_length(row.column_bytes(2)), static_cast<std::uint64_t>(row.column_i64(3)));
        }));
    auto receipts = TRY(query_all_rows(competition.database,
        "SELECT program_id, revision, command_id, candidate_digest, confirmation_digest FROM local_draw_lan_receipt"
        " WHERE workspace_id = 1 AND package_digest = ?1 ORDER BY program_id, revision",
        { package_digest },
        [](Row const& row) {
            return join_bytes("receipt", with_length(row.column_text(0)), row.column_u32(1), with_length(row.column_text(2)), with_length(row.column_bytes(3)), with_length(row.column_bytes(4)));
        }));

    // The coordinator is hashed too, so the same history under another one has another digest.
    auto history = join_bytes("trevalon.draw-lan-reserve-seed:1", package_digest, with_length(coordinator_id));
    // All revisions come before all receipts, and both computers must keep to this sequence.
    for (auto const* rows : { &revisions, &receipts }) {
        for (auto const& row : *rows)
            append_to(history, row);
    }
    return to_hex(sha256(history));
}
