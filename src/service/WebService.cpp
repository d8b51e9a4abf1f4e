/*
 * Turns a ServiceRequest into one HTTPS request and gives statuses and refusal codes a common
 * meaning. The table of forms holds what sets the kinds of request apart; WebService::send looks
 * up the row, checks token and body against it, fills in the path and passes refusals back as
 * ordinary replies. Callers then interpret these with error_of_status and read_conflict_code, and
 * workspace_error_of translates the result for the commands.
 */
#include "service/WebService.h"

#include <fmt/format.h>

#include "service/ServiceAddress.h"

namespace {

using Kind = ServiceRequest::Kind;

constexpr std::size_t operator""_KiB(unsigned long long count) { return count << 10; }
constexpr std::size_t operator""_MiB(unsigned long long count) { return count << 20; }

// What a kind of request looks like. The path may name {id}, {program} and {action}, which send
// fills in. With wants_reason the HTTPS client is told that the caller needs the reason for a
// refusal.
struct Form {
    Kind kind;
    enum Method {
        Get,
        Post,
    } method;
    std::string_view path;
    bool has_token;
    std::size_t most_body_bytes; // 0: it has no body
    std::size_t most_reply_bytes;
    bool wants_reason { false };
};

// The rows stand in the order of ServiceRequest::Kind, because send uses the kind as an index. A
// new kind needs its row at the same place.
constexpr Form forms[] {
    { Kind::Login, Form::Post, "auth/login", false, 16_KiB, 1_MiB },
    { Kind::LoginSecondFactor, Form::Post, "auth/login/totp", false, 16_KiB, 1_MiB },
    { Kind::Refresh, Form::Post, "auth/refresh", false, 16_KiB, 1_MiB },
    { Kind::Profile, Form::Get, "auth/me", true, 0, 1_MiB },
    { Kind::MyCompetitions, Form::Get, "competitions/mine", true, 0, 1_MiB },
    { Kind::Logout, Form::Post, "auth/logout", true, 0, 1_MiB },
    { Kind::PackageOptions, Form::Get, "competitions/{id}/desktop-package", true, 0, 1_MiB },
    { Kind::PackageDownload, Form::Post, "competitions/{id}/desktop-package", true, 0, 16_MiB },
    { Kind::OfflineGrantIssue, Form::Post, "competitions/{id}/desktop-offline-grants", true, 16_KiB, 16_MiB },
    { Kind::OfflineGrantStatus, Form::Post, "desktop-offline-grants/{id}/status", false, 16_KiB, 16_KiB },
    { Kind::OfflineGrantRenew, Form::Post, "desktop-offline-grants/{id}/renew", true, 16_KiB, 16_KiB },
    { Kind::OfflineGrantHandoff, Form::Post, "desktop-offline-grants/{id}/handoff", true, 16_KiB, 16_KiB },
    { Kind::ScoreSyncPair, Form::Post, "competitions/{id}/score-sync", true, 16_KiB, 16_KiB, true },
    { Kind::JumpingSyncPair, Form::Post, "competitions/{id}/score-sync/jumping/pair", true, 16_KiB, 16_KiB, true },
    { Kind::ManagedScoreExchange, Form::Post, "desktop-score-sync/managed/{id}/exchange", true, 16_MiB, 16_MiB, true },
    { Kind::ManagedJumpingExchange, Form::Post, "desktop-score-sync/managed/{id}/jumping/exchange", true, 16_MiB, 16_MiB, true },
    { Kind::ManagedDraw, Form::Post, "desktop-draw-sync/managed/{id}/programs/{program}/{action}", true, 1_MiB, 16_MiB, true },
    { Kind::LanInvite, Form::Post, "desktop-lan/managed/{id}/invite", true, 6_MiB, 16_KiB, true },
    { Kind::LanInviteRedeem, Form::Post, "desktop-lan/invites/redeem", true, 16_KiB, 6_MiB, true },
    { Kind::LanPermit, Form::Post, "desktop-lan/managed/{id}/permit", true, 16_KiB, 16_KiB, true },
};

// Rows in the wrong order would send a request to another one's path with another one's limits, so
// a mismatch stops the build.
static_assert([] {
    for (std::size_t i = 0; i < std::size(forms); ++i) {
        if (forms[i].kind != static_cast<Kind>(i))
            return false;
    }
    return true;
}());

// Token and body must be there exactly when the form says so; a surplus one is refused just like a
// missing one. A body must not be empty and may reach the limit itself: 16_KiB allows 16384 bytes,
// not 16385.
bool is_complete(Form const& form, std::optional<std::string_view> token, std::optional<std::string_view> json)
{
    return token.has_value() == form.has_token && (!token || is_bearer_token(*token))
        && json.has_value() == (form.most_body_bytes > 0) && (!json || (!json->empty() && json->size() <= form.most_body_bytes));
}

// Logout and the release of a draw are answered without content. A 200 for either is therefore no
// success, and send reports it as InvalidResponse.
unsigned success_of(ServiceRequest const& request)
{
    bool const has_no_answer = request.kind == Kind::Logout || (request.kind == Kind::ManagedDraw && request.action == DrawAction::Release);
    return has_no_answer ? 204 : 200;
}

struct Conflict {
    std::string code;

