/*
 * Keeps the confirmed start orders of the draw on both sides. A coordinator has a line, identified
 * by a random id for each roster package, and a receipt for each confirmed revision; from these
 * and the stored draws it builds the snapshots that it serves. A receiver checks a snapshot
 * against its own roster and keeps it sealed in a separate table. A cursor of line, revision and
 * token ties the two sides together, and an order that does not fit it is refused as a conflict.
 */
#include "coordination/ConfirmedOrders.h"

#include "database/Query.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "platform/Random.h"

// 4 MiB, or 4,194,304 bytes, of JSON before sealing; a text of exactly this size still passes.
static constexpr std::size_t greatest_snapshot_size = 4 << 20;

static constexpr json::Field confirmed_fields[] {
    json::field<&DesktopDrawLanConfirmed::program_id>("programId"),
    json::field<&DesktopDrawLanConfirmed::revision>("revision"),
    json::field<&DesktopDrawLanConfirmed::list>("list"),
    json::field<&DesktopDrawLanConfirmed::settings>("settings"),
};
json::Table const DesktopDrawLanConfirmed::fields { "DesktopDrawLanConfirmed", json::closed, confirmed_fields };

// Leaves out the line id and the token of the cursor. The proposal becomes the settings, and it
// stands after the list here but before it in the snapshot.
DesktopDrawLanConfirmed to_confirmed_list(LanDrawSnapshot snapshot)
{
    return { std::move(snapshot.program_id), snapshot.cursor.revision, std::move(snapshot.list), std::move(snapshot.proposal) };
}

// Empty when no line was begun for this package.
Result<std::optional<std::string>> read_draw_lan_line(Connection& database, Bytes32 const& package_digest)
{
    return TRY(query_optional_row(database,
        "SELECT coordinator_id FROM local_draw_lan_line WHERE workspace_id = 1 AND package_digest = ?1", { package_digest }, &Row::column_text));
}

Result<std::string> ensure_draw_lan_line(OpenCompetition& competition)
{
    if (auto line_id = TRY(read_draw_lan_line(competition.database, TRY(competition.package_digest()))))
        return std::move(*line_id);
    return begin_draw_lan_line(competition);
}

// Replaces a line that the package already has. Receipts hold no line id, so they remain and their
// orders are served under the new id, while cursors with the old id no longer match.
Result<std::string> begin_draw_lan_line(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    auto line_id = TRY(random_uuid()).to_string();
    TRY(execute_statement_with_params(competition.database,
        "INSERT INTO local_draw_lan_line (workspace_id, package_digest, coordinator_id) VALUES (1, ?1, ?2)"
        " ON CONFLICT DO UPDATE SET coordinator_id = excluded.coordinator_id",
        { package_digest, line_id }));
    return line_id;
}

// Confirming the same revision again succeeds and keeps the first receipt, even if the new one has
// other digests.
Result<> confirm_draw_revision(ProgramScope const& scope, std::uint32_t revision, DrawLanReceipt const& receipt)
{
    TRY(execute_statement_with_params(scope.competition.database,
        "INSERT INTO local_draw_lan_receipt (workspace_id, package_digest, program_id, command_id, candidate_digest, confirmation_digest, revision)"
        " VALUES (1, ?1, ?2, ?3, ?4, ?5, ?6) ON CONFLICT (workspace_id, package_digest, program_id, revision) DO NOTHING",
        { scope.package_digest, scope.program.id, receipt.command_id, receipt.candidate_digest, receipt.confirmation_digest, revision }));
    return {};
}

static Result<LanDrawSnapshot> read_confirmed_revision(ProgramScope const& scope, std::string const& line_id, std::uint32_t revision)
{
    auto draw = TRY(read_latest_draw_revision(scope, revision));
    // Callers take the revision from a receipt, so a missing draw means that the stored data do
    // not agree, not that there is no order.
    if (!draw)
        return fail(ErrorCode::storage_unavailable);
    return LanDrawSnapshot { scope.program.id, { line_id, revision, std::move(draw->token) }, std::move(draw->proposal), std::move(draw->list) };
}

static Result<std::optional<std::uint32_t>> read_latest_receipt(ProgramScope const& scope)
{
    // max() without grouping gives one row even when there are no receipts; its value is then
    // NULL, which becomes an empty optional.
    return TRY(query_one_row(scope.competition.database,
        "SELECT max(revision) FROM local_draw_lan_receipt WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2",
        { scope.package_digest, scope.program.id }, &Row::column_optional_u32));
}

Result<std::optional<LanDrawSnapshot>> load_own_confirmed_order(ProgramScope const& scope)
{
    auto const line_id = TRY(read_draw_lan_line(scope.competition.database, scope.package_digest));
    auto const revision = TRY(read_latest_receipt(scope));
    // Both are needed: without a line there is no id for the cursor, and without a receipt a
    // stored draw does not count as confirmed.
    if (!line_id || !revision)
        return std::nullopt;
    return TRY(read_confirmed_revision(scope, *line_id, *revision));
}

