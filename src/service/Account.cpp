/*
 * Keeps the conversation with the web service as one state: signed out, waiting for a second
 * factor, or active. Both ways of signing in end in accept, which stores the session and has
 * refresh load the view that the page shows. Later requests go through ask, which may renew an
 * expired session once and so replaces the whole state. A pointer or reference into the state must
 * therefore be fetched again after such a request. Access to a competition can be checked only
 * while a view is loaded.
 */
#include "service/Account.h"

#include <algorithm>

#include "base/Text.h"
#include "roster/RosterPackage.h"

static constexpr json::Field signed_out_fields[] {
    json::field<&DesktopAccountStatus::SignedOut::logout_confirmed>("logoutConfirmed"),
};
json::Table const DesktopAccountStatus::SignedOut::fields { "SignedOut", json::closed, signed_out_fields };

static constexpr json::Field second_factor_fields[] {
    json::field<&DesktopAccountStatus::SecondFactor::channel>("channel"),
    json::field<&DesktopAccountStatus::SecondFactor::recovery_available>("recoveryAvailable"),
};
json::Table const DesktopAccountStatus::SecondFactor::fields { "SecondFactor", json::closed, second_factor_fields };

static constexpr json::Field connected_fields[] {
    json::field<&DesktopAccountStatus::Connected::channel>("channel"),
    json::field<&DesktopAccountStatus::Connected::name>("name"),
    json::field<&DesktopAccountStatus::Connected::second_factor_passed>("secondFactorPassed"),
    json::field<&DesktopAccountStatus::Connected::competitions>("competitions"),
};
json::Table const DesktopAccountStatus::Connected::fields { "Connected", json::closed, connected_fields };

static constexpr json::Field offline_fields[] {
    json::field<&DesktopAccountStatus::Offline::channel>("channel"),
};
json::Table const DesktopAccountStatus::Offline::fields { "Offline", json::closed, offline_fields };

static constexpr json::Variant status_variants[] {
    json::variant<&DesktopAccountStatus::state, DesktopAccountStatus::SignedOut>("signedOut"),
    json::variant<&DesktopAccountStatus::state, DesktopAccountStatus::SecondFactor>("secondFactor"),
    json::variant<&DesktopAccountStatus::state, DesktopAccountStatus::Connected>("connected"),
    json::variant<&DesktopAccountStatus::state, DesktopAccountStatus::Offline>("offline"),
};
json::Variants const DesktopAccountStatus::variants { "DesktopAccountStatus", "kind", status_variants };

static constexpr json::Field access_fields[] {
    json::field<&DesktopAccountAccess::may_export>("export"),
    json::field<&DesktopAccountAccess::second_factor_required>("secondFactorRequired"),
};
json::Table const DesktopAccountAccess::fields { "DesktopAccountAccess", json::closed, access_fields };

static constexpr json::Field package_fields[] {
    json::field<&DesktopAccountPackage::package_text>("packageText"),
    json::field<&DesktopAccountPackage::transfer_code>("transferCode"),
};
json::Table const DesktopAccountPackage::fields { "DesktopAccountPackage", json::closed, package_fields };

using Kind = ServiceRequest::Kind;

// Counts as JavaScript does for the length of a string: a character beyond the basic plane takes
// two units, so 101 of them exceed a limit of 200. Empty text is refused too.
static bool has_units(std::string_view text, std::size_t most)
{
    return !text.empty() && count_utf16_units(text) <= most;
}

// Goes out without an access token, since what proves the right to a session stands in the body: a
// challenge token with a code, or a refresh token.
static Account::Result<AccountSession> ask_for_session(WebService const& service, Channel channel, Kind kind, AuthRequestBody const& body)
{
    return read_reply<AccountSession>(TRY(service.send(channel, { kind }, {}, json::write(body))));
}

DesktopAccountStatus Account::status() const
{
    if (auto const* signed_out = std::get_if<SignedOut>(&m_state))
        return { DesktopAccountStatus::SignedOut { signed_out->logout_confirmed } };
    if (auto const* pending = std::get_if<PendingSecondFactor>(&m_state))
        return { DesktopAccountStatus::SecondFactor { pending->channel, pending->challenge.recovery_available } };
    // The other two states have returned above, so this can only be the active one.
    auto const& active = std::get<Active>(m_state);
    if (!active.view)
        return { DesktopAccountStatus::Offline { active.channel } };
    return { DesktopAccountStatus::Connected { active.channel, active.view->name, active.view->second_factor_passed, active.view->competitions } };
}

Account::Result<DesktopAccountStatus> Account::log_in(std::string_view channel_name, std::string_view email, std::string_view password)
{
    auto const channel = find_by_name<Channel>(channel_name);
    // Only the address is trimmed. Spaces at the ends of a password may belong to it.
    email = trim(email);
    if (!channel || !has_units(email, 320) || !has_units(password, 200))
        return fail(AccountError::InvalidInput);

    // Comes after the checks, so that refused input leaves the earlier session alone. From here on
    // a failed login leaves the account signed out.
    end_session();
    auto const body = json::write(AuthRequestBody { .email = std::string(email), .password = std::string(password) });
    auto const reply = TRY(m_service.send(*channel, { Kind::Login }, {}, body));
    // The service answers with a challenge or with a session. What can't be read as the first is
    // read as the second, and only when both fail is the reply an error.
    if (auto challenge = read_reply<LoginChallenge>(reply)) {
        if (!challenge->is_sound())
            return fail(AccountError::InvalidResponse);
        m_state = PendingSecondFactor { std::move(*challenge), *channel };
        return status();
    }
    return accept(TRY(read_reply<AccountSession>(reply)), *channel);
}

