/*
 * Carries a start order to the web service and back in steps, with a cached draw in the open copy
 * as the only memory between them. A preview stores a review, a decision is written into that
 * review before it is sent, and the answer or a release removes it. Each step reads under a hold
 * on the copy, gives the hold up for the request, and confirms the right again before it stores
 * the result. Requests that change the cache pass one gate, so two of them cannot overwrite each
 * other's review.
 */
#include "loans/ManagedDrawExchange.h"

#include "draw/DrawExport.h"
#include "loans/LoanRequests.h"

static constexpr json::Field draw_fields[] {
    json::field<&ManagedWebDraw::current>("current"),
    json::field<&ManagedWebDraw::web_stale>("webStale"),
    json::field<&ManagedWebDraw::review>("review"),
};
json::Table const ManagedWebDraw::fields { "ManagedWebDraw", json::closed, draw_fields };

namespace {

constexpr auto stale = ErrorCode::draw_stale;

// A review ends with the grant under which it was made, and with the revision of that grant.
PendingWebDraw* review_of(CachedWebDraw& draw, OfflineGrant const& grant)
{
    // Both id and revision must match. A review made under revision 3 is unknown once the grant is
    // at revision 4, even though it is still in the cache.
    bool const is_known = draw.review && draw.review->grant_id == grant.grant_id && draw.review->grant_revision == grant.revision;
    return is_known ? &*draw.review : nullptr;
}

ManagedWebDraw view_of(CachedWebDraw draw, OfflineGrant const& grant)
{
    // The pointer leads into the local draw. Moving out current leaves the review intact, so it
    // can be moved out in the same expression.
    auto* review = review_of(draw, grant);
    return { std::move(draw.current), draw.web_stale, review ? std::optional(std::move(review->view)) : std::nullopt };
}

// Both decisions name the review's lease and the versions it was made against. Sending the desktop
// order adds the proposal, and keeping the web's order adds the conflict and the web revision.
Result<json::Value::Object> decision_body(PendingWebDraw const& review, WebDrawAttempt const& attempt)
{
    json::Value::Object body {
        { "leaseId", review.lease_id.to_string() },
        { "expectedRevision", review.expected_revision },
        { "expectedSourceVersion", review.expected_source_version },
        { "reason", attempt.reason },
    };
    if (attempt.decision == WebDrawDecision::Desktop) {
        body.emplace("proposal", review.proposal);
        return body;
    }
    // The web's order can be kept only if the preview reported a conflict and there was a web
    // revision to keep.
    if (!review.conflict_id || !review.web_revision_id)
        return fail(stale);
    body.emplace("commandId", review.conflict_id->to_string());
    body.emplace("webRevisionId", review.web_revision_id->to_string());
    return body;
}

// Whether the service has looked at the start order and cannot take it.
bool is_unsuitable(std::string_view service_code)
{
    return service_code == "draw_manual_unavailable" || service_code == "draw_constraints_violated";
}

WorkspaceError workspace_error_of(ManagedDrawFailure const& failure)
{
    // Comes before the switch because the code says more than the kind: the operator learns that
    // the order itself has to change.
    if (is_unsuitable(failure.service_code))
        return { stale, "Сайт не принимает этот порядок стартов. Измените его и проверьте отправку ещё раз." };
    using Kind = ManagedDrawFailure::Kind;
    switch (failure.kind) {
    case Kind::Denied:
        return ErrorCode::managed_access_denied;
    case Kind::RosterConflict:
        return ErrorCode::roster_conflict;
    case Kind::Unavailable:
        return ErrorCode::managed_access_unavailable;
    case Kind::UpgradeRequired:
        return ErrorCode::managed_exchange_upgrade_required;
    // These have no error of their own and end as draw_stale below.
    case Kind::Stale:
    case Kind::ServiceCode:
        break;
    }
    return stale;
}

}

