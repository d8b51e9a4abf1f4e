/*
 * Builds the requests that a copy makes under its grant, sends them through the signed-in account
 * and checks the replies. Input is checked first, then the account is compared with the grant, and
 * only then does a request leave. Most requests take that path through send_managed_request, while
 * the pairing names the competition in its path and makes the account check itself. Replies about
 * marks and draws are turned into failures of their own kind, so their callers need not know
 * account errors.
 */
#include "loans/LoanRequests.h"

#include "base/Base64Url.h"
#include "base/Hex.h"
#include "platform/Sealing.h"

namespace {

using Kind = ServiceRequest::Kind;

// Stands for input that is refused here, before anything is sent.
constexpr auto invalid = AccountError::InvalidInput;

// By which a path names something.
Result<Uuid, AccountError> path_id(std::string_view text)
{
    auto const id = Uuid::parse_canonical(text);
    // The all-zero id parses well but names nothing, so it is refused like malformed text.
    if (!id || *id == Uuid {})
        return fail(invalid);
    return *id;
}

// Its revisions count from 1.
Result<Uuid, AccountError> path_id(OfflineGrant const& grant)
{
    if (grant.revision == 0)
        return fail(invalid);
    return path_id(grant.grant_id);
}

template<typename Reply>
Result<Reply, AccountError> read_lan_reply(HttpsReply const& reply)
{
    // Only 200 carries the expected body. Any other status is read as a refusal, so its body is
    // never taken for a Reply.
    if (reply.status != 200)
        return fail(read_lan_refusal(reply));
    return read_reply<Reply>(reply);
}

}

Result<void, AccountError> require_account_of(Account& account, OfflineGrant const& grant)
{
    // The account is identified anew on the grant's channel at each call, so a change of account
    // since the copy was opened is noticed.
    if (TRY(account.identify(grant.channel)).account_id != grant.account_id)
        return fail(AccountError::AccessDenied);
    return {};
}

Result<HttpsReply, AccountError> send_managed_request(Account& account, OfflineGrant const& grant, ServiceRequest const& request, std::string const& json)
{
    // Stands directly before the sending, so that no request about a grant goes out under another
    // account.
    TRY(require_account_of(account, grant));
    return account.send(request, json);
}

Result<ManagedLanInvite, AccountError> create_lan_invite(Account& account, SlotAccess const& access, std::string package, Bytes32 const& roster_key, Bytes32 const& installation_public_key)
{
    auto const& grant = access.grant;
    auto const grant_id = TRY(path_id(grant));
    // The package is compared with the hash in the grant before it is opened, so other contents
    // are refused whatever the key.
    if (to_hex(sha256(bytes_of(package))) != grant.package_sha256)
        return fail(invalid);
    auto const open = TRY_OR(open_desktop_roster_package(package, roster_key), invalid);
    // A package can match its hash and open well, yet it must also be about the competition of the
    // grant.
    if (open.roster.competition.id != grant.competition_id)
        return fail(invalid);

    LanInviteBody const body {
        .export_id = TRY(path_id(open.roster.export_id)),
        .roster_version = open.roster.competition.roster_version,
        .package_text = std::move(package),
        .transfer_code = encode_transfer_code(roster_key),
        .installation_public_key = encode_base64url(installation_public_key),
        .status_key = access.status_key,
        .grant_revision = grant.revision,
    };
    auto const reply = TRY(send_managed_request(account, grant, { Kind::LanInvite, grant_id }, json::write(body)));
    auto invite = TRY(read_lan_reply<ManagedLanInvite>(reply));
    // The code must decode to exactly 32 bytes, and the invitation must end after the grant was
    // issued and no later than the grant does. With a grant from 100 to 500, an end at 100 or 501
    // is refused, and 101 or 500 is accepted.
    if (!decode_base64url_as<Bytes32>(invite.code) || invite.expires_at <= grant.issued_at || invite.expires_at > grant.expires_at)
        return fail(AccountError::InvalidResponse);
    return invite;
}