Account::Result<DesktopAccountStatus> Account::pass_second_factor(std::string_view code, bool is_recovery_code)
{
    auto const* pending = std::get_if<PendingSecondFactor>(&m_state);
    if (!pending)
        return fail(AccountError::SignInRequired);
    if (!has_units(code, is_recovery_code ? 40 : 20) || (is_recovery_code && !pending->challenge.recovery_available))
        return fail(AccountError::InvalidInput);

    AuthRequestBody body { .challenge_token = pending->challenge.token };
    (is_recovery_code ? body.recovery_code : body.code) = code;
    // A copy, because the pending state that holds the channel is replaced before accept needs it.
    auto const channel = pending->channel;
    auto session = ask_for_session(m_service, channel, Kind::LoginSecondFactor, body);
    // Another code may be right, or the same one a little later.
    if (!session && (session.error() == AccountError::Rejected || session.error() == AccountError::RateLimited))
        return fail(session.error());
    // After any other failure, such as a lost connection, the challenge is dropped and the
    // operator has to log in again. On success this is the state that remains if accept finds the
    // session unsound.
    m_state = SignedOut {};
    return accept(TRY(std::move(session)), channel);
}

// Callers have already set the state to signed out, so an unsound session leaves nothing behind.
// If the session is sound but refresh fails for lack of a connection, the error is returned while
// the account stays signed in and shows as offline.
Account::Result<DesktopAccountStatus> Account::accept(AccountSession session, Channel channel)
{
    if (!session.is_sound())
        return fail(AccountError::InvalidResponse);
    m_state = Active { std::move(session), channel };
    return refresh();
}

DesktopAccountStatus Account::log_out()
{
    auto const* signed_out = std::get_if<SignedOut>(&m_state);
    // Asks whether there is an answer, not what it says. A second logout after an unconfirmed one
    // thus still reports false, where end_session would find no session and wipe the answer.
    if (!signed_out || !signed_out->logout_confirmed)
        m_state = SignedOut { end_session() };
    return status();
}

// Whether the service knows that the session has ended; nothing when there was none.
std::optional<bool> Account::end_session()
{
    // The state is cleared before the request, so the session is gone here even if the service
    // can't be reached. A pending second factor has no session to end, and nothing is sent for it.
    auto const state = std::exchange(m_state, SignedOut {});
    auto const* active = std::get_if<Active>(&state);
    if (!active)
        return {};
    auto const reply = m_service.send(active->channel, { Kind::Logout }, active->session.access_token, {});
    return reply && reply->status == 204;
}

Account::Result<DesktopAccountStatus> Account::refresh()
{
    // Dropped first, so that a failure below shows the account as offline and not with an outdated
    // list.
    forget_view();
    // Shared by both requests: if loading the profile had to renew the session, the list of
    // competitions can't renew it again.
    auto renewal = Renewal::Allowed;
    auto const profile = TRY(load_profile(renewal));
    auto competitions = TRY(ask<std::vector<DesktopAccountCompetition>>({ Kind::MyCompetitions }, renewal));
    if (!std::ranges::all_of(competitions, &DesktopAccountCompetition::is_sound))
        return fail(AccountError::InvalidResponse);
    // Set only when both replies are in and every competition is sound; check_access relies on
    // that when it reads the ids. The state is looked up here because a renewal may have replaced
    // it.
    std::get<Active>(m_state).view = View { profile.full_name(), profile.second_factor_passed, std::move(competitions) };
    return status();
}

Account::Result<AccountIdentity> Account::identify(std::optional<Channel> wanted)
{
    auto const* active = std::get_if<Active>(&m_state);
    if (!active)
        return fail(AccountError::SignInRequired);
    auto const channel = active->channel;
    // Decided before anything is sent, so a wrong channel costs no request and leaves the view as
    // it is.
    if (wanted && *wanted != channel)
        return fail(AccountError::AccessDenied);
    auto renewal = Renewal::Allowed;
    auto profile = load_profile(renewal);
    if (!profile) {
        forget_view();
        return fail(profile.error());
    }
    if (!profile->second_factor_passed)
        return fail(AccountError::AccessDenied);
    return AccountIdentity { channel, std::move(profile->account_id) };
}

Account::Result<HttpsReply> Account::send(ServiceRequest const& request, std::optional<std::string_view> json) const
{
    auto const* active = std::get_if<Active>(&m_state);
    if (!active)
        return fail(AccountError::SignInRequired);
    return m_service.send(active->channel, request, active->session.access_token, json);
}

