/*
 * Answers the preview, confirmation and release of a start order that another computer sends, and
 * builds the candidate that this computer sends itself. The three requests follow one path: check
 * the ids, begin a transaction, make sure that this run still holds the claim, then read what is
 * stored and decide. The candidate's digest ties the steps together, because it is kept with the
 * lease and again in the receipt, so a changed order under the same command id is noticed. The
 * receipt is looked up before the lease, since a repeated command must be recognized after its
 * lease has ended.
 */
#include "coordination/DrawLeases.h"

#include "base/Text.h"
#include "coordination/ConfirmedOrders.h"
#include "database/Query.h"
#include "draw/CoordinatorClaim.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "draw/ProgramStarts.h"
#include "platform/Sealing.h"

namespace {

// Counted in bytes, not letters: a Cyrillic letter takes two in UTF-8, so 1000 of them fill it.
constexpr std::size_t longest_sent_reason = 2000;

// What a confirmed command leaves behind. The digests tell whether a request repeats it exactly,
// and the revision is what the repeat is answered with.
struct Receipt {
    Bytes candidate_digest;
    Bytes confirmation_digest;
    std::uint32_t revision;
};

// A stored digest of another length is simply unequal.
bool equal(Bytes const& a, Bytes32 const& b)
{
    return std::ranges::equal(a, b);
}

// Ids are compared as text, so only one spelling may come in. Otherwise the same UUID in capitals
// and in small letters would pass for two commands.
Result<> require_canonical_uuid(std::string_view text)
{
    if (!Uuid::parse_canonical(text))
        return fail(ErrorCode::draw_input_invalid);
    return {};
}

// The program, if this run still coordinates.
Result<ProgramScope> find_coordinated_program(OpenCompetition& competition, std::string const& epoch_id, std::string_view program_id)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    if (!TRY(has_draw_lan_claim(scope, epoch_id)))
        return fail(ErrorCode::draw_lan_lease_expired);
    return scope;
}

// A receipt is found only by package, program and command id together; the same command id under
// another program is unknown.
Result<std::optional<Receipt>> read_draw_lan_receipt(ProgramScope const& scope, std::string const& command_id)
{
    return TRY(query_optional_row(scope.competition.database,
        "SELECT candidate_digest, confirmation_digest, revision FROM local_draw_lan_receipt"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 AND command_id = ?3",
        { scope.package_digest, scope.program.id, command_id },
        [](Row const& row) { return Receipt { row.column_bytes(0), row.column_bytes(1), row.column_u32(2) }; }));
}

// Taken of the candidate as it was sent, before follow_current_revision changes its proposal, so a
// repeated request gives the same digest whatever the coordinator's revision is by then.
Bytes32 digest_lan_candidate(LanDrawCandidate const& candidate)
{
    return sha256(bytes_of(json::write(candidate)));
}

// Covers the lease id and the reason as well, so the same order confirmed with another reason is
// not a repeat.
Bytes32 digest_lan_confirmation(Bytes32 const& candidate_digest, DrawLanRequest::Confirm const& request)
{
    return sha256(bytes_of(json::write(std::tuple { candidate_digest, request.lease_id, request.reason })));
}

// Zero stands for a program that has no saved draw yet.
std::uint32_t revision_of(std::optional<DesktopSavedDraw> const& draw)
{
    return draw ? draw->revision : 0;
}

// The computers count the revisions of a program each for itself; here the coordinator's count.
DesktopDrawProposal follow_current_revision(DesktopDrawProposal proposal, std::optional<DesktopSavedDraw> const& current)
{
    // Works on a copy of the proposal. If the sender expected its own revision 5 while the
    // coordinator is at 2, the preview here is made with 2.
    proposal.expected_revision = revision_of(current);
    return proposal;
}

}

Result<LanDrawResponse> grant_draw_lan_lease(OpenCompetition& competition, std::string const& epoch_id, DrawLanRequest::Preview const& request)
{
    auto const& candidate = request.candidate;
    TRY(require_canonical_uuid(candidate.command_id));
    auto const candidate_digest = digest_lan_candidate(candidate);

    WithoutWaitingForTheDisk const hurry(competition.database); // no lease outlives this run
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const scope = TRY(find_coordinated_program(competition, epoch_id, candidate.program_id));
    auto const current = TRY(read_latest_draw_revision(scope));
    if (auto const receipt = TRY(read_draw_lan_receipt(scope, candidate.command_id))) {
        if (!equal(receipt->candidate_digest, candidate_digest))
            return fail(ErrorCode::draw_lan_conflict);
        // A command confirmed as revision 3 is answered with Saved 3 while 3 is the latest. Once
        // revision 4 exists, Saved would wrongly tell the sender that its order is in force.
        if (receipt->revision != revision_of(current))
            return fail(draw_lan_conflict("Этот порядок уже был подтверждён, а потом его заменили. Чтобы вернуть его, подготовьте порядок заново и сохраните новую редакцию."));
        return LanDrawResponse { LanDrawResponse::Saved { receipt->revision } };
    }
    auto lease = TRY(read_active_draw_lan_lease(scope));
    // The same command with the same digest goes on with its running lease, so a preview repeated
    // after a lost answer gets the same lease id. Anything else has to wait.
    if (lease && (lease->command_id != candidate.command_id || !equal(lease->candidate_digest, candidate_digest)))
        return fail(ErrorCode::draw_lan_busy);
    // The next revision would not fit into 32 bits and would wrap to 0, which stands for no draw.
    if (revision_of(current) == UINT32_MAX)
        return fail(ErrorCode::draw_lan_conflict);

    auto preview = TRY(preview_lan_draw_candidate(competition.roster, scope.program.id, follow_current_revision(candidate.proposal, current)));
    // The order is made anew from this computer's roster and must come out item for item as the
    // sender has it.
    if (preview.list.items != candidate.items)
        return fail(ErrorCode::draw_lan_conflict);
    // A running lease holds for the revision and the preview it was granted on. If either has
    // changed, it can't be continued, since confirmation compares the revision again.
    if (lease && (lease->expected_revision != revision_of(current) || lease->preview_token != preview.token))
        return fail(ErrorCode::draw_lan_conflict);

    if (!lease)
        lease = TRY(insert_draw_lan_lease(scope, candidate.command_id, candidate_digest, revision_of(current), preview.token));
    LanDrawResponse::Preview response { .lease_id = lease->lease_id, .valid_for_seconds = lease->remaining_seconds, .proposed = std::move(preview.list) };
    // Without a saved draw, the order to compare with is taken from the roster program.
    response.current = current ? current->list : TRY(load_roster_program(competition.roster, scope.program.id, {})).current;
    TRY(transaction.commit());
    return LanDrawResponse { std::move(response) };
}

