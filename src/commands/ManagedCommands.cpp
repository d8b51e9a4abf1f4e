#include "commands/CommandTable.h"
#include "commands/Inputs.h"
#include "commands/ManagedCopy.h"
#include "managed/GrantChanges.h"
#include "managed/ManagedBackup.h"
#include "managed_exchange/ServiceExchanges.h"
#include "platform/Clock.h"
#include "platform/Random.h"
#include "session/ManagedWorkspace.h"
#include "update/RosterUpdate.h"

namespace commands {

namespace {

enum class ManagedAccessMode : std::uint8_t {
    Working,
    Handoff, // the operator has lost the right; the copy is shown and backed up until another one has it
};
constexpr std::array<std::string_view, 2> spellings(ManagedAccessMode) { return { "working", "handoff" }; }

struct ManagedAccessStatus {
    ManagedAccessMode mode {};
    std::uint64_t checked_at { 0 };
    std::uint64_t expires_at { 0 };

    static json::Table const fields;
};
constexpr json::Field access_fields[] {
    json::field<&ManagedAccessStatus::mode>("mode"),
    json::field<&ManagedAccessStatus::checked_at>("checkedAt"),
    json::field<&ManagedAccessStatus::expires_at>("expiresAt"),
};
json::Table const ManagedAccessStatus::fields { "ManagedAccessStatus", json::closed, access_fields };

struct ManagedWorkspaceOpening {
    std::string slot_id;
    std::string epoch;
    WorkspaceSummary status;
    DesktopRoster roster;
    ManagedAccessStatus access;

    static json::Table const fields;
};
constexpr json::Field opening_fields[] {
    json::field<&ManagedWorkspaceOpening::slot_id>("slotId"),
    json::field<&ManagedWorkspaceOpening::epoch>("epoch"),
    json::field<&ManagedWorkspaceOpening::status>("status"),
    json::field<&ManagedWorkspaceOpening::roster>("roster"),
    json::field<&ManagedWorkspaceOpening::access>("access"),
};
json::Table const ManagedWorkspaceOpening::fields { "ManagedWorkspaceOpening", json::closed, opening_fields };

enum class ManagedVerification : std::uint8_t {
    Confirmed,
    Unavailable, // the service did not answer; the copy goes on by what is known of it
};
constexpr std::array<std::string_view, 2> spellings(ManagedVerification) { return { "confirmed", "unavailable" }; }

struct ManagedWorkspaceState {
    struct Closed {
    };
    struct Active {
        std::string epoch;
        ManagedAccessStatus access;
        ManagedVerification verification {};

        static json::Table const fields;
    };

    std::variant<Closed, Active> state;