Result<SignedOfflineDocument, AccountError> create_lan_permit(Account& account, SlotAccess const& access, DesktopRoster const& roster, Bytes32 const& installation_public_key, SignedOfflineDocument const& permit)
{
    auto const grant_id = TRY(path_id(access.grant));
    // Checked on the way out and again on the way back. This is about form only and says nothing
    // of the signature.
    if (!permit.is_well_formed())
        return fail(invalid);
    LanPermitBody const body {
        .export_id = TRY(path_id(roster.export_id)),
        .roster_version = roster.competition.roster_version,
        .installation_public_key = encode_base64url(installation_public_key),
        .lan_permit = permit,
        .status_key = access.status_key,
        .grant_revision = access.grant.revision,
    };
    auto const reply = TRY(send_managed_request(account, access.grant, { Kind::LanPermit, grant_id }, json::write(body)));
    auto next = TRY(read_lan_reply<ManagedLanPermitReply>(reply)).lan_permit;
    if (!next.is_well_formed())
        return fail(AccountError::InvalidResponse);
    return next;
}

Result<ScoreSyncPairing, AccountError> pair_score_sync(Account& account, OfflineGrant const& grant, DesktopRoster const& roster, JournalExchange const& exchange)
{
    auto const competition = TRY(path_id(grant.competition_id));
    auto const body = json::write(ScoreSyncPairBody { TRY(path_id(roster.export_id)) });
    // The request below goes straight to account.send, so the check that send_managed_request
    // would make is made here.
    TRY(require_account_of(account, grant));

    // Gathers a failed sending, a refusal and an unreadable reply into one result, so that the
    // account can be adjusted below before the error is returned.
    auto const pair = [&]() -> Result<ScoreCloudPairReply, AccountError> {
        auto const reply = TRY(account.send({ exchange.request_for_code, competition }, body));
        if (reply.status != 200)
            return fail(read_pairing_refusal(reply));
        return read_reply<ScoreCloudPairReply>(reply);
    };
    auto reply = pair();
    // When the service wants a new sign-in, the session is dropped. After any other error only the
    // view is forgotten and the session stays.
    if (!reply && reply.error() == AccountError::SignInRequired)
        account.forget_session();
    else if (!reply)
        account.forget_view();
    auto pairing = TRY(std::move(reply));
    if (!pairing.is_well_formed())
        return fail(AccountError::InvalidResponse);
    // The address follows the channel of the grant, so the token goes to the host of the channel
    // on which it was issued.
    return ScoreSyncPairing { "https://" + std::string(host_of(grant.channel)), std::move(pairing.token) };
}

Result<std::string, ManagedScoreFailure> exchange_managed_scores(Account& account, SlotAccess const& access, JournalExchange const& exchange, std::string journal)
{
    // Inside, TRY may return an AccountError, which the function itself cannot. It can run only
    // once, because it moves the journal away.
    auto const send = [&]() -> Result<HttpsReply, AccountError> {
        ServiceRequest const request { exchange.request_of_copy, TRY(path_id(access.grant)) };
        return send_managed_request(account, access.grant, request, add_grant(std::move(journal), access.status_key, access.grant.revision));
    };
    auto reply = send();
    // A reply that arrived, even a refusal, is left to read_managed_score_reply. Only a request
    // that brought none is translated here.
    if (!reply)
        return fail(score_failure_of(reply.error()));
    return read_managed_score_reply(std::move(*reply));
}

Result<json::Value, ManagedDrawFailure> send_managed_draw(Account& account, SlotAccess const& access, Uuid const& program, DrawAction action, json::Value::Object body)
{
    // emplace does not overwrite. A body that already has one of these keys is therefore refused
    // as Stale, and nothing is sent with a foreign key or revision.
    if (!body.emplace("statusKey", access.status_key).second || !body.emplace("grantRevision", access.grant.revision).second)
        return fail(ManagedDrawFailure { ManagedDrawFailure::Kind::Stale });
    // As with the marks, this keeps account errors apart from draw failures and runs once, since
    // the body is moved.
    auto const send = [&]() -> Result<HttpsReply, AccountError> {
        ServiceRequest const request { Kind::ManagedDraw, TRY(path_id(access.grant)), program, action };
        return send_managed_request(account, access.grant, request, json::write(json::Value(std::move(body))));
    };
    auto const reply = send();
    if (!reply)
        return fail(draw_failure_of(reply.error()));
    return read_managed_draw_reply(action, *reply);
}
