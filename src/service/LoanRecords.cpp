/*
 * Ties the records of a copy on loan to their JSON names, checks the form of what the service
 * hands out, and turns its refusals into the errors that callers act on. The readers of refusals
 * first settle the statuses that mean something special for their request, sort a 409 by the code
 * in its body through conflict_of, and leave other statuses to error_of_status. For marks and
 * start orders that general error is translated once more, by score_failure_of and
 * draw_failure_of. The functions share no changing state.
 */
#include "service/LoanRecords.h"

#include <fmt/format.h>

#include "base/Base64Url.h"
#include "base/Time.h"
#include "service/ServiceAddress.h"

static constexpr json::Field document_fields[] {
    json::field<&SignedOfflineDocument::payload>("payload"),
    json::field<&SignedOfflineDocument::signature>("signature"),
};
json::Table const SignedOfflineDocument::fields { "SignedOfflineDocument", json::closed, document_fields };

static constexpr json::Field pair_fields[] {
    json::field<&ScoreSyncPairBody::export_id>("exportId"),
};
json::Table const ScoreSyncPairBody::fields { "ScoreSyncPairBody", json::closed, pair_fields };

static constexpr json::Field pair_reply_fields[] {
    json::field<&ScoreCloudPairReply::token>("token"),
    json::field<&ScoreCloudPairReply::expires_at>("expiresAt"),
};
json::Table const ScoreCloudPairReply::fields { "ScoreCloudPairReply", json::closed, pair_reply_fields };

static constexpr json::Field invite_fields[] {
    json::field<&LanInviteBody::export_id>("exportId"),
    json::field<&LanInviteBody::roster_version>("rosterVersion"),
    json::field<&LanInviteBody::package_text>("packageText"),
    json::field<&LanInviteBody::transfer_code>("transferCode"),
    json::field<&LanInviteBody::installation_public_key>("installationPublicKey"),
    json::field<&LanInviteBody::status_key>("statusKey"),
    json::field<&LanInviteBody::grant_revision>("grantRevision"),
};
json::Table const LanInviteBody::fields { "LanInviteBody", json::closed, invite_fields };

// The permit is a record within this record and has its own table, so a change to the fields of
// SignedOfflineDocument also changes this reply, LanPermitBody and ManagedLanPermitReply.
static constexpr json::Field invite_reply_fields[] {
    json::field<&ManagedLanInvite::code>("code"),
    json::field<&ManagedLanInvite::expires_at>("expiresAt"),
    json::field<&ManagedLanInvite::lan_permit>("lanPermit"),
};
json::Table const ManagedLanInvite::fields { "ManagedLanInvite", json::closed, invite_reply_fields };

static constexpr json::Field permit_fields[] {
    json::field<&LanPermitBody::export_id>("exportId"),
    json::field<&LanPermitBody::roster_version>("rosterVersion"),
    json::field<&LanPermitBody::installation_public_key>("installationPublicKey"),
    json::field<&LanPermitBody::lan_permit>("lanPermit"),
    json::field<&LanPermitBody::status_key>("statusKey"),
    json::field<&LanPermitBody::grant_revision>("grantRevision"),
};
json::Table const LanPermitBody::fields { "LanPermitBody", json::closed, permit_fields };

static constexpr json::Field permit_reply_fields[] {
    json::field<&ManagedLanPermitReply::lan_permit>("lanPermit"),
};
json::Table const ManagedLanPermitReply::fields { "ManagedLanPermitReply", json::closed, permit_reply_fields };

bool SignedOfflineDocument::is_well_formed() const
{
    // The sizes are checked first, so a text of the wrong size is not decoded at all. Base64url
    // without padding takes 4 characters for 3 bytes: 5462 characters hold 4096 bytes, and 86 hold
    // 64.
    if (payload.empty() || payload.size() > 5462 || signature.size() != 86)
        return false;
    return decode_base64url(payload) && decode_base64url(signature);
}

bool ScoreCloudPairReply::is_well_formed() const
{
    constexpr std::string_view characters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    // The prefix has 8 characters and 32 bytes in base64url take 43, so a token is exactly 51
    // long. The search for foreign characters starts behind the prefix. The time must both end in
    // Z and parse, so one with a numeric offset is refused.
    return token.size() == score_token_prefix.size() + 43 && token.starts_with(score_token_prefix)
        && token.find_first_not_of(characters, score_token_prefix.size()) == token.npos
        && expires_at.ends_with('Z') && parse_time(expires_at);
}

