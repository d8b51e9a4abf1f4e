/*
 * Ties the records that the computers exchange to their names in JSON, which is what lets
 * json::write and json::read turn them into text and back. A record with fields has an array of
 * them and a table made from it, while requests, responses and replies are variants that a tag
 * tells apart. The tables build on each other: a reply holds an answer, the answer a response, and
 * the response may hold a snapshot with its cursor.
 */
#include "coordination/DrawMessages.h"

// The digest in leases and receipts is taken of this record's JSON. With another name here, a
// command sent again would no longer match its receipt.
static constexpr json::Field candidate_fields[] {
    json::field<&LanDrawCandidate::program_id>("programId"),
    json::field<&LanDrawCandidate::command_id>("commandId"),
    json::field<&LanDrawCandidate::proposal>("proposal"),
    json::field<&LanDrawCandidate::items>("items"),
};
json::Table const LanDrawCandidate::fields { "LanDrawCandidate", json::closed, candidate_fields };

// Two cursors are equal only when all three parts are, so none can be left out. The client also
// learns the coordinator's line from coordinatorId.
static constexpr json::Field cursor_fields[] {
    json::field<&LanDrawCursor::coordinator_id>("coordinatorId"),
    json::field<&LanDrawCursor::revision>("revision"),
    json::field<&LanDrawCursor::token>("token"),
};
json::Table const LanDrawCursor::fields { "LanDrawCursor", json::closed, cursor_fields };

// The program stands beside the cursor, because a cursor names a coordinator, a revision and a
// token but no program.
static constexpr json::Field snapshot_fields[] {
    json::field<&LanDrawSnapshot::program_id>("programId"),
    json::field<&LanDrawSnapshot::cursor>("cursor"),
    json::field<&LanDrawSnapshot::proposal>("proposal"),
    json::field<&LanDrawSnapshot::list>("list"),
};
json::Table const LanDrawSnapshot::fields { "LanDrawSnapshot", json::closed, snapshot_fields };

static constexpr json::Field preview_request_fields[] {
    json::field<&DrawLanRequest::Preview::candidate>("candidate"),
};
// The table bears the name of the whole request and not of this alternative, as do the tables of
// the other requests.
json::Table const DrawLanRequest::Preview::fields { "DrawLanRequest", json::closed, preview_request_fields };

// The whole candidate is sent again beside the lease id: the coordinator checks it against the
// digest kept with the lease and makes the order anew from it.
static constexpr json::Field confirm_request_fields[] {
    json::field<&DrawLanRequest::Confirm::candidate>("candidate"),
    json::field<&DrawLanRequest::Confirm::lease_id>("leaseId"),
    json::field<&DrawLanRequest::Confirm::reason>("reason"),
};
json::Table const DrawLanRequest::Confirm::fields { "DrawLanRequest", json::closed, confirm_request_fields };

// The order itself isn't needed to give up a lease; the program and the lease id are enough to
// find it.
static constexpr json::Field release_request_fields[] {
    json::field<&DrawLanRequest::Release::program_id>("programId"),
    json::field<&DrawLanRequest::Release::lease_id>("leaseId"),
};
json::Table const DrawLanRequest::Release::fields { "DrawLanRequest", json::closed, release_request_fields };

// A computer that has no confirmed order yet sends no known cursor. When it sends one and gets an
// empty snapshot, note_line takes the coordinator's id from this cursor.
static constexpr json::Field pull_request_fields[] {
    json::field<&DrawLanRequest::PullConfirmed::program_id>("programId"),
    json::field<&DrawLanRequest::PullConfirmed::known>("known"),
};
json::Table const DrawLanRequest::PullConfirmed::fields { "DrawLanRequest", json::closed, pull_request_fields };

// The proof is the same kind of record that a relay_ready response carries.
static constexpr json::Field activate_request_fields[] {
    json::field<&DrawLanRequest::RelayActivate::proof>("proof"),
};
json::Table const DrawLanRequest::RelayActivate::fields { "DrawLanRequest", json::closed, activate_request_fields };

