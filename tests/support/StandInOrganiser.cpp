/*
 * Lends competitions as an organiser's web service would, signing each grant, receipt and permit
 * with one key whose public half surroundings and host_options pass on. A test first calls lend,
 * after which issue can make a lent copy; renewal, handoff and the local network requests then
 * work on that copy. Copies are found by grant identifier and must be backed by the status key
 * given when they were made. Handlers run under m_mutex, one at a time, and the private helpers
 * count on it being held.
 */
#include "support/StandInOrganiser.h"

#include "base/Hex.h"
#include "managed/GrantChanges.h"
#include "platform/Clock.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

StandInOrganiser::StandInOrganiser(StandInService& service)
    : m_service(service)
{
    auto const serve = [&](std::string path, Reply (StandInOrganiser::*answer)(Request const&, std::string const&), bool is_open_to_all = false) {
        m_service.on(
            "POST", std::move(path), [this, answer](Request const& request, std::vector<std::string> const& ids) {
                std::unique_lock lock(m_mutex);
                // The path for redeeming an invitation has no wildcard, hence the empty
                // identifier.
                auto const reply = (this->*answer)(request, ids.empty() ? std::string() : ids[0]);
                // Unlocked first, because meanwhile may call withdraw or lend, which take the same
                // mutex. The reply is already made but not yet returned, so a test can change
                // things between the two. The exchange empties meanwhile beforehand, so it runs
                // for one request only.
                lock.unlock();
                if (auto const happen = std::exchange(meanwhile, {}))
                    happen();
                return reply;
            },
            is_open_to_all);
    };
    serve("/api/v1/competitions/*/desktop-offline-grants", &StandInOrganiser::issue);
    // Open to all, so that a program can still learn what became of its copy when another account
    // is signed in. The status key is what tell_state goes by.
    serve("/api/v1/desktop-offline-grants/*/status", &StandInOrganiser::tell_state, true);
    serve("/api/v1/desktop-offline-grants/*/renew", &StandInOrganiser::renew);
    serve("/api/v1/desktop-offline-grants/*/handoff", &StandInOrganiser::hand_off);
    serve("/api/v1/desktop-lan/managed/*/invite", &StandInOrganiser::invite);
    serve("/api/v1/desktop-lan/invites/redeem", &StandInOrganiser::redeem);
    serve("/api/v1/desktop-lan/managed/*/permit", &StandInOrganiser::renew_permit);
}

Surroundings StandInOrganiser::surroundings() const
{
    auto surroundings = m_service.surroundings();
    surroundings.organiser = accept_organiser(m_key.public_key());
    return surroundings;
}

std::vector<std::string> StandInOrganiser::host_options() const
{
    auto const& server = m_service.server();
    return { "--web-service", std::to_string(server.port()), "--certificate-authority", server.certificate(), "--organiser-key", to_hex(m_key.public_key()) };
}

void StandInOrganiser::lend(DesktopRoster const& roster)
{
    auto const code = random_key_text().value();
    std::lock_guard const lock(m_mutex);
    // Lending a competition again replaces its package and transfer code. Copies already lent stay
    // as they are.
    std::erase_if(m_competitions, [&](Competition const& competition) { return competition.id == roster.competition.id; });
    m_competitions.push_back({ roster.competition.id, make_roster_package(roster, code), code });
}

void StandInOrganiser::withdraw()
{
    std::lock_guard const lock(m_mutex);
    for (auto& copy : m_lent) {
        if (copy.handoff == Handoff::None) {
            copy.handoff = Handoff::Pending;
            // Only the copy's own revision rises, which receipts carry; the grant inside keeps its
            // number.
            ++copy.revision;
        }
    }
}

// Locks the mutex itself and returns a copy, for callers outside this class such as StandInDraws.
// Handlers already hold the lock and must use find_working instead.
std::optional<OfflineGrant> StandInOrganiser::find_working_grant(std::string const& grant_id, std::string const& status_key)
{
    std::lock_guard const lock(m_mutex);
    auto const* copy = find(grant_id);
    if (!copy || copy->status_key != status_key || copy->handoff != Handoff::None || copy->grant.account_id != m_service.profile.account_id)
        return {};
    return copy->grant;
}

