/*
 * Keeps one sealed JSON record for each program and roster package in the database of the open
 * competition. Loading and saving both look up the program first and take from its scope the key
 * of the row and the binding of the seal. The two must agree on both, or a record that was saved
 * is not found or does not open.
 */
#include "loans/WebDrawStore.h"

#include "database/Query.h"

// 8 << 20 is 8,388,608 bytes. A record of exactly that size is still stored, one byte more is
// refused.
static constexpr std::size_t greatest_record_size = 8 << 20;

static constexpr json::Field attempt_fields[] {
    json::field<&WebDrawAttempt::decision>("decision"),
    json::field<&WebDrawAttempt::reason>("reason"),
};
json::Table const WebDrawAttempt::fields { "WebDrawAttempt", json::open, attempt_fields };

static constexpr json::Field review_fields[] {
    json::field<&WebDrawReview::local_revision>("localRevision"),
    json::field<&WebDrawReview::items>("items"),
    json::field<&WebDrawReview::conflict>("conflict"),
    json::field<&WebDrawReview::can_send_desktop>("canSendDesktop").or_default(),
    json::field<&WebDrawReview::expires_at>("expiresAt"),
    json::field<&WebDrawReview::attempt>("attempt"),
};
json::Table const WebDrawReview::fields { "WebDrawReview", json::open, review_fields };

// These names are written into the sealed rows. A renamed field no longer matches what earlier
// saves have stored.
static constexpr json::Field pending_fields[] {
    json::field<&PendingWebDraw::grant_id>("grant_id"),
    json::field<&PendingWebDraw::grant_revision>("grant_revision"),
    json::field<&PendingWebDraw::proposal>("proposal"),
    json::field<&PendingWebDraw::local_head_at_preview>("local_head_at_preview"),
    json::field<&PendingWebDraw::lease_id>("lease_id"),
    json::field<&PendingWebDraw::expected_revision>("expected_revision"),
    json::field<&PendingWebDraw::expected_source_version>("expected_source_version"),
    json::field<&PendingWebDraw::conflict_id>("conflict_id"),
    json::field<&PendingWebDraw::web_revision_id>("web_revision_id"),
    json::field<&PendingWebDraw::view>("view"),
};
json::Table const PendingWebDraw::fields { "PendingWebDraw", json::open, pending_fields };

static constexpr json::Field cached_fields[] {
    json::field<&CachedWebDraw::current>("current"),
    json::field<&CachedWebDraw::web_stale>("web_stale"),
    json::field<&CachedWebDraw::review>("review"),
};
json::Table const CachedWebDraw::fields { "CachedWebDraw", json::open, cached_fields };

// Ties a record to its package, roster export and program. A sealed state that was moved to the
// row of another program would be opened with another binding than it was sealed with. A change to
// the text or to the order of the parts does the same to every stored record.
static Bytes web_draw_binding(ProgramScope const& scope)
{
    return join_bytes("trevalon.desktop-managed-draw-web:1", scope.package_digest, scope.competition.roster.export_id, scope.program.id);
}

Result<CachedWebDraw> load_web_draw(OpenCompetition& competition, std::string_view program_id)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    auto const sealed = TRY(query_optional_row(competition.database,
        "SELECT sealed_state FROM local_managed_draw_web WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2",
        { scope.package_digest, scope.program.id }, &Row::column_bytes));
    // No row is no error: the caller gets an empty record, with neither a current revision nor a
    // review.
    if (!sealed)
        return CachedWebDraw {};
    return competition.unseal_as<CachedWebDraw>(web_draw_binding(scope), *sealed);
}

Result<> save_web_draw(OpenCompetition& competition, std::string_view program_id, CachedWebDraw const& draw)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    auto const text = json::write(draw);
    // The JSON is measured before it is sealed, so the limit does not depend on what sealing adds.
    if (text.size() > greatest_record_size)
        return fail(ErrorCode::draw_input_invalid);
    auto const sealed = TRY(competition.seal(web_draw_binding(scope), bytes_of(text)));
    // The first save for a program inserts the row, and later ones replace its sealed_state as a
    // whole. Callers therefore pass the complete record, not just what changed. A package with
    // another digest has rows of its own and starts without a record.
    TRY(execute_statement_with_params(competition.database,
        "INSERT INTO local_managed_draw_web (workspace_id, package_digest, program_id, sealed_state) VALUES (1, ?1, ?2, ?3)"
        " ON CONFLICT (workspace_id, package_digest, program_id) DO UPDATE SET sealed_state = excluded.sealed_state",
        { scope.package_digest, scope.program.id, sealed }));
    return {};
}
