/*
 * Answers HTTP requests from a table of routes, unless a scripted reply is waiting. The server
 * hands each request to answer(), which first looks for such a reply, then for a route whose path
 * and method fit, and checks the access token before it runs the handler. The constructor
 * registers the account and competition routes through on(), as other code may do for its own
 * paths. The handlers share sessions, competitions and the login challenge under m_mutex, which
 * answer() holds throughout, so they take no lock themselves.
 */
#include "support/StandInService.h"

#include <fmt/format.h>

#include "base/Base64Url.h"
#include "platform/Random.h"

namespace {

std::string random_token()
{
    Bytes32 bytes;
    if (!fill_with_random_bytes(bytes))
        throw std::runtime_error("no random bytes");
    return encode_base64url(bytes);
}

// The identifiers in the place of the stars, if the path is such a one.
std::optional<std::vector<std::string>> match(std::string_view path, std::string_view pattern)
{
    std::vector<std::string> ids;
    while (!pattern.empty() && !path.empty()) {
        auto const part = path.substr(0, path.find('/', 1));
        auto const expected = pattern.substr(0, pattern.find('/', 1));
        if (expected == "/*")
            ids.emplace_back(part.substr(1));
        else if (part != expected)
            return {};
        path.remove_prefix(part.size());
        pattern.remove_prefix(expected.size());
    }
    // Text left over on one side means different lengths: /a/b does not fit /a.
    return pattern.empty() && path.empty() ? std::optional(ids) : std::nullopt;
}

}

// The server is the last member, so it is built after the mutex and tables that answer() uses and
// destroyed before them.
StandInService::StandInService(TestCertificate const& certificate)
    : m_server([this](Request const& request) { return answer(request); }, certificate)
{
    serve_account();
}

void StandInService::on(std::string method, std::string path, Handler handler, bool is_open_to_all)
{
    std::lock_guard lock(m_mutex);
    m_routes.push_back({ std::move(method), std::move(path), std::move(handler), is_open_to_all });
}

void StandInService::answer_next(std::string const& path, Reply reply)
{
    std::lock_guard lock(m_mutex);
    m_next_replies[path].push_back(std::move(reply));
}

std::vector<std::string> StandInService::calls() const
{
    std::vector<std::string> calls;
    for (auto const& request : m_server.requests())
        calls.push_back(request.method + " " + request.path);
    return calls;
}

StandInService::Reply StandInService::answer(Request const& request)
{
    std::lock_guard lock(m_mutex);
    // A scripted reply needs neither a fitting method nor a token. Used-up queues stay in the map,
    // hence the check for empty ones.
    for (auto& [path, replies] : m_next_replies) {
        if (replies.empty() || !match(request.path, path))
            continue;
        auto reply = std::move(replies.front());
        replies.pop_front();
        return reply;
    }
    // The first fitting route wins, so a later on() with the same method and path as an earlier
    // one has no effect.
    for (auto const& route : m_routes) {
        auto const ids = match(request.path, route.path);
        if (!ids || request.method != route.method)
            continue;
        if (!route.is_open_to_all && !find_session(request))
            return { 401 };
        // Handlers call value() on what they parse, so a malformed body arrives here as an
        // exception and becomes a 400.
        try {
            return route.handler(request, *ids);
        } catch (tl::bad_expected_access<json::Error> const&) {
            return { 400 };
        }
    }
    return { 404 };
}

void StandInService::add_competition(DesktopRoster const& roster, CompetitionStatus status)
{
    auto const& competition = roster.competition;
    // The package is made with the same code that is later handed out beside it, so the two must
    // be stored together.
    auto const code = random_token();
    std::lock_guard lock(m_mutex);
    m_competitions.push_back({
        { competition.id, competition.name, status, competition.starts_on, competition.ends_on, "Манеж" },
        make_roster_package(roster, code),
        code,
    });
}

void StandInService::expire_access()
{
    std::lock_guard lock(m_mutex);
    // The refresh tokens stay as they are, so the refresh route still finds these sessions.
    for (auto& session : m_sessions)
        session.access_token = random_token();
}

