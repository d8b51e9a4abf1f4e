/*
 * Takes a newer roster for the open copy in two calls. The first fetches the package with its new
 * grant, compares it with what the open copy holds, and stages both under a token for the page.
 * The second accepts only that token, asks the service whether the new grant stands, and installs
 * the updated database as a further copy. Both calls enter the same gate and meet in the staged
 * update of state.managed.
 */
#include "loans/NewerRoster.h"

#include "loans/Lending.h"
#include "loans/LoanRequests.h"
#include "loans/WorkingCopy.h"
#include "managed/GrantChanges.h"
#include "platform/Clock.h"

static constexpr std::uint64_t longest_consideration = 600'000; // in milliseconds

Result<DesktopRosterUpdatePreview> prepare_managed_roster_update(ApplicationState& state, std::string const& epoch)
{
    auto const& storage = state.managed_storage;
    auto const gate = TRY(enter(state.managed.roster_update_gate));
    // An earlier comparison is dropped first, so that a failure further down leaves nothing that
    // could still be applied.
    state.managed.stage_update({});
    // Only the grant is kept. The hold ends with this statement, before the account is used.
    auto const grant = TRY(confirm_working_copy(state, epoch)).access.grant;
    auto const competition_id = Uuid::parse_canonical(grant.competition_id);
    if (!competition_id)
        return fail(ErrorCode::managed_access_denied);

    auto lock = TRY(use_account(state));
    TRY(of_account(require_account_of(state.account, grant)));
    auto prepared = TRY(ask_for_grant(state, *competition_id));
    lock.unlock();
    auto next_grant = TRY(verify_grant(storage.gates, grant.channel, prepared.issued.grant));

    // The copy was not held during the request, so the epoch, the status and the revision are
    // checked again before the comparison.
    auto const hold = TRY(hold_working_copy(state, epoch));
    auto preview = TRY(work_in_copy(state, hold, [&](OpenCompetition& competition) {
        return preview_roster_update(competition, prepared.issued.package_text, prepared.issued.transfer_code);
    }));
    // The page gets a token of its own: the one of the comparison names what the workspace holds.
    auto compared = std::move(preview.token);
    preview.token = TRY(random_key_text());
    // With blockers the page still sees the preview, but its token leads nowhere, since nothing is
    // staged under it.
    if (preview.blockers.empty())
        state.managed.stage_update(StagedRosterUpdate { epoch, preview.token, std::move(compared), std::move(prepared.issued), std::move(next_grant), std::move(prepared.status_key), milliseconds_since_start() });
    return preview;
}

Result<SlotAccess> apply_managed_roster_update(ApplicationState& state, std::string const& epoch, std::string const& token, std::string const& operator_code)
{
    auto const& storage = state.managed_storage;
    auto const gate = TRY(enter(state.managed.roster_update_gate));
    auto const staged = state.managed.staged_update();
    // Staged at 1,000 ms, an update can be applied at 600,999 ms but no longer at 601,000 ms.
    if (!staged || staged->epoch != epoch || staged->token != token || milliseconds_since_start() - staged->staged_at >= longest_consideration)
        return fail(ErrorCode::roster_conflict);
    TRY(confirm_working_copy(state, epoch));

    // The new grant must stand as well.
    auto const asked = TRY(StatusQuestion::about({ .status_key = staged->status_key, .grant = staged->grant }));
    auto const document = TRY(of_account(storage.gates.ask_grant_status(state.web_service, asked.question)));
    auto const receipt = TRY(read_answer(storage, asked, document));
    // The receipt has to be issued within the life of the new grant, from issued_at up to but not
    // including expires_at, and for the same revision.
    if (receipt.handoff != Handoff::None || receipt.revision != staged->grant.revision || receipt.issued_at < staged->grant.issued_at
        || receipt.issued_at >= staged->grant.expires_at)
        return fail(ErrorCode::managed_access_denied);

    auto const hold = TRY(hold_working_copy(state, epoch));
    auto updated = TRY(work_in_copy(state, hold, [&](OpenCompetition& competition) {
        return update_roster_from_package(competition, staged->issued.package_text, staged->issued.transfer_code, staged->preview_token);
    }));
    auto access = TRY(install_updated_copy(storage, *hold.copy.slot, { updated.database, staged->issued.grant, updated.open.key, staged->status_key }, operator_code));
    // Reached only after the installation succeeded. After an error above, the update stays staged
    // and the same token can be tried again until its time is up.
    state.managed.stage_update({});
    return access;
}
