/*
 * Sends a journal to a web service as one POST request and reduces whatever goes wrong to a
 * CloudExchangeFailure. exchange_journal checks its input before anything is sent; a request
 * without a reply then goes through failure_of, and a status other than 200 through refusal_of,
 * which looks into the body only for a 409. Nothing is kept between calls, and nothing is sent a
 * second time here.
 */
#include "service/CloudExchange.h"

#include "json/Record.h"

namespace {

struct ConflictResponse {
    std::string code;

    static json::Table const fields;
};
constexpr json::Field conflict_response_fields[] {
    json::field<&ConflictResponse::code>("code"),
};
json::Table const ConflictResponse::fields { "ConflictResponse", json::open, conflict_response_fields };

CloudExchangeFailure failure_of(HttpsFailure failure)
{
    switch (failure) {
    case HttpsFailure::NotConnected:
        return CloudExchangeFailure::NotConnected;
    case HttpsFailure::Interrupted:
        return CloudExchangeFailure::Interrupted;
    default:
        return CloudExchangeFailure::Rejected;
    }
}

// The account's requests are stricter about a code, in read_conflict_code. Here it ends an exchange that would never succeed.
bool is_roster_stale(HttpsReply const& conflict)
{
    // A body that cannot be read as this record counts as not stale, so such a 409 ends up as
    // Rejected.
    auto const response = json::read<ConflictResponse>(conflict.body);
    return response && response->code == "score_cloud_roster_stale";
}

CloudExchangeFailure refusal_of(HttpsReply const& reply)
{
    switch (reply.status) {
    case 401:
    case 403:
    case 404:
    case 410:
        return CloudExchangeFailure::AccessEnded;
    case 408:
    case 425:
    case 429:
        return CloudExchangeFailure::Interrupted;
    case 409:
        return is_roster_stale(reply) ? CloudExchangeFailure::RosterStale : CloudExchangeFailure::Rejected;
    default:
        // Server errors count as an interruption, so 503 gives Interrupted, while 204, 302 or 418
        // give Rejected.
        return reply.status >= 500 && reply.status <= 599 ? CloudExchangeFailure::Interrupted : CloudExchangeFailure::Rejected;
    }
}

}

Result<std::string, CloudExchangeFailure> exchange_journal(HttpsClient const& https, std::string_view origin_text, std::string_view token, std::string_view path, std::string_view journal, std::stop_token stop, std::optional<std::uint16_t> stand_in_port)
{
    auto const origin = HttpsOrigin::parse(origin_text);
    // An empty journal, or one above 16 MiB (16 << 20 = 16777216 bytes), is refused here without a
    // request; one of exactly that size still goes out.
    if (!origin || !is_bearer_token(token) || journal.empty() || journal.size() > most_journal_bytes)
        return fail(CloudExchangeFailure::Rejected);

    HttpsRequest const request {
        .host = std::string(origin->host),
        .port = origin->port,
        .path = std::string(path),
        .is_post = true,
        .bearer_token = token,
        .json = journal,
        .most_reply_bytes = most_journal_bytes,
        .wants_reason = true,
        .stand_in_port = stand_in_port,
    };
    auto reply = https.send(request, std::move(stop));
    if (!reply)
        return fail(failure_of(reply.error()));
    if (reply->status != 200)
        return fail(refusal_of(*reply));
    return std::move(reply->body);
}