Result<LanDrawResponse> confirm_draw_lan_candidate(OpenCompetition& competition, std::string const& epoch_id, DrawLanRequest::Confirm const& request)
{
    auto const& candidate = request.candidate;
    TRY(require_canonical_uuid(candidate.command_id));
    TRY(require_canonical_uuid(request.lease_id));
    // Trimmed only for this test: a reason of blanks counts as none, but the text goes into the
    // digest and the draw as it was sent.
    if (trim(request.reason).empty())
        return fail(ErrorCode::draw_confirmation_required);
    if (request.reason.size() > longest_sent_reason)
        return fail(ErrorCode::draw_input_invalid);
    auto const candidate_digest = digest_lan_candidate(candidate);
    auto const confirmation_digest = digest_lan_confirmation(candidate_digest, request);

    // WithoutWaitingForTheDisk is not used here, unlike for granting and releasing: a lease may be
    // lost with the run, a confirmed order may not.
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const scope = TRY(find_coordinated_program(competition, epoch_id, candidate.program_id));
    if (auto const receipt = TRY(read_draw_lan_receipt(scope, candidate.command_id))) {
        // An exact repeat gets the recorded revision even when a later one has replaced it, unlike
        // in grant_draw_lan_lease, because the question here is what became of this confirmation.
        if (!equal(receipt->candidate_digest, candidate_digest) || !equal(receipt->confirmation_digest, confirmation_digest))
            return fail(ErrorCode::draw_lan_conflict);
        return LanDrawResponse { LanDrawResponse::Saved { receipt->revision } };
    }
    auto const lease = TRY(read_active_draw_lan_lease(scope));
    if (!lease || lease->lease_id != request.lease_id)
        return fail(ErrorCode::draw_lan_lease_expired);
    // The right lease id isn't enough; the lease belongs to one command with one content.
    if (lease->command_id != candidate.command_id || !equal(lease->candidate_digest, candidate_digest))
        return fail(ErrorCode::draw_lan_conflict);
    auto const current = TRY(read_latest_draw_revision(scope));
    if (lease->expected_revision != revision_of(current))
        return fail(ErrorCode::draw_lan_conflict);

    // The token comes from the lease and not from the request, which ties the saved draw to the
    // preview that was granted.
    auto const draw = TRY(preview_draw_for_save(competition.roster, scope.program.id, current,
        { follow_current_revision(candidate.proposal, current), lease->preview_token, request.reason, true, true }));
    if (draw.list.items != candidate.items)
        return fail(ErrorCode::draw_lan_conflict);

    // The lease may have run out meanwhile.
    if (!TRY(end_draw_lan_lease(scope, request.lease_id)))
        return fail(ErrorCode::draw_lan_lease_expired);
    // The revision goes in first, as the confirmation refers to it by number. The end of the
    // lease, the revision and the receipt take effect with the one commit.
    TRY(insert_draw_revision(scope, draw));
    TRY(confirm_draw_revision(scope, draw.revision, { candidate.command_id, candidate_digest, confirmation_digest }));
    TRY(transaction.commit());
    return LanDrawResponse { LanDrawResponse::Saved { draw.revision } };
}

Result<LanDrawResponse> release_draw_lan_lease(OpenCompetition& competition, std::string const& epoch_id, DrawLanRequest::Release const& request)
{
    TRY(require_canonical_uuid(request.lease_id));
    WithoutWaitingForTheDisk const hurry(competition.database);
    auto transaction = TRY(Transaction::begin(competition.database));
    auto const scope = TRY(find_coordinated_program(competition, epoch_id, request.program_id));
    // Whether there was a lease to end isn't looked at, so a repeated release is answered with
    // Released again. Only a failure stops it.
    TRY(end_draw_lan_lease(scope, request.lease_id));
    TRY(transaction.commit());
    return LanDrawResponse { LanDrawResponse::Released {} };
}

Result<LanDrawCandidate> build_lan_draw_candidate(OpenCompetition& competition, std::string_view program_id, std::uint32_t revision)
{
    auto const scope = TRY(competition.find_program(program_id, ErrorCode::draw_program_invalid));
    auto draw = TRY(read_latest_draw_revision(scope, revision));
    if (!draw)
        return fail(ErrorCode::draw_revision_not_found);
    // Derived from the stored draw and a fixed label, so sending the same revision again gives the
    // id that the coordinator's receipt knows. It must be computed before the next line moves the
    // proposal and the items out of the draw.
    auto command_id = derive_draw_command_id(scope, "trevalon.desktop-draw-lan.command:1", *draw);
    return LanDrawCandidate { scope.program.id, std::move(command_id), std::move(draw->proposal), std::move(draw->list.items) };
}