Result<ManagedWebDraw> ManagedDrawExchange::show() const
{
    auto const hold = TRY(hold_working_copy(m_state, m_epoch));
    auto draw = TRY(work_in_copy(m_state, hold, [&](OpenCompetition& competition) { return load_web_draw(competition, m_program_id); }));
    return view_of(std::move(draw), hold.access.grant);
}

Result<ManagedWebDraw> ManagedDrawExchange::refresh() const
{
    auto const gate = TRY(enter(m_state.managed.draw_gate));
    // The view is dropped and only an error counts: a copy that cannot be read fails here, before
    // the service is asked.
    TRY(show());
    auto hold = TRY(confirm_working_copy(m_state, m_epoch));
    // Copied now, because the hold is moved into ask on the next line.
    auto const competition_id = hold.access.grant.competition_id;
    auto const reply = TRY(ask(std::move(hold), { DrawAction::Current }));
    auto const answer = TRY_OR(json::read<CurrentWebDraw>(reply), stale);
    // An answer about another competition or program must not reach the cache.
    if (answer.competition_id != competition_id || answer.program_id != m_program)
        return fail(stale);
    // Only what the service told is replaced. A review that waits for a decision stays as it is.
    return store([&](CachedWebDraw& draw) -> Result<> {
        draw.current = answer.current;
        draw.web_stale = answer.stale;
        return {};
    });
}

Result<ManagedDrawExchange::Proposal> ManagedDrawExchange::propose(std::uint32_t local_revision) const
{
    auto const hold = TRY(hold_working_copy(m_state, m_epoch));
    return work_in_copy(m_state, hold, [&](OpenCompetition& competition) -> Result<Proposal> {
        auto draw = TRY(load_web_draw(competition, m_program_id));
        // A review that is still valid blocks a new preview. It has to be decided or released
        // first.
        if (review_of(draw, hold.access.grant))
            return fail(stale);
        auto const latest = TRY(load_desktop_draw(competition, m_program_id));
        // Revisions count from 1 to the latest. With the latest at 5, revisions 0 and 6 are
        // refused, and 3 may be previewed although it is not the newest.
        if (!latest || local_revision == 0 || local_revision > latest->revision)
            return fail(stale);
        auto const document = TRY(export_desktop_draw_package(competition, m_program_id, local_revision));
        // The latest revision goes along with the document, so that record_attempt can tell
        // whether the operator has saved another since.
        return Proposal { TRY_OR(json::parse(document), stale), latest->revision };
    });
}

Result<ManagedWebDraw> ManagedDrawExchange::preview(std::uint32_t local_revision) const
{
    auto const gate = TRY(enter(m_state.managed.draw_gate));
    auto const proposal = TRY(propose(local_revision));
    auto hold = TRY(confirm_working_copy(m_state, m_epoch));
    // A copy, since the hold ends within ask. The review must carry the grant under which it was
    // asked for, not a later one.
    auto const grant = hold.access.grant;
    auto const reply = TRY(ask(std::move(hold), { DrawAction::Preview, { { "proposal", proposal.document } } }));
    auto const answer = TRY_OR(json::read<LeasedWebDraw>(reply), stale);
    auto const& preview = answer.preview;
    if (preview.program_id != m_program)
        return fail(stale);
    return store([&](CachedWebDraw& draw) -> Result<> {
        // Starts from a new value, so an outdated review and the earlier web_stale do not survive
        // the preview.
        draw = { .current = answer.current };
        // If the grant went from revision 3 to 4 during the request, the review is stored with 3,
        // and review_of then does not find it.
        draw.review = PendingWebDraw {
            .grant_id = grant.grant_id,
            .grant_revision = grant.revision,
            .proposal = proposal.document,
            .local_head_at_preview = proposal.local_head,
            .lease_id = answer.lease_id,
            .expected_revision = preview.expected_revision,
            .expected_source_version = preview.source_version,
            .conflict_id = answer.conflict_id,
            .web_revision_id = answer.current ? std::optional(answer.current->id) : std::nullopt,
            .view = {
                .local_revision = local_revision,
                .items = preview.items,
                .conflict = answer.conflict_id.has_value(),
                .can_send_desktop = std::ranges::count(preview.next_actions, "save") > 0,
                .expires_at = answer.expires_at,
            },
        };
        return {};
    });
}