// True when the revision has a receipt, the line is the present one and the token equals that of
// the stored draw. Since the token is compared too, the right number with another content is not
// enough.
Result<bool> has_confirmed_order(ProgramScope const& scope, LanDrawCursor const& order)
{
    bool const has_receipt = TRY(query_one_row(scope.competition.database,
        "SELECT EXISTS(SELECT 1 FROM local_draw_lan_receipt WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND revision = ?3)",
        { scope.package_digest, scope.program.id, order.revision }, &Row::column_flag));
    // A missing line also compares unequal, so no cursor is accepted then.
    if (!has_receipt || TRY(read_draw_lan_line(scope.competition.database, scope.package_digest)) != order.coordinator_id)
        return false;
    auto const draw = TRY(read_latest_draw_revision(scope, order.revision));
    return draw && draw->token == order.token;
}

Result<bool> has_confirmed_orders(OpenCompetition& competition)
{
    auto const package_digest = TRY(competition.package_digest());
    return TRY(query_one_row(competition.database,
        "SELECT EXISTS(SELECT 1 FROM local_draw_lan_receipt WHERE workspace_id = 1 AND package_digest = ?1)", { package_digest }, &Row::column_flag));
}

// Gives the latest order to a receiver that may already know one. If the receipts reach 3, a
// receiver that knows 3 gets nothing, and one that knows 1 or none gets 3 at once, without 2.
Result<std::optional<LanDrawSnapshot>> serve_confirmed_pull(OpenCompetition& competition, std::string const& line_id, std::string_view program_id, std::optional<LanDrawCursor> const& known)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    if (TRY(read_draw_lan_line(competition.database, scope.package_digest)) != line_id)
        return fail(ErrorCode::draw_lan_conflict);
    // A known order must have been confirmed here, so its revision cannot be above the latest
    // receipt. Otherwise the receiver has followed something else, and sending a newer order would
    // hide that.
    if (known && !TRY(has_confirmed_order(scope, *known)))
        return fail(ErrorCode::draw_lan_conflict);
    auto const latest = TRY(read_latest_receipt(scope));
    if (!latest || (known && known->revision == *latest))
        return std::nullopt;
    return TRY(read_confirmed_revision(scope, line_id, *latest));
}

// Binds a sealed order to its row: it opens in no other.
static Bytes snapshot_binding(Bytes32 const& package_digest, std::string_view program_id, std::string_view line_id, std::uint32_t revision)
{
    return join_bytes("trevalon.desktop-draw-lan-snapshot:1", package_digest, program_id, line_id, revision);
}

Result<std::optional<LanDrawSnapshot>> load_confirmed_snapshot(OpenCompetition& competition, std::string_view program_id)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    return query_optional_row(competition.database,
        "SELECT coordinator_id, revision, sealed_snapshot FROM local_draw_lan_confirmed WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2",
        { scope.package_digest, scope.program.id },
        [&](Row const& row) -> Result<LanDrawSnapshot> {
            auto const line_id = row.column_text(0);
            auto const revision = row.column_u32(1);
            // The line and the revision are read from the open columns and go into the binding, so
            // a row whose columns were changed does not unseal.
            auto snapshot = TRY(competition.unseal_as<LanDrawSnapshot>(snapshot_binding(scope.package_digest, scope.program.id, line_id, revision), row.column_bytes(2)));
            // The sealed content must name the same program, line and revision as its row.
            if (snapshot.program_id != scope.program.id || snapshot.cursor.coordinator_id != line_id || snapshot.cursor.revision != revision)
                return fail(ErrorCode::storage_unavailable);
            return snapshot;
        });
}

// Works the order out again from the receiver's own roster and accepts it if the proposal, the
// list and the token all come out the same. A received list is therefore not taken on the sender's
// word.
static bool comes_from_roster(DesktopRoster const& roster, LanDrawSnapshot const& snapshot)
{
    auto const& [program_id, cursor, proposal, list] = snapshot;
    // A confirmed revision is one above that which the proposal expected: 4 gives 5. The greatest
    // value is ruled out first, because adding one would wrap round to 0 and match a revision of
    // 0.
    if (!Uuid::parse_canonical(cursor.coordinator_id) || proposal.expected_revision == UINT32_MAX || proposal.expected_revision + 1 != cursor.revision)
        return false;
    auto const preview = preview_lan_draw_candidate(roster, program_id, proposal);
    return preview && preview->proposal == proposal && preview->list == list && preview->token == cursor.token;
}