    static json::Table const fields;
};
constexpr json::Field conflict_fields[] {
    json::field<&Conflict::code, json::PlainString>("code"),
};
json::Table const Conflict::fields { "Conflict", json::open, conflict_fields };

}

// SignInRequired shares its code with a plain denial but brings its own message, which tells the
// user to sign in and confirm the second factor. Errors not named here, such as RateLimited or
// InvalidInput, count as access that is unavailable.
WorkspaceError workspace_error_of(AccountError error)
{
    switch (error) {
    case AccountError::Busy:
        return ErrorCode::workspace_busy;
    case AccountError::SignInRequired:
        return { ErrorCode::managed_access_denied, "Войдите в кабинет и подтвердите второй фактор." };
    case AccountError::Rejected:
    case AccountError::AccessDenied:
        return ErrorCode::managed_access_denied;
    case AccountError::RosterStale:
        return ErrorCode::score_sync_stale;
    default:
        return ErrorCode::managed_access_unavailable;
    }
}

std::string_view host_of(Channel channel)
{
    return channel == Channel::Production ? production_host : test_host;
}

Result<HttpsReply, AccountError> WebService::send(Channel channel, ServiceRequest const& request, std::optional<std::string_view> access_token, std::optional<std::string_view> json) const
{
    auto const& form = forms[static_cast<std::size_t>(request.kind)];
    if (!is_complete(form, access_token, json))
        return fail(AccountError::InvalidResponse);

    auto reply = m_https.send({
        .host = std::string(host_of(channel)),
        .path = "/api/v1/" + fmt::format(fmt::runtime(form.path), fmt::arg("id", request.id.to_string()), fmt::arg("program", request.program_id.to_string()), fmt::arg("action", name_of(request.action))),
        .is_post = form.method == Form::Post,
        .bearer_token = access_token,
        .json = json,
        .most_reply_bytes = form.most_reply_bytes,
        .wants_reason = form.wants_reason,
        .stand_in_port = m_stand_in_port,
    });
    if (!reply)
        return fail(reply.error() == HttpsFailure::Unusable ? AccountError::InvalidResponse : AccountError::Unavailable);
    // Lets through the one success that fits the request and everything from 300 to 599, which the
    // caller interprets. A 201, or a 204 for a login, stops here, so callers never take an
    // unexpected success for an answer.
    if (reply->status != success_of(request) && (reply->status < 300 || reply->status > 599))
        return fail(AccountError::InvalidResponse);
    return std::move(*reply);
}

// Callers that need a finer meaning for 401 or 409 must settle it first, since both are simply
// Rejected here. A success or a redirection falls to the default: 204 and 302 give
// InvalidResponse, 503 gives Unavailable.
AccountError error_of_status(unsigned status)
{
    switch (status) {
    case 400:
    case 422:
        return AccountError::InvalidInput;
    case 401:
    case 409:
        return AccountError::Rejected;
    case 403:
    case 404:
    case 410:
        return AccountError::AccessDenied;
    case 408:
    case 425:
        return AccountError::Unavailable;
    case 429:
        return AccountError::RateLimited;
    default:
        return status >= 500 && status <= 599 ? AccountError::Unavailable : AccountError::InvalidResponse;
    }
}

std::optional<std::string> read_conflict_code(HttpsReply const& reply)
{
    // The array form of a record is no refusal.
    if (auto const start = reply.body.find_first_not_of(" \t\r\n"); start == reply.body.npos || reply.body[start] != '{')
        return {};
    // An empty body, one that is not an object, and one without a readable code all give nothing,
    // so callers need no separate case for a damaged refusal.
    auto conflict = json::read<Conflict>(reply.body);
    return conflict ? std::optional(std::move(conflict->code)) : std::nullopt;
}