// RelayProof has no fields and therefore no table; its tag is the whole message. A new alternative
// of kind needs its own line here to have a tag.
static constexpr json::Variant request_variants[] {
    json::variant<&DrawLanRequest::kind, DrawLanRequest::Preview>("preview"),
    json::variant<&DrawLanRequest::kind, DrawLanRequest::Confirm>("confirm"),
    json::variant<&DrawLanRequest::kind, DrawLanRequest::Release>("release"),
    json::variant<&DrawLanRequest::kind, DrawLanRequest::PullConfirmed>("pull_confirmed"),
    json::variant<&DrawLanRequest::kind, DrawLanRequest::RelayProof>("relay_proof"),
    json::variant<&DrawLanRequest::kind, DrawLanRequest::RelayActivate>("relay_activate"),
};
json::Variants const DrawLanRequest::variants { "DrawLanRequest", "kind", request_variants };

// validForSeconds is the time left and not a moment, so the clocks of the two computers needn't
// agree. A repeated preview of the same lease gives what remains of it.
static constexpr json::Field preview_response_fields[] {
    json::field<&LanDrawResponse::Preview::lease_id>("leaseId"),
    json::field<&LanDrawResponse::Preview::valid_for_seconds>("validForSeconds"),
    json::field<&LanDrawResponse::Preview::current>("current"),
    json::field<&LanDrawResponse::Preview::proposed>("proposed"),
};
json::Table const LanDrawResponse::Preview::fields { "LanDrawResponse", json::closed, preview_response_fields };

// The number is the coordinator's count. The same order may have another revision on the computer
// that sent it.
static constexpr json::Field saved_response_fields[] {
    json::field<&LanDrawResponse::Saved::revision>("revision"),
};
json::Table const LanDrawResponse::Saved::fields { "LanDrawResponse", json::closed, saved_response_fields };

// An empty snapshot is still a full answer, and the client notes the time of asking for it too.
static constexpr json::Field confirmed_response_fields[] {
    json::field<&LanDrawResponse::ConfirmedSnapshot::snapshot>("snapshot"),
};
json::Table const LanDrawResponse::ConfirmedSnapshot::fields { "LanDrawResponse", json::closed, confirmed_response_fields };

static constexpr json::Field relay_response_fields[] {
    json::field<&LanDrawResponse::RelayReady::proof>("proof"),
};
json::Table const LanDrawResponse::RelayReady::fields { "LanDrawResponse", json::closed, relay_response_fields };

// The tag doesn't follow from that of the request: a preview is answered with saved when its
// command already has a receipt.
static constexpr json::Variant response_variants[] {
    json::variant<&LanDrawResponse::kind, LanDrawResponse::Preview>("preview"),
    json::variant<&LanDrawResponse::kind, LanDrawResponse::Saved>("saved"),
    json::variant<&LanDrawResponse::kind, LanDrawResponse::Released>("released"),
    json::variant<&LanDrawResponse::kind, LanDrawResponse::ConfirmedSnapshot>("confirmed_snapshot"),
    json::variant<&LanDrawResponse::kind, LanDrawResponse::RelayReady>("relay_ready"),
};
json::Variants const LanDrawResponse::variants { "LanDrawResponse", "kind", response_variants };

// The response is a field of its own, so its kind lies one level below the status of the reply.
static constexpr json::Field ok_fields[] {
    json::field<&DrawLanAnswer::response>("response"),
};
json::Table const DrawLanAnswer::fields { "Reply", json::closed, ok_fields };

// The coordinator's error travels as a record, and DrawLanClient::send returns it as its own
// failure. Its caller therefore handles a busy coordinator by the same error code as a busy
// client.
static constexpr json::Field rejected_fields[] {
    json::field<&DrawLanRejection::error>("error"),
};
json::Table const DrawLanRejection::fields { "Reply", json::closed, rejected_fields };

// Tells whether the request was answered or turned down. Both count as a sign of life from the
// coordinator.
static constexpr json::Variant reply_variants[] {
    json::variant<&DrawLanReply::status, DrawLanAnswer>("ok"),
    json::variant<&DrawLanReply::status, DrawLanRejection>("rejected"),
};
json::Variants const DrawLanReply::variants { "Reply", "status", reply_variants };