StandInOrganiser::LentCopy* StandInOrganiser::find(std::string const& grant_id)
{
    auto const copy = std::ranges::find(m_lent, grant_id, [](LentCopy const& copy) { return copy.grant.grant_id; });
    return copy == m_lent.end() ? nullptr : &*copy;
}

// The copy must belong to the account now signed in and must not have been withdrawn. The pointer
// leads into m_lent, so changes through it last.
StandInOrganiser::LentCopy* StandInOrganiser::find_working(std::string const& grant_id, std::string const& status_key)
{
    auto* copy = find(grant_id);
    bool const may_work = copy && copy->status_key == status_key && copy->grant.account_id == m_service.profile.account_id && copy->handoff == Handoff::None;
    return may_work ? copy : nullptr;
}

StandInOrganiser::LentCopy& StandInOrganiser::lend_copy(OfflineGrant grant, Uuid const& request_id, std::string const& status_key)
{
    // A repeated request gets the copy it got the first time, and the grant passed in is dropped.
    // Whoever lost an answer thus does not end up with two loans.
    auto const copy = std::ranges::find(m_lent, request_id, &LentCopy::request_id);
    if (copy != m_lent.end())
        return *copy;
    // Identifier, account, revision and times are set here whatever the caller put there; the
    // other fields must be filled in already.
    grant.grant_id = random_uuid().value().to_string();
    grant.account_id = m_service.profile.account_id;
    grant.revision = 1;
    set_time(grant);
    return m_lent.emplace_back(LentCopy { std::move(grant), status_key, request_id });
}

void StandInOrganiser::set_time(OfflineGrant& grant) const
{
    // Whole seconds, rounded down: 1500999 milliseconds give 1500.
    grant.issued_at = utc_milliseconds() / 1000;
    grant.expires_at = grant.issued_at + lent_for.count();
}

SignedOfflineDocument StandInOrganiser::receipt_for(LentCopy const& copy, std::string const& nonce) const
{
    // The nonce comes from the question, which ties the receipt to it. The revision is the copy's,
    // which after a withdrawal is ahead of the grant's.
    return sign_document(m_key, StatusReceipt { copy.grant.grant_id, nonce, utc_milliseconds() / 1000, copy.revision, copy.grant.channel, copy.handoff });
}

StandInService::Reply StandInOrganiser::issue(Request const& request, std::string const& competition_id)
{
    auto const application = json::read<GrantApplication>(request.body).value();
    auto const competition = std::ranges::find(m_competitions, competition_id, &Competition::id);
    if (competition == m_competitions.end())
        return { 404 };
    // The hash ties the grant to this very package, and the host that was asked decides the
    // channel.
    OfflineGrant const grant {
        .installation_id = application.installation_id,
        .workspace_id = random_uuid().value().to_string(),
        .competition_id = competition_id,
        .package_sha256 = to_hex(sha256(bytes_of(competition->package))),
        .channel = request.headers.at("host") == host_of(Channel::Test) ? Channel::Test : Channel::Production,
    };
    auto const& copy = lend_copy(grant, application.request_id, application.status_key);
    // Signs the grant from the copy, not the local one, which has no identifier or times.
    return { 200, json::write(IssuedGrant { sign_document(m_key, copy.grant), competition->package, competition->transfer_code }) };
}

StandInService::Reply StandInOrganiser::tell_state(Request const& request, std::string const& grant_id)
{
    auto const question = json::read<GrantQuestion>(request.body).value();
    auto const* copy = find(grant_id);
    // Neither account nor handoff is checked, since a withdrawn copy has to be able to find out
    // that it was withdrawn.
    if (!copy || copy->status_key != question.status_key)
        return { 404 };
    return { 200, json::write(GrantState { receipt_for(*copy, question.nonce) }) };
}

StandInService::Reply StandInOrganiser::renew(Request const& request, std::string const& grant_id)
{
    auto const question = json::read<GrantQuestion>(request.body).value();
    auto* copy = find_working(grant_id, question.status_key);
    if (!copy)
        return { 403 };
    // Brings both revisions to the same new number, say from 1 to 2. StandInDraws then expects 2
    // in its requests.
    copy->grant.revision = ++copy->revision;
    set_time(copy->grant);
    return { 200, json::write(RenewedGrant { sign_document(m_key, copy->grant) }) };
}