std::string add_grant(std::string object, std::string_view status_key, std::uint32_t grant_revision)
{
    // Works on the text and does not parse it: the closing brace goes, the two members follow, and
    // a new brace ends the object. {"a":1} with key K and revision 3 becomes
    // {"a":1,"statusKey":"K","grantRevision":3}. The last character must therefore be the brace,
    // without white space behind it, and {} would leave a stray comma. The key is put in
    // unescaped, which holds for base64url because it has neither quotes nor backslashes.
    object.pop_back();
    object += fmt::format(R"(,"statusKey":"{}","grantRevision":{}}})", status_key, grant_revision);
    return object;
}

namespace {

// Why the service refuses something with the status 409. Who asked for what decides what follows from it.
enum class Conflict {
    UpgradeRequired,
    Inactive,
    Mismatch,
    DrawRoster,
    ScoreCloud,
    Draw,
    Other,
};

// Accepts a code of the draw family that the table in conflict_of does not list. The limits matter
// because read_managed_draw_reply hands such a code on to its caller: 5 to 80 characters,
// lower-case letters and underscores only, so draw_locked passes and draw_v2 does not.
bool is_draw_code(std::string_view code)
{
    return code.size() >= 5 && code.size() <= 80 && code.starts_with("draw_")
        && code.find_first_not_of("abcdefghijklmnopqrstuvwxyz_") == code.npos;
}

Conflict conflict_of(std::string_view code)
{
    constexpr std::pair<std::string_view, Conflict> known[] {
        { "desktop_offline_exchange_upgrade_required", Conflict::UpgradeRequired },
        { "desktop_offline_exchange_inactive", Conflict::Inactive },
        { "desktop_offline_exchange_mismatch", Conflict::Mismatch },
        { "draw_offline_roster_changed", Conflict::DrawRoster },
        { "draw_offline_scope_mismatch", Conflict::DrawRoster },
        { "draw_offline_export_unavailable", Conflict::DrawRoster },
        { "score_cloud_scope", Conflict::ScoreCloud },
        { "jumping_cloud_scope", Conflict::ScoreCloud },
        { "score_cloud_roster_stale", Conflict::ScoreCloud },
        { "score_cloud_event_cancelled", Conflict::ScoreCloud },
        { "score_cloud_export_unavailable", Conflict::ScoreCloud },
    };
    // The table must be searched before the general draw rule. draw_offline_roster_changed fits
    // is_draw_code as well, and would otherwise become Draw instead of DrawRoster and reach the
    // caller as a service code.
    for (auto [name, conflict] : known) {
        if (code == name)
            return conflict;
    }
    return is_draw_code(code) ? Conflict::Draw : Conflict::Other;
}

Conflict conflict_of(HttpsReply const& reply)
{
    // A body without a readable code becomes the empty string, which matches no name and is too
    // short for a draw code, so the result is Other.
    return conflict_of(read_conflict_code(reply).value_or(""));
}

}

// A 401 means here that access is denied, where error_of_status would say Rejected. Among the
// conflicts, an upgrade that is required is reported as a stale roster, since AccountError has no
// value of its own for it; codes about draws or the score cloud are merely Rejected.
AccountError read_lan_refusal(HttpsReply const& reply)
{
    if (reply.status == 401)
        return AccountError::AccessDenied;
    if (reply.status != 409)
        return error_of_status(reply.status);
    switch (conflict_of(reply)) {
    case Conflict::UpgradeRequired:
    case Conflict::Mismatch:
        return AccountError::RosterStale;
    case Conflict::Inactive:
        return AccountError::AccessDenied;
    default:
        return AccountError::Rejected;
    }
}

AccountError read_pairing_refusal(HttpsReply const& reply)
{
    if (reply.status == 401)
        return AccountError::SignInRequired;
    // Only the score cloud codes make the roster stale. Any other 409 falls through to
    // error_of_status, which answers Rejected.
    if (reply.status == 409 && conflict_of(reply) == Conflict::ScoreCloud)
        return AccountError::RosterStale;
    return error_of_status(reply.status);
}

