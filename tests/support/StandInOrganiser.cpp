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
                auto const reply = (this->*answer)(request, ids[0]);
                lock.unlock();
                if (auto const happen = std::exchange(meanwhile, {}))
                    happen();
                return reply;
            },
            is_open_to_all);
    };
    serve("/api/v1/competitions/*/desktop-offline-grants", &StandInOrganiser::issue);
    serve("/api/v1/desktop-offline-grants/*/status", &StandInOrganiser::tell_state, true);
    serve("/api/v1/desktop-offline-grants/*/renew", &StandInOrganiser::renew);
    serve("/api/v1/desktop-offline-grants/*/handoff", &StandInOrganiser::hand_off);
}

Surroundings StandInOrganiser::surroundings() const
{
    auto surroundings = m_service.surroundings();
    surroundings.organiser = accept_organiser(m_key.public_key().value());
    return surroundings;
}

std::vector<std::string> StandInOrganiser::host_options() const
{
    auto const& server = m_service.server();
    return { "--web-service", std::to_string(server.port()), "--certificate-authority", server.certificate(), "--organiser-key", to_hex(m_key.public_key().value()) };
}

void StandInOrganiser::lend(DesktopRoster const& roster)
{
    auto const code = random_key_text().value();
    std::lock_guard const lock(m_mutex);
    std::erase_if(m_competitions, [&](Competition const& competition) { return competition.id == roster.competition.id; });
    m_competitions.push_back({ roster.competition.id, make_roster_package(roster, code), code });
}

void StandInOrganiser::withdraw()
{
    std::lock_guard const lock(m_mutex);
    for (auto& copy : m_lent) {
        if (copy.handoff == Handoff::None) {
            copy.handoff = Handoff::Pending;
            ++copy.revision;
        }
    }
}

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

void StandInOrganiser::set_time(OfflineGrant& grant) const
{
    grant.issued_at = utc_milliseconds() / 1000;
    grant.expires_at = grant.issued_at + lent_for.count();
}

SignedOfflineDocument StandInOrganiser::receipt_for(LentCopy const& copy, std::string const& nonce) const
{
    return sign_document(m_key, StatusReceipt { copy.grant.grant_id, nonce, utc_milliseconds() / 1000, copy.revision, copy.grant.channel, copy.handoff });
}

StandInService::Reply StandInOrganiser::issue(Request const& request, std::string const& competition_id)
{
    auto const application = json::read<GrantApplication>(request.body).value();
    auto const competition = std::ranges::find(m_competitions, competition_id, &Competition::id);
    if (competition == m_competitions.end())
        return { 404 };
    auto copy = std::ranges::find(m_lent, application.request_id, &LentCopy::request_id);
    if (copy == m_lent.end()) {
        OfflineGrant grant {
            .grant_id = random_uuid().value().to_string(),
            .account_id = m_service.profile.account_id,
            .installation_id = application.installation_id,
            .workspace_id = random_uuid().value().to_string(),
            .competition_id = competition_id,
            .package_sha256 = to_hex(sha256(bytes_of(competition->package))),
            .revision = 1,
            .channel = request.headers.at("host") == host_of(Channel::Test) ? Channel::Test : Channel::Production,
        };
        set_time(grant);
        copy = m_lent.insert(copy, { std::move(grant), application.status_key, application.request_id });
    }
    return { 200, json::write(IssuedGrant { sign_document(m_key, copy->grant), competition->package, competition->transfer_code }) };
}

StandInService::Reply StandInOrganiser::tell_state(Request const& request, std::string const& grant_id)
{
    auto const question = json::read<GrantQuestion>(request.body).value();
    auto const* copy = find(grant_id);
    if (!copy || copy->status_key != question.status_key)
        return { 404 };
    return { 200, json::write(GrantState { receipt_for(*copy, question.nonce) }) };
}

StandInService::Reply StandInOrganiser::renew(Request const& request, std::string const& grant_id)
{
    auto const question = json::read<GrantQuestion>(request.body).value();
    auto* copy = find(grant_id);
    if (!copy || copy->status_key != question.status_key || copy->grant.account_id != m_service.profile.account_id || copy->handoff != Handoff::None)
        return { 403 };
    copy->grant.revision = ++copy->revision;
    set_time(copy->grant);
    return { 200, json::write(RenewedGrant { sign_document(m_key, copy->grant) }) };
}

StandInService::Reply StandInOrganiser::hand_off(Request const& request, std::string const& grant_id)
{
    auto const question = json::read<GrantQuestion>(request.body).value();
    auto* copy = find(grant_id);
    auto const& account = m_service.profile.account_id;
    if (!copy || copy->handoff == Handoff::None || copy->grant.account_id == account)
        return { 403 };
    if (copy->handoff == Handoff::Pending) {
        auto grant = copy->grant;
        grant.grant_id = copy->successor_id = random_uuid().value().to_string();
        grant.account_id = account;
        grant.revision = 1;
        set_time(grant);
        copy->handoff = Handoff::Completed;
        ++copy->revision;
        m_lent.push_back({ std::move(grant), question.status_key });
    }
    // Whoever has lost the answer may ask again.
    auto const* successor = find(copy->successor_id);
    if (successor->grant.account_id != account || successor->status_key != question.status_key)
        return { 403 };
    return { 200, json::write(IssuedHandoff { sign_document(m_key, successor->grant), receipt_for(*copy, question.nonce) }) };
}