Result<ManagedDrawExchange::Request> ManagedDrawExchange::record_attempt(OpenCompetition& competition, OfflineGrant const& grant, WebDrawAttempt const& attempt) const
{
    auto draw = TRY(load_web_draw(competition, m_program_id));
    auto* review = review_of(draw, grant);
    // A decision already recorded can only be repeated unchanged. A different one is refused,
    // since the first may have reached the service.
    if (!review || (review->view.attempt && *review->view.attempt != attempt))
        return fail(stale);
    // These checks are for a first attempt only. A repetition skips them, because the decision may
    // already stand there and local changes since then no longer matter.
    if (!review->view.attempt) {
        if (attempt.decision == WebDrawDecision::Desktop && !review->view.can_send_desktop)
            return fail(stale);
        auto const latest = TRY(load_desktop_draw(competition, m_program_id));
        // With revision 3 previewed while 5 was the latest, saving a 6 makes the review stale. If
        // no head was noted, the previewed revision itself must be the latest.
        if (!latest || latest->revision != review->local_head_at_preview.value_or(review->view.local_revision))
            return fail(stale);
    }
    // The body comes before the recording, so a decision that cannot be expressed is not stored.
    auto body = TRY(decision_body(*review, attempt));
    review->view.attempt = attempt;
    // Must succeed before the request is returned to confirm. Otherwise a lost answer would leave
    // no trace of what was decided.
    TRY(save_web_draw(competition, m_program_id, draw));
    return Request { attempt.decision == WebDrawDecision::Desktop ? DrawAction::Confirm : DrawAction::KeepWeb, std::move(body) };
}

Result<ManagedWebDraw> ManagedDrawExchange::confirm(WebDrawAttempt const& attempt) const
{
    auto const gate = TRY(enter(m_state.managed.draw_gate));
    auto hold = TRY(confirm_working_copy(m_state, m_epoch));
    auto request = TRY(work_in_copy(m_state, hold, [&](OpenCompetition& competition) { return record_attempt(competition, hold.access.grant, attempt); }));
    auto const reply = TRY(ask(std::move(hold), std::move(request)));
    // If the answer cannot be read or does not fit, the change fails and nothing is saved. The
    // review with its attempt then stays and can be repeated.
    return store([&](CachedWebDraw& draw) -> Result<> {
        // A definite answer ends the review. It is taken out but kept here, because the web's
        // decision is compared with it.
        auto const review = std::exchange(draw.review, {});
        if (!review)
            return fail(stale);
        if (attempt.decision == WebDrawDecision::Desktop) {
            draw.current = TRY_OR(json::read<ConfirmedWebDraw>(reply), stale).revision;
            draw.web_stale = false;
            return {};
        }
        auto const answer = TRY_OR(json::read<DecidedWebDraw>(reply), stale);
        // The service must have kept the very revision that the operator saw in the preview.
        if (answer.decision != WebDrawDecision::Web || answer.decided_web_revision_id != review->web_revision_id)
            return fail(stale);
        return {};
    });
}

Result<ManagedWebDraw> ManagedDrawExchange::release() const
{
    auto const gate = TRY(enter(m_state.managed.draw_gate));
    auto hold = TRY(confirm_working_copy(m_state, m_epoch));
    auto draw = TRY(work_in_copy(m_state, hold, [&](OpenCompetition& competition) { return load_web_draw(competition, m_program_id); }));
    auto const* review = review_of(draw, hold.access.grant);
    // After a decision was sent, giving up is refused: the service may already have carried it
    // out.
    if (!review || review->view.attempt)
        return fail(stale);
    // The review belongs to the local draw and not to the hold, so it can still be read while the
    // hold is moved away.
    TRY(ask(std::move(hold), { DrawAction::Release, { { "proposal", review->proposal }, { "leaseId", review->lease_id.to_string() } } }));
    return store([](CachedWebDraw& draw) -> Result<> {
        draw.review.reset();
        return {};
    });
}