// Reads what the service answers to a request in the name of the account. Where the session has expired and can't be renewed,
// it is forgotten.
template<typename T>
Account::Result<T> Account::ask(ServiceRequest const& request, Renewal& renewal)
{
    auto reply = TRY(send(request));
    // The exchange marks the renewal as used before it is tried. A request thus goes out at most
    // twice: 401, renewal, the request again, and a second 401 ends the session below.
    if (reply.status == 401 && std::exchange(renewal, Renewal::Used) == Renewal::Allowed) {
        TRY(renew_session());
        // Makes sure that the renewed session still belongs to the same account before the request
        // is repeated. A profile request is left out, as load_profile checks its reply anyway and
        // would otherwise be called from within itself.
        if (request.kind != Kind::Profile)
            TRY(load_profile(renewal));
        reply = TRY(send(request));
    }
    if (reply.status == 401) {
        forget_session();
        return fail(AccountError::SignInRequired);
    }
    return read_reply<T>(reply);
}

// Without an answer, nobody knows whether the refresh token is still good, so the session is lost with it.
Account::Result<> Account::renew_session()
{
    // Taking the session out leaves the account signed out, and each failure below returns in that
    // state. Only the last step puts it back.
    auto active = std::get<Active>(std::exchange(m_state, SignedOut {}));
    AuthRequestBody const body { .refresh_token = active.session.refresh_token };
    auto session = ask_for_session(m_service, active.channel, Kind::Refresh, body);
    if (!session)
        return fail(session.error() == AccountError::Rejected ? AccountError::SignInRequired : session.error());
    // A renewal keeps the session id and must bring a new refresh token; the old one coming back
    // counts as an invalid reply.
    if (!session->is_sound() || session->id != active.session.id || session->refresh_token == active.session.refresh_token)
        return fail(AccountError::InvalidResponse);
    // Only the session is exchanged. The view and the confirmed account id stay, so load_profile
    // can compare the account with the one before.
    active.session = std::move(*session);
    m_state = std::move(active);
    return {};
}

Account::Result<AccountProfile> Account::load_profile(Renewal& renewal)
{
    auto profile = TRY(ask<AccountProfile>({ Kind::Profile }, renewal));
    // Looked up after the request, which may have replaced the state.
    auto& active = std::get<Active>(m_state);
    auto const id = Uuid::parse_any_form(profile.account_id);
    // The first profile of a session sets the account id, and later ones must repeat it. The ids
    // are compared parsed, so another spelling of the same UUID is no difference.
    if (!id || (active.account_id && active.account_id != id) || profile.session_id != active.session.id) {
        forget_session();
        return fail(AccountError::InvalidResponse);
    }
    active.account_id = id;
    return profile;
}

// Turns a connected account into an offline one. The session stays, and refresh can load the view
// again.
void Account::forget_view()
{
    if (auto* active = std::get_if<Active>(&m_state))
        active->view.reset();
}

Account::Result<DesktopAccountAccess> Account::check_access(Uuid const& competition)
{
    auto const* active = std::get_if<Active>(&m_state);
    if (!active)
        return fail(AccountError::SignInRequired);
    if (!active->view)
        return fail(AccountError::Unavailable);
    // Every id in the view has passed is_sound in refresh, so parsing it again gives a value.
    auto const id_of = [](auto const& known) { return *Uuid::parse_any_form(known.id); };
    if (!std::ranges::count(active->view->competitions, competition, id_of))
        return fail(AccountError::AccessDenied);

    auto renewal = Renewal::Allowed;
    auto options = ask<PackageOptions>({ Kind::PackageOptions, competition }, renewal);
    // The reply contradicts itself if it allows the export while still demanding a second factor.
    if (options && options->next_actions.may_export && options->second_factor_required)
        options = fail(AccountError::InvalidResponse);
    if (!options) {
        forget_view();
        return fail(options.error());
    }
    return DesktopAccountAccess { options->next_actions.may_export, options->second_factor_required };
}

Account::Result<DesktopAccountPackage> Account::download_package(Uuid const& competition)
{
    // Asks the service anew before each download, as the right may have changed since the list was
    // loaded.
    if (!TRY(check_access(competition)).may_export)
        return fail(AccountError::AccessDenied);
    auto package = load_package(competition);
    if (!package)
        forget_view();
    return package;
}

Account::Result<DesktopAccountPackage> Account::load_package(Uuid const& competition)
{
    // The check just before had its own chance to renew, so a 401 here ends the session at once.
    auto renewal = Renewal::Used;
    auto download = TRY(ask<PackageDownload>({ Kind::PackageDownload, competition }, renewal));
    // The text is written anew from the record that was read, and this same text is opened below.
    // What is handed on is therefore exactly what was found to open with the transfer code.
    auto text = json::write(download.package);
    auto const open = TRY_OR(open_desktop_roster_package(text, decode_transfer_code(download.transfer_code)), AccountError::InvalidResponse);
    if (Uuid::parse_any_form(open.roster.competition.id) != competition)
        return fail(AccountError::InvalidResponse);
    return DesktopAccountPackage { std::move(text), std::move(download.transfer_code) };
}