// Takes the reply by value so that a body, which may be megabytes long, can be moved out instead
// of copied. Statuses without a rule here pass through two translations: 404 becomes AccessDenied
// and then Denied, 503 becomes Unavailable, and 422 becomes InvalidInput and then Invalid.
Result<std::string, ManagedScoreFailure> read_managed_score_reply(HttpsReply reply)
{
    if (reply.status == 200)
        return std::move(reply.body);
    if (reply.status == 401)
        return fail(ManagedScoreFailure::Denied);
    if (reply.status != 409)
        return fail(score_failure_of(error_of_status(reply.status)));
    switch (conflict_of(reply)) {
    case Conflict::UpgradeRequired:
        return fail(ManagedScoreFailure::UpgradeRequired);
    case Conflict::Inactive:
        return fail(ManagedScoreFailure::Denied);
    case Conflict::ScoreCloud:
        return fail(ManagedScoreFailure::Stale);
    default:
        return fail(ManagedScoreFailure::Invalid);
    }
}

Result<json::Value, ManagedDrawFailure> read_managed_draw_reply(DrawAction action, HttpsReply const& reply)
{
    using Kind = ManagedDrawFailure::Kind;
    auto const failure = [](Kind kind) { return fail(ManagedDrawFailure { kind }); };

    // Success depends on the action: a release has to answer 204 and the others 200. A release
    // that gets 200 runs through to error_of_status, whose InvalidResponse ends as Stale.
    if (action == DrawAction::Release && reply.status == 204)
        return json::Value {};
    if (action != DrawAction::Release && reply.status == 200) {
        auto answer = json::parse(reply.body);
        // Only the outermost form is checked. Text that is not JSON, or JSON that is an array or a
        // bare value, counts as Stale; the members are left to the caller.
        if (!answer || !answer->get<json::Value::Object>())
            return failure(Kind::Stale);
        return std::move(*answer);
    }
    if (reply.status == 401)
        return failure(Kind::Denied);

    // Read before the status is sorted, because both the 422 of a confirmation and a 409 need it.
    // A 422 with another code, or for another action, goes the general way and ends as Stale.
    auto const code = read_conflict_code(reply).value_or("");
    // The service has looked at the start order and refuses it, so it can be corrected.
    if (action == DrawAction::Confirm && reply.status == 422 && code == "draw_constraints_violated")
        return fail(ManagedDrawFailure { Kind::ServiceCode, code });
    if (reply.status != 409)
        return fail(draw_failure_of(error_of_status(reply.status)));
    switch (conflict_of(code)) {
    case Conflict::UpgradeRequired:
        return failure(Kind::UpgradeRequired);
    case Conflict::Inactive:
        return failure(Kind::Denied);
    case Conflict::Mismatch:
    case Conflict::DrawRoster:
        return failure(Kind::RosterConflict);
    case Conflict::Draw:
        return fail(ManagedDrawFailure { Kind::ServiceCode, code });
    default:
        return failure(Kind::Stale);
    }
}

ManagedScoreFailure score_failure_of(AccountError error)
{
    switch (error) {
    case AccountError::Busy:
    case AccountError::Unavailable:
    case AccountError::RateLimited:
        return ManagedScoreFailure::Unavailable;
    case AccountError::SignInRequired:
    case AccountError::AccessDenied:
        return ManagedScoreFailure::Denied;
    case AccountError::RosterStale:
        return ManagedScoreFailure::Stale;
    default:
        return ManagedScoreFailure::Invalid;
    }
}

// Goes through score_failure_of, so a new AccountError has to be placed only there to count for
// both. RateLimited, for example, becomes Unavailable in both. Invalid has no counterpart among
// the draw failures and becomes Stale.
ManagedDrawFailure draw_failure_of(AccountError error)
{
    using Kind = ManagedDrawFailure::Kind;
    switch (score_failure_of(error)) {
    case ManagedScoreFailure::Unavailable:
        return { Kind::Unavailable };
    case ManagedScoreFailure::Denied:
        return { Kind::Denied };
    case ManagedScoreFailure::Stale:
        return { Kind::RosterConflict };
    default:
        return { Kind::Stale };
    }
}