    static json::Variants const variants;
};
constexpr json::Field active_fields[] {
    json::field<&ManagedWorkspaceState::Active::epoch>("epoch"),
    json::field<&ManagedWorkspaceState::Active::access>("access"),
    json::field<&ManagedWorkspaceState::Active::verification>("verification"),
};
json::Table const ManagedWorkspaceState::Active::fields { "ActiveManagedWorkspace", json::closed, active_fields };
constexpr json::Variant state_variants[] {
    json::variant<&ManagedWorkspaceState::state, ManagedWorkspaceState::Closed>("closed"),
    json::variant<&ManagedWorkspaceState::state, ManagedWorkspaceState::Active>("active"),
};
json::Variants const ManagedWorkspaceState::variants { "ManagedWorkspaceState", "kind", state_variants };

ManagedAccessStatus access_status_of(SlotAccess const& access)
{
    return { access.status == SlotStatus::Handoff ? ManagedAccessMode::Handoff : ManagedAccessMode::Working, access.checked_at(), access.grant.expires_at };
}

Result<std::vector<ManagedWorkspaceEntry>> list_managed_workspaces(ApplicationCall& call)
{
    return list_managed_slots(call.state.managed_storage);
}

Result<std::string> generate_managed_operator_code(ApplicationCall& call)
{
    auto& storage = call.state.managed_storage;
    auto const lock = TRY(use_account(call.state));
    auto identity = TRY(of_account(call.state.account.identify()));
    auto const code = TRY(of_account(storage.gates.make_operator_code()));
    storage.pending_codes.add(identity.channel, std::move(identity.account_id), code);
    return std::string(code.text());
}

// What the service issues for a competition, with the status key of the copy to be.
struct PreparedGrant {
    IssuedGrant issued;
    std::string status_key;
};

Result<PreparedGrant> ask_for_grant(ApplicationState& state, Uuid const& competition)
{
    auto const& storage = state.managed_storage;
    GrantApplication const application {
        .competition_id = competition,
        .installation_id = TRY(read_installation_id(storage)),
        .request_id = TRY(random_uuid()),
        .status_key = TRY(random_key_text()),
    };
    auto issued = TRY(of_account(storage.gates.issue_grant(state.account, application)));
    return PreparedGrant { std::move(issued), application.status_key };
}

Result<ManagedOperatorCodeStatus> prepare_managed_workspace(ApplicationCall& call, std::string const& competition_id, std::string const& channel_name, std::optional<std::string> const& operator_code)
{
    auto& storage = call.state.managed_storage;
    auto const competition = Uuid::parse_any_form(competition_id);
    auto const channel = find_by_name<Channel>(channel_name);
    if (!competition || !channel)
        return fail(ErrorCode::managed_access_denied);
    if (!storage.gates.is_known)
        return fail(ErrorCode::managed_access_unavailable);

    auto lock = TRY(use_account(call.state));
    TRY(of_account(call.state.account.identify(*channel)));
    auto const prepared = TRY(ask_for_grant(call.state, *competition));
    lock.unlock();
    if (TRY(verify_grant(storage.gates, *channel, prepared.issued.grant)).competition_id != competition->to_string())
        return fail(ErrorCode::managed_access_denied);
    return code_status_of(TRY(install_issued_copy(call.state, *channel, prepared.issued, prepared.status_key, operator_code)));
}

// A copy whose time is over, or whose clock nobody trusts, may have been confirmed by the service since. False when there is no
// such copy for the code, or the service does not answer.
Result<bool> confirm_lapsed_copy(ApplicationState& state, std::string const& slot_id, std::string const& operator_code)
{
    auto const& storage = state.managed_storage;
    auto const unlocked = unlock_managed_slot(storage, slot_id, operator_code);
    if (!unlocked || !unlocked->access.has_lapsed())
        return false;
    auto const asked = TRY(StatusQuestion::about(unlocked->access));
    auto const receipt = storage.gates.ask_grant_status(state.web_service, asked.question);
    if (!receipt && unlocked->access.status == SlotStatus::ClockChanged)
        return fail(ErrorCode::managed_access_unavailable); // it is not the operator who is at fault
    if (!receipt)
        return false;
    TRY(store_status_receipt(storage, asked, *receipt, SlotLock::Take));
    return true;
}

// The claim ends while the service is asked.
Result<OpenManagedSlot> open_or_confirm_slot(ApplicationState& state, std::optional<WorkspaceSessionClaim>& claim, std::string const& slot_id, std::string const& operator_code)
{
    auto opened = open_managed_slot(state.managed_storage, slot_id, operator_code);
    if (opened || (opened.error() != ErrorCode::managed_grant_expired && opened.error() != ErrorCode::managed_access_denied))
        return opened;
    claim.reset();
    if (!TRY(confirm_lapsed_copy(state, slot_id, operator_code)))
        return opened;
    claim.emplace(TRY(state.scopes.claim_current_workspace()));
    return open_managed_slot(state.managed_storage, slot_id, operator_code);
}

Result<ManagedWorkspaceOpening> open_managed_workspace(ApplicationCall& call, std::string const& slot_id, std::string const& operator_code)
{
    auto& state = call.state;
    auto const generation = state.managed.account_generation();
    std::optional claim = TRY(state.scopes.claim_current_workspace());
    auto const slot = std::make_shared<OpenManagedSlot const>(TRY(open_or_confirm_slot(state, claim, slot_id, operator_code)));

    TRY(state.session.stop_background_sessions());
    std::string epoch;
    TRY(state.managed.open(generation, [&]() -> Result<ManagedSession::OpenCopy> {
        TRY(state.session.open(slot->roster));
        epoch = TRY(claim->commit(slot->folder));
        return ManagedSession::OpenCopy { epoch, slot, slot->access.status };
    }));
    state.session.read_journals_ahead(state.databases, workspace_database_in(slot->folder));
    return ManagedWorkspaceOpening { slot_id, std::move(epoch), slot->status, slot->roster.roster, access_status_of(slot->access) };
}

// The page learns of a change of its rights by a new epoch: whatever it has under way under the old one ends there.
Result<ManagedWorkspaceState> change_access(ApplicationState& state, ManagedSession::OpenCopy copy, SlotAccess const& access, ManagedVerification verification)
{
    auto claim = TRY(claim_when_free(state.scopes, copy.epoch));
    if (access.has_lapsed()) {
        TRY(close_workspace(state, claim));
        return ManagedWorkspaceState { ManagedWorkspaceState::Closed {} };
    }
    copy.epoch = TRY(claim.commit(copy.slot->folder));
    copy.status = access.status;
    state.managed.rebind(copy);
    return ManagedWorkspaceState { ManagedWorkspaceState::Active { copy.epoch, access_status_of(access), verification } };
}

Result<ManagedWorkspaceState> refresh_managed_workspace(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    auto& state = call.state;
    auto const& storage = state.managed_storage;
    auto const asked = TRY(StatusQuestion::about(TRY(hold_managed_copy(state, epoch.text)).access));
    auto const receipt = storage.gates.ask_grant_status(state.web_service, asked.question);

    std::optional hold = TRY(hold_managed_copy(state, epoch.text));
    if (receipt)
        hold->access = TRY(store_status_receipt(storage, asked, *receipt, SlotLock::Held));
    auto const verification = receipt ? ManagedVerification::Confirmed : ManagedVerification::Unavailable;
    auto const copy = hold->copy;
    auto const access = hold->access;
    if (access.status == copy.status)
        return ManagedWorkspaceState { ManagedWorkspaceState::Active { epoch.text, access_status_of(access), verification } };
    hold.reset();
    return change_access(state, copy, access, verification);
}

Result<ManagedOperatorCodeStatus> renew_managed_workspace(ApplicationCall& call, std::string const& slot_id, std::string const& operator_code)
{
    auto const& storage = call.state.managed_storage;
    auto const access = TRY(unlock_managed_slot(storage, slot_id, operator_code)).access;
    TRY(access.admit(SlotUse::Renew));
    auto const asked = TRY(StatusQuestion::about(access));
    auto lock = TRY(use_account(call.state));
    TRY(of_account(require_account_of(call.state.account, access.grant)));
    auto const grant = TRY(of_account(storage.gates.renew_grant(call.state.account, asked.question)));
    lock.unlock();
    return code_status_of(TRY(store_renewed_grant(storage, access, grant)));
}

// The successor, who is signed in, gets the right from the service.
struct GrantedHandoff {
    GrantQuestion question;
    IssuedHandoff issued;
};

Result<GrantedHandoff> ask_for_handoff(ApplicationState& state, SlotAccess const& access, std::optional<std::string> const& operator_code)
{
    auto const& storage = state.managed_storage;
    auto question = TRY(StatusQuestion::about(access)).question;
    auto const lock = TRY(use_account(state));
    auto const successor = TRY(of_account(state.account.identify(access.grant.channel))).account_id;
    question.status_key = TRY(prepare_handoff(storage, access, successor, operator_code));
    auto issued = TRY(of_account(storage.gates.hand_grant_off(state.account, question)));
    return GrantedHandoff { std::move(question), std::move(issued) };
}

Result<ManagedOperatorCodeStatus> accept_managed_workspace_handoff(ApplicationCall& call, std::optional<std::string> const& operator_code, RequiredWorkspaceEpoch const& epoch)
{
    auto& state = call.state;
    std::optional hold = TRY(hold_managed_copy(state, epoch.text));
    auto const unlocked = hold->copy.slot->unlocked();
    hold.reset();
    auto const granted = TRY(ask_for_handoff(state, unlocked.access, operator_code));
    auto claim = TRY(claim_when_free(state.scopes, epoch.text));
    auto const access = TRY(store_handoff(state.managed_storage, unlocked, granted.question, granted.issued, operator_code, SlotLock::Held));
    TRY(close_workspace(state, claim));
    return code_status_of(access);
}

Result<ManagedOperatorCodeStatus> resume_managed_workspace_handoff(ApplicationCall& call, std::string const& slot_id, std::string const& previous_operator_code, std::optional<std::string> const& operator_code)
{
    auto& storage = call.state.managed_storage;
    auto const unlocked = TRY(unlock_managed_slot(storage, slot_id, previous_operator_code));
    TRY(unlocked.access.admit(SlotUse::Resume));
    auto const granted = TRY(ask_for_handoff(call.state, unlocked.access, operator_code));
    return code_status_of(TRY(store_handoff(storage, unlocked, granted.question, granted.issued, operator_code, SlotLock::Take)));
}

Result<SavedFileLocation> save_managed_workspace_backup(ScopedCall& call)
{
    auto const copy = call.state.managed.open_copy();
    if (!copy)
        return fail(ErrorCode::managed_access_denied);
    if (copy->slot->folder != call.folder())
        return fail(ErrorCode::workspace_changed);
    return write_managed_backup(call.state.managed_storage, *copy->slot);
}

using SlotId = TextHeader<"x-trevalon-slot-id", ErrorCode::backup_invalid>;
using OperatorCodeHeader = TextHeader<"x-trevalon-operator-code", ErrorCode::managed_operator_code_invalid>;
using RestoreConfirmation = TextHeader<"x-trevalon-restore-confirmation", ErrorCode::backup_invalid>;

Result<ManagedRestorePreview> preview_managed_workspace_restore(ApplicationCall& call, BackupFile const& file, SlotId const& slot_id, OperatorCodeHeader const& operator_code)
{
    auto const claim = TRY(call.state.scopes.claim_current_workspace());
    return preview_managed_restore(call.state.managed_storage, slot_id.text, operator_code.text, file.bytes);
}

Result<ManagedOperatorCodeStatus> restore_managed_workspace_backup(ApplicationCall& call, BackupFile const& file, SlotId const& slot_id, OperatorCodeHeader const& operator_code, RestoreConfirmation const& confirmation)
{
    auto const claim = TRY(call.state.scopes.claim_current_workspace());
    return code_status_of(TRY(restore_managed_backup(call.state.managed_storage, slot_id.text, operator_code.text, file.bytes, confirmation.text)));
}

Result<DesktopRosterUpdatePreview> prepare_managed_roster_update(ApplicationCall& call, RequiredWorkspaceEpoch const& epoch)
{
    auto& state = call.state;
    auto const& storage = state.managed_storage;
    auto const gate = TRY(enter(state.managed.roster_update_gate));
    state.managed.stage_update({});
    auto const grant = TRY(confirm_working_copy(state, epoch.text)).access.grant;
    auto const competition_id = Uuid::parse_canonical(grant.competition_id);
    if (!competition_id)
        return fail(ErrorCode::managed_access_denied);

    auto lock = TRY(use_account(state));
    TRY(of_account(require_account_of(state.account, grant)));
    auto prepared = TRY(ask_for_grant(state, *competition_id));
    lock.unlock();
    auto next_grant = TRY(verify_grant(storage.gates, grant.channel, prepared.issued.grant));

    auto const hold = TRY(hold_working_copy(state, epoch.text));
    auto preview = TRY(work_in_copy(state, hold, [&](OpenCompetition& competition) {
        return preview_roster_update(competition, prepared.issued.package_text, prepared.issued.transfer_code);
    }));
    // The page gets a token of its own: the one of the comparison names what the workspace holds.
    auto compared = std::move(preview.token);
    preview.token = TRY(random_key_text());
    if (preview.blockers.empty())
        state.managed.stage_update(StagedRosterUpdate { epoch.text, preview.token, std::move(compared), std::move(prepared.issued), std::move(next_grant), std::move(prepared.status_key), milliseconds_since_start() });
    return preview;
}

Result<ManagedOperatorCodeStatus> apply_managed_roster_update(ApplicationCall& call, std::string const& token, std::string const& operator_code, RequiredWorkspaceEpoch const& epoch)
{
    constexpr std::uint64_t longest_wait = 600'000;

    auto& state = call.state;
    auto const& storage = state.managed_storage;
    auto const gate = TRY(enter(state.managed.roster_update_gate));
    auto const staged = state.managed.staged_update();
    if (!staged || staged->epoch != epoch.text || staged->token != token || milliseconds_since_start() - staged->staged_at >= longest_wait)
        return fail(ErrorCode::roster_conflict);
    TRY(confirm_working_copy(state, epoch.text));

    // The new grant must stand as well.
    auto const asked = TRY(StatusQuestion::about({ .status_key = staged->status_key, .grant = staged->grant }));
    auto const document = TRY(of_account(storage.gates.ask_grant_status(state.web_service, asked.question)));
    auto const receipt = TRY(read_answer(storage, asked, document));
    if (receipt.handoff != Handoff::None || receipt.revision != staged->grant.revision || receipt.issued_at < staged->grant.issued_at
        || receipt.issued_at >= staged->grant.expires_at)
        return fail(ErrorCode::managed_access_denied);

    auto const hold = TRY(hold_working_copy(state, epoch.text));
    auto updated = TRY(work_in_copy(state, hold, [&](OpenCompetition& competition) {
        return update_roster_from_package(competition, staged->issued.package_text, staged->issued.transfer_code, staged->preview_token);
    }));
    auto const access = TRY(install_updated_copy(storage, *hold.copy.slot, { updated.database, staged->issued.grant, updated.open.key, staged->status_key }, operator_code));
    state.managed.stage_update({});
    return code_status_of(access);
}

constexpr Command managed_commands[] {
    command<list_managed_workspaces>("list_managed_workspaces"),
    command<generate_managed_operator_code>("generate_managed_operator_code"),
    command<prepare_managed_workspace>("prepare_managed_workspace", { "competitionId", "channel", "operatorCode" }),
    command<open_managed_workspace>("open_managed_workspace", { "slotId", "operatorCode" }),
    command<refresh_managed_workspace>("refresh_managed_workspace"),
    command<renew_managed_workspace>("renew_managed_workspace", { "slotId", "operatorCode" }),
    command<accept_managed_workspace_handoff>("accept_managed_workspace_handoff", { "operatorCode" }),
    command<resume_managed_workspace_handoff>("resume_managed_workspace_handoff", { "slotId", "previousOperatorCode", "operatorCode" }),
    command<save_managed_workspace_backup>("save_managed_workspace_backup", ManagedAccess::Backup),
    command<preview_managed_workspace_restore>("preview_managed_workspace_restore"),
    command<restore_managed_workspace_backup>("restore_managed_workspace_backup"),
    command<prepare_managed_roster_update>("prepare_managed_roster_update"),
    command<apply_managed_roster_update>("apply_managed_roster_update", { "token", "operatorCode" }),
};

}

}

std::span<Command const> managed_commands()
{
    return commands::managed_commands;
}