StandInService::Reply StandInOrganiser::hand_off(Request const& request, std::string const& grant_id)
{
    auto const question = json::read<GrantQuestion>(request.body).value();
    auto* copy = find(grant_id);
    auto const& account = m_service.profile.account_id;
    // Only a copy that has been withdrawn can be handed off, and only to an account other than the
    // one that holds it.
    if (!copy || copy->handoff == Handoff::None || copy->grant.account_id == account)
        return { 403 };
    // Runs for the first request alone. The old copy remembers its successor and becomes
    // Completed, so a later request goes straight to the lookup below.
    if (copy->handoff == Handoff::Pending) {
        auto grant = copy->grant;
        grant.grant_id = copy->successor_id = random_uuid().value().to_string();
        grant.account_id = account;
        grant.revision = 1;
        set_time(grant);
        copy->handoff = Handoff::Completed;
        ++copy->revision;
        // The successor keeps the role in the local network. As copy is used again after this,
        // m_lent must be a container that leaves its elements in place as it grows.
        m_lent.push_back({ .grant = std::move(grant), .status_key = question.status_key, .request_id = {}, .lan_role = copy->lan_role });
    }
    // Whoever has lost the answer may ask again.
    auto const* successor = find(copy->successor_id);
    // True of a successor made just now; it matters for repetitions, where another account or
    // status key is turned away.
    if (successor->grant.account_id != account || successor->status_key != question.status_key)
        return { 403 };
    return { 200, json::write(IssuedHandoff { sign_document(m_key, successor->grant), receipt_for(*copy, question.nonce) }) };
}

// The copy must have a role by now: invite and redeem assign one first, and renew_permit checks
// for it.
SignedOfflineDocument StandInOrganiser::permit_for(LentCopy const& copy) const
{
    return sign_document(m_key, LanPermit { copy.grant, copy.lan_role.value() });
}

StandInService::Reply StandInOrganiser::invite(Request const& request, std::string const& grant_id)
{
    auto const body = json::read<LanInviteBody>(request.body).value();
    auto* copy = find_working(grant_id, body.status_key);
    // A copy that came by invitation cannot invite others. Any other working copy becomes the
    // coordinator with its first invitation.
    if (!copy || copy->lan_role == LanRole::Peer)
        return { 403 };
    copy->lan_role = LanRole::Coordinator;
    // Keeps the grant as it is now and the package from the request, so redeem need not look up
    // the competition.
    auto const& invitation = m_invitations.emplace_back(Invitation { random_key_text().value(), copy->grant, body });
    return { 200, json::write(ManagedLanInvite { invitation.code, copy->grant.expires_at, permit_for(*copy) }) };
}

StandInService::Reply StandInOrganiser::redeem(Request const& request, std::string const&)
{
    auto const redemption = json::read<InviteRedemption>(request.body).value();
    auto const invitation = std::ranges::find(m_invitations, redemption.code, &Invitation::code);
    // Refused from the very second of expiry on, by the grant as it was at the time of the
    // invitation. A redeemed invitation stays in the list, so several programs can join with one
    // code.
    if (invitation == m_invitations.end() || utc_milliseconds() / 1000 >= invitation->grant.expires_at)
        return { 403 };
    // The newcomer shares workspace, competition and package with the inviter, but gets its own
    // installation, and through lend_copy its own identifier and times.
    auto grant = invitation->grant;
    grant.installation_id = redemption.installation_id;
    auto& copy = lend_copy(std::move(grant), redemption.request_id, redemption.status_key);
    copy.lan_role = LanRole::Peer;
    IssuedLanPermit const issued { { sign_document(m_key, copy.grant), invitation->body.package_text, invitation->body.transfer_code }, permit_for(copy) };
    return { 200, json::write(issued) };
}

StandInService::Reply StandInOrganiser::renew_permit(Request const& request, std::string const& grant_id)
{
    auto const body = json::read<LanPermitBody>(request.body).value();
    auto const* copy = find_working(grant_id, body.status_key);
    // The permit shown must carry this organiser's signature and fit the channel of the copy. The
    // new one is made from the copy's present grant, so a renewed grant finds its way into the
    // permit.
    if (!copy || !copy->lan_role || !accept_organiser(m_key.public_key()).verify_lan_permit(copy->grant.channel, body.lan_permit))
        return { 403 };
    return { 200, json::write(ManagedLanPermitReply { permit_for(*copy) }) };
}
