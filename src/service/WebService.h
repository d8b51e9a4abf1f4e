#pragma once

#include <array>

#include "base/Spelling.h"
#include "base/Uuid.h"
#include "json/Record.h"
#include "platform/Https.h"

// The organiser's web service: what can be asked of it, and how its refusals are understood. Nothing here keeps a state; who
// is signed in is the Account's matter.

enum class Channel : std::uint8_t {
    Production,
    Test,
};
constexpr std::array<std::string_view, 2> spellings(Channel) { return { "production", "test" }; }

std::string_view host_of(Channel);

// Why something that concerns the account failed. The page gets the bare name.
enum class AccountError : std::uint8_t {
    Busy, // another account command is under way
    InvalidInput,
    Rejected, // the password, the code or the whole operation
    Unavailable, // the service did not answer, or is overloaded; or nothing was loaded yet
    InvalidResponse,
    SignInRequired,
    AccessDenied,
    RateLimited,
    RosterStale,
};
constexpr std::array<std::string_view, 9> spellings(AccountError)
{
    return { "busy", "invalid_input", "rejected", "unavailable", "invalid_response", "sign_in_required", "access_denied", "rate_limited", "roster_stale" };
}
constexpr std::string_view type_name(AccountError) { return "AccountError"; }

// The same failure in the terms of the commands.
WorkspaceError workspace_error_of(AccountError);

template<typename T>
Result<T> of_account(Result<T, AccountError> answer)
{
    if (!answer)
        return fail(workspace_error_of(answer.error()));
    if constexpr (std::is_void_v<T>)
        return {};
    else
        return std::move(*answer);
}

enum class DrawAction : std::uint8_t {
    Current,
    Preview,
    Confirm,
    KeepWeb,
    Release,
};
constexpr std::array<std::string_view, 5> spellings(DrawAction) { return { "current", "preview", "confirm", "keep-web", "release" }; }

struct ServiceRequest {
    enum class Kind : std::uint8_t {
        Login,
        LoginSecondFactor,
        Refresh,
        Profile,
        MyCompetitions,
        Logout,
        PackageOptions,
        PackageDownload,
        OfflineGrantIssue,
        OfflineGrantStatus,
        OfflineGrantRenew,
        OfflineGrantHandoff,
        ScoreSyncPair,
        JumpingSyncPair,
        ManagedScoreExchange,
        ManagedJumpingExchange,
        ManagedDraw,
        LanInvite,
        LanInviteRedeem,
        LanPermit,
    };

    Kind kind;
    Uuid id {}; // of the competition or the grant that the request is about, if it is about one
    Uuid program_id {}; // of a managed draw
    DrawAction action {}; // of a managed draw
};

class WebService {
public:
    // With a port, a stand-in on this computer takes the place of the service's hosts.
    explicit WebService(HttpsClient const& https, std::optional<std::uint16_t> stand_in_port = {})
        : m_https(https)
        , m_stand_in_port(stand_in_port)
    {
    }

    // Answers what the service says to a request, refusals included. Each kind of request must have a token and a body of at
    // most its size, or must have none; otherwise nothing is sent, and the answer is InvalidResponse. So it is for a reply
    // that is too large or has no status of use; Unavailable when none came.
    Result<HttpsReply, AccountError> send(Channel, ServiceRequest const&, std::optional<std::string_view> access_token, std::optional<std::string_view> json) const;

private:
    HttpsClient const& m_https;
    std::optional<std::uint16_t> m_stand_in_port;
};

// What a status other than 200 means where a request has no rule of its own for it.
AccountError error_of_status(unsigned status);

// The code in the body of a refusal, where there is one.
std::optional<std::string> read_conflict_code(HttpsReply const&);

template<typename T>
Result<T, AccountError> read_reply(HttpsReply const& reply)
{
    if (reply.status != 200)
        return fail(error_of_status(reply.status));
    return TRY_OR(json::read<T>(reply.body), AccountError::InvalidResponse);
}