// Ends the hold before the service is asked.
Result<json::Value> ManagedDrawExchange::ask(ManagedHold hold, Request request) const
{
    auto const access = hold.access;
    // A reference into the held slot. It is used for the two fields below and not after the hold
    // has ended.
    auto const& roster = hold.copy.slot->roster.roster;
    request.body.emplace("exportId", roster.export_id);
    request.body.emplace("rosterVersion", roster.competition.roster_version);
    {
        // Moving into a local of this block destroys the hold at its end, before the wait for the
        // account and the service.
        auto const ended = std::move(hold);
    }

    auto lock = TRY(use_account(m_state));
    auto reply = send_managed_draw(m_state.account, access, m_program, request.action, std::move(request.body));
    // Read under the same lock as the request, so that it tells the state this request left
    // behind.
    bool const is_signed_in = m_state.account.is_signed_in();
    lock.unlock();
    if (reply)
        return std::move(*reply);
    // Current and Preview are not about the stored review, so their refusal leaves it alone. An
    // error while storing replaces the service's own.
    if (request.action != DrawAction::Current && request.action != DrawAction::Preview)
        TRY(store_refusal(reply.error().service_code));
    // A denial without a session is reported as a missing sign-in, which the operator can put
    // right.
    if (reply.error().kind == ManagedDrawFailure::Kind::Denied && !is_signed_in)
        return fail(workspace_error_of(AccountError::SignInRequired));
    return fail(workspace_error_of(reply.error()));
}

// A definite refusal changes the review that the request was about, so that the operator can go on.
Result<> ManagedDrawExchange::store_refusal(std::string_view service_code) const
{
    // The review is about something that has changed on the service, or has ended there.
    constexpr std::string_view outdated[] { "draw_source_conflict", "draw_command_conflict", "draw_revision_conflict", "draw_offline_lease_invalid", "draw_offline_conflict_decided", "draw_offline_candidate_changed" };

    // With these codes the review is of no more use and is removed, which clears the way for a new
    // preview. Codes in neither group change nothing, so the decision can be repeated.
    if (std::ranges::count(outdated, service_code) > 0) {
        TRY(store([](CachedWebDraw& draw) -> Result<> {
            draw.review.reset();
            return {};
        }));
    } else if (is_unsuitable(service_code)) {
        TRY(store([](CachedWebDraw& draw) -> Result<> {
            if (!draw.review)
                return fail(stale);
            // The service took nothing, so the attempt is lifted, but the desktop order cannot be
            // sent again from this review. Keeping the web's order, where there is a conflict, or
            // releasing remains.
            draw.review->view.attempt.reset();
            draw.review->view.can_send_desktop = false;
            return {};
        }));
    }
    return {};
}

// The right is confirmed once more before anything that the service has said is stored.
Result<ManagedWebDraw> ManagedDrawExchange::store(std::function<Result<>(CachedWebDraw&)> const& change) const
{
    auto const hold = TRY(confirm_working_copy(m_state, m_epoch));
    return work_in_copy(m_state, hold, [&](OpenCompetition& competition) -> Result<ManagedWebDraw> {
        auto draw = TRY(load_web_draw(competition, m_program_id));
        // Works on a freshly loaded draw and is saved only if it succeeds, so a failed change
        // leaves the cache as it was.
        TRY(change(draw));
        TRY(save_web_draw(competition, m_program_id, draw));
        return view_of(std::move(draw), hold.access.grant);
    });
}