void StandInService::end_session()
{
    std::lock_guard lock(m_mutex);
    m_sessions.clear();
}

AccountSession* StandInService::find_session(Request const& request)
{
    auto const token = request.headers.find("authorization");
    if (token == request.headers.end())
        return nullptr;
    // The pointer returned leads into the vector and holds only until a session is added or
    // removed.
    auto const session = std::ranges::find_if(m_sessions, [&](auto const& session) { return token->second == "Bearer " + session.access_token; });
    return session == m_sessions.end() ? nullptr : &*session;
}

StandInService::Reply StandInService::open_session()
{
    return renew(m_sessions.emplace_back(AccountSession { random_uuid().value().to_string() }));
}

StandInService::Reply StandInService::renew(AccountSession& session)
{
    // Both tokens change at each renewal, so a refresh token works once: after it, the old one
    // finds no session and gets 401.
    session.access_token = random_token();
    session.refresh_token = random_token();
    return { 200, json::write(session) };
}

void StandInService::serve_account()
{
    on(
        "POST", "/api/v1/auth/login", [this](Request const& request, auto const&) -> Reply {
            auto const body = json::read<AuthRequestBody>(request.body).value();
            if (body.email != email || body.password != password)
                return { 401 };
            if (!has_second_factor)
                return open_session();
            // There is one challenge for the whole service, so a new login makes the one before it
            // useless.
            m_challenge = random_token();
            return { 200, json::write(LoginChallenge { true, m_challenge, true }) };
        },
        true);
    on(
        "POST", "/api/v1/auth/login/totp", [this](Request const& request, auto const&) -> Reply {
            auto const body = json::read<AuthRequestBody>(request.body).value();
            // Either code will do: the request is refused only if both are wrong, or if the
            // challenge is not the latest.
            if (body.challenge_token != m_challenge || (body.code != code && body.recovery_code != recovery_code))
                return { 401 };
            return open_session();
        },
        true);
    on(
        "POST", "/api/v1/auth/refresh", [this](Request const& request, auto const&) -> Reply {
            auto const body = json::read<AuthRequestBody>(request.body).value();
            auto const session = std::ranges::find(m_sessions, body.refresh_token, &AccountSession::refresh_token);
            return session == m_sessions.end() ? Reply { 401 } : renew(*session);
        },
        true);
    on("POST", "/api/v1/auth/logout", [this](Request const& request, auto const&) -> Reply {
        // The route is not open to all, so answer() has already found the session and the pointer
        // is not null. Its distance from data() is the index to erase.
        m_sessions.erase(m_sessions.begin() + (find_session(request) - m_sessions.data()));
        return { 204 };
    });
    on("GET", "/api/v1/auth/me", [this](Request const& request, auto const&) -> Reply {
        // The session's id goes into a copy, which leaves the profile as the test set it.
        auto shown = profile;
        shown.session_id = find_session(request)->id;
        return { 200, json::write(shown) };
    });

    on("GET", "/api/v1/competitions/mine", [this](auto const&, auto const&) -> Reply {
        std::vector<DesktopAccountCompetition> competitions;
        for (auto const& competition : m_competitions)
            competitions.push_back(competition.shown);
        return { 200, json::write(competitions) };
    });
    on("GET", "/api/v1/competitions/*/desktop-package", [this](auto const&, auto const&) -> Reply {
        // The identifier is not looked at, so an unknown competition gets the same options.
        return { 200, json::write(PackageOptions { { profile.second_factor_passed }, !profile.second_factor_passed }) };
    });
    on("POST", "/api/v1/competitions/*/desktop-package", [this](auto const&, auto const& ids) -> Reply {
        for (auto const& competition : m_competitions) {
            // The package is JSON already and goes in without quotes. The code needs no escaping,
            // since base64url has only letters, digits, hyphens and underscores.
            if (competition.shown.id == ids[0])
                return { 200, fmt::format(R"({{"package":{},"transferCode":"{}"}})", competition.package, competition.transfer_code) };
        }
        return { 404 };
    });
}