Result<bool> has_orders_of_other_lines(OpenCompetition& competition, std::optional<std::string> const& line_id)
{
    auto const package_digest = TRY(competition.package_digest());
    // IS NOT treats NULL as a value. Without a line id, stored orders of whatever line count as
    // foreign, where <> would match none.
    return TRY(query_one_row(competition.database,
        "SELECT EXISTS(SELECT 1 FROM local_draw_lan_confirmed WHERE workspace_id = 1 AND package_digest = ?1 AND coordinator_id IS NOT ?2)",
        { package_digest, line_id }, &Row::column_flag));
}

// Without a line id this removes the package's orders of whatever line.
Result<> forget_orders_of_other_lines(OpenCompetition& competition, std::optional<std::string> const& line_id)
{
    auto const package_digest = TRY(competition.package_digest());
    TRY(execute_statement_with_params(competition.database,
        "DELETE FROM local_draw_lan_confirmed WHERE workspace_id = 1 AND package_digest = ?1 AND coordinator_id IS NOT ?2", { package_digest, line_id }));
    return {};
}

static Result<> write_snapshot(ProgramScope const& scope, LanDrawSnapshot const& snapshot)
{
    auto const& [line_id, revision, token] = snapshot.cursor;
    auto const text = json::write(snapshot);
    if (text.size() > greatest_snapshot_size)
        return fail(ErrorCode::draw_lan_conflict);
    // The binding must be made of the same parts as in load_confirmed_snapshot, or the order could
    // not be opened again.
    auto const sealed = TRY(scope.competition.seal(snapshot_binding(scope.package_digest, scope.program.id, line_id, revision), bytes_of(text)));
    TRY(execute_statement_with_params(scope.competition.database,
        "INSERT OR REPLACE INTO local_draw_lan_confirmed (workspace_id, package_digest, program_id, coordinator_id, revision, sealed_snapshot)"
        " VALUES (1, ?1, ?2, ?3, ?4, ?5)",
        { scope.package_digest, scope.program.id, line_id, revision, sealed }));
    return {};
}

// Brings the orders that the coordinated competition has confirmed into the own one. Orders of
// other lines go first, so that their revisions are not compared with those of this line. No
// transaction is begun here; a caller that needs all or nothing must hold one.
Result<> keep_confirmed_orders(OpenCompetition& own, OpenCompetition& coordinated)
{
    TRY(forget_orders_of_other_lines(own, TRY(read_draw_lan_line(coordinated.database, TRY(coordinated.package_digest())))));
    for (auto const& program : own.roster.programs) {
        auto const received = TRY(load_confirmed_snapshot(own, program.id));
        // A program of the own roster that the coordinated one lacks ends the whole run with an
        // error.
        auto const confirmed = TRY(load_own_confirmed_order(TRY(coordinated.find_program(program.id, ErrorCode::draw_program_invalid))));
        // Written if there is none yet or an older one: 2 gives way to 4, while an equal or newer
        // one stays.
        if (confirmed && (!received || received->cursor.revision < confirmed->cursor.revision))
            TRY(write_snapshot(TRY(own.find_program(program.id, ErrorCode::draw_program_invalid)), *confirmed));
    }
    return {};
}

Result<> store_confirmed_snapshot(OpenCompetition& competition, LanDrawSnapshot const& snapshot, OtherLines other_lines)
{
    // Declared before the transaction, so it is in force when that begins and is lifted after that
    // has ended.
    WithoutWaitingForTheDisk const hurry(competition.database); // the coordinator has the order too
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const scope = TRY(competition.find_program(snapshot.program_id, ErrorCode::draw_program_invalid));
    // Outside this mode neither the line nor the revision is compared with what is stored, so an
    // order of another line or a lower revision can take its place.
    if (other_lines == OtherLines::Keep) {
        if (TRY(has_orders_of_other_lines(competition, snapshot.cursor.coordinator_id)))
            return fail(ErrorCode::draw_lan_conflict);
        auto const stored = TRY(load_confirmed_snapshot(competition, scope.program.id));
        // The same order sent again is a success with nothing to write, so leaving without a
        // commit loses nothing.
        if (stored == snapshot)
            return {};
        // With 3 stored, a different order numbered 3 or any numbered 2 is refused, and 4 goes on
        // to the check against the roster.
        if (stored && stored->cursor.revision >= snapshot.cursor.revision)
            return fail(ErrorCode::draw_lan_conflict);
    }
    if (!comes_from_roster(competition.roster, snapshot))
        return fail(ErrorCode::draw_lan_conflict);
    TRY(write_snapshot(scope, snapshot));
    TRY(transaction.commit());
    return {};
}

// Succeeds also when no order is stored, and does not check that the program is in the roster.
Result<> forget_confirmed_snapshot(OpenCompetition& competition, std::string_view program_id)
{
    auto const package_digest = TRY(competition.package_digest());
    TRY(execute_statement_with_params(competition.database,
        "DELETE FROM local_draw_lan_confirmed WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2", { package_digest, program_id }));
    return {};
}
