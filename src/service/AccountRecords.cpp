/*
 * Maps the web service's JSON to records and tests what the field tables alone don't settle.
 * Account sends one kind of body for all its sign-in requests and reads the replies into the other
 * records. It calls is_sound before it keeps a challenge, a session or a list of competitions, and
 * later code relies on that.
 */
#include "service/AccountRecords.h"

#include <algorithm>

#include "base/Base64Url.h"
#include "base/Text.h"
#include "base/Time.h"
#include "platform/Https.h"

// A login fills in the address and password, a second factor the challenge token and one of the
// two codes, a renewal the refresh token alone.
static constexpr json::Field body_fields[] {
    json::field<&AuthRequestBody::email>("email").left_out(),
    json::field<&AuthRequestBody::password>("password").left_out(),
    json::field<&AuthRequestBody::challenge_token>("challengeToken").left_out(),
    json::field<&AuthRequestBody::code>("code").left_out(),
    json::field<&AuthRequestBody::recovery_code>("recoveryCode").left_out(),
    json::field<&AuthRequestBody::refresh_token>("refreshToken").left_out(),
    json::field<&AuthRequestBody::client>("client"),
};
json::Table const AuthRequestBody::fields { "AuthRequestBody", json::closed, body_fields };

// A login reply is tried against this table before that of a session, so the two must not come to
// match the same reply.
static constexpr json::Field challenge_fields[] {
    json::field<&LoginChallenge::second_factor_required>("secondFactorRequired"),
    json::field<&LoginChallenge::token>("challengeToken"),
    json::field<&LoginChallenge::recovery_available>("recoveryAvailable"),
};
json::Table const LoginChallenge::fields { "Challenge", json::open, challenge_fields };

static constexpr json::Field session_fields[] {
    json::field<&AccountSession::id>("sessionId"),
    json::field<&AccountSession::access_token>("accessToken"),
    json::field<&AccountSession::refresh_token>("refreshToken"),
};
json::Table const AccountSession::fields { "Session", json::open, session_fields };

static constexpr json::Field profile_fields[] {
    json::field<&AccountProfile::session_id>("sessionId"),
    json::field<&AccountProfile::account_id>("accountId"),
    json::field<&AccountProfile::first_name>("firstName"),
    json::field<&AccountProfile::last_name>("lastName"),
    json::field<&AccountProfile::middle_name>("middleName"),
    json::field<&AccountProfile::second_factor_passed>("secondFactorPassed"),
};
json::Table const AccountProfile::fields { "Profile", json::open, profile_fields };

// Serves both ways: the list from the service is read with it, and the status for the page
// contains the same records. A renamed field changes both.
static constexpr json::Field competition_fields[] {
    json::field<&DesktopAccountCompetition::id>("id"),
    json::field<&DesktopAccountCompetition::name>("name"),
    json::field<&DesktopAccountCompetition::status>("status"),
    json::field<&DesktopAccountCompetition::starts_on>("startsOn"),
    json::field<&DesktopAccountCompetition::ends_on>("endsOn"),
    json::field<&DesktopAccountCompetition::venue>("venue"),
};
json::Table const DesktopAccountCompetition::fields { "DesktopAccountCompetition", json::open, competition_fields };

static constexpr json::Field action_fields[] {
    json::field<&PackageOptions::Actions::may_export>("export"),
};
json::Table const PackageOptions::Actions::fields { "PackageActions", json::open, action_fields };

static constexpr json::Field option_fields[] {
    json::field<&PackageOptions::next_actions>("nextActions"),
    json::field<&PackageOptions::second_factor_required>("secondFactorRequired"),
};
json::Table const PackageOptions::fields { "PackageOptions", json::open, option_fields };

static constexpr json::Field download_fields[] {
    json::field<&PackageDownload::package>("package"),
    json::field<&PackageDownload::transfer_code>("transferCode"),
};
json::Table const PackageDownload::fields { "Download", json::open, download_fields };

bool LoginChallenge::is_sound() const
{
    // A challenge that says no second factor is required makes no sense and is refused.
    return second_factor_required && token.size() <= 500 && is_bearer_token(token);
}

bool AccountSession::is_sound() const
{
    // The refresh token has to decode to exactly the size of Bytes32, while the access token need
    // only have the form of a bearer token.
    return Uuid::parse_any_form(id) && is_bearer_token(access_token) && decode_base64url_as<Bytes32>(refresh_token);
}

std::string AccountProfile::full_name() const
{
    std::string name;
    // The last name comes first. A missing middle name counts as empty, and parts that are blank
    // after trimming are skipped.
    for (std::string_view part : std::initializer_list<std::string_view> { last_name, first_name, middle_name ? std::string_view(*middle_name) : "" }) {
        part = trim(part);
        // The space goes in only once something stands before it: "Berg" and "Anna" give "Berg
        // Anna", an empty last name gives "Anna" without a leading space.
        if (!part.empty())
            name.append(name.empty() ? "" : " ").append(part);
    }
    return name;
}

bool DesktopAccountCompetition::is_sound() const
{
    auto const start = parse_date(starts_on);
    auto const end = parse_date(ends_on);
    // Both dates must have been parsed before they are compared. Equal dates are a competition of
    // one day and pass.
    return Uuid::parse_any_form(id) && start && end && *start <= *end;
}
