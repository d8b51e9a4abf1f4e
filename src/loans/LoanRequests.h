#pragma once

#include "exchange/JournalExchange.h"
#include "managed/SlotAccess.h"

// What a copy says to the web service in the name of its account, which must be the one that is signed in. The caller holds the
// account's lock and nothing of the copy: an answer may take long, and the copy may be another then.

// AccessDenied unless the account that is signed in is the grant's, with its second factor passed.
Result<void, AccountError> require_account_of(Account&, OfflineGrant const&);

// Sends a request about the grant. A refusal of the service is an answer.
Result<HttpsReply, AccountError> send_managed_request(Account&, OfflineGrant const&, ServiceRequest const&, std::string const& json);

// Invites another computer of the office. The package must be the one of the grant, and open with its key.
Result<ManagedLanInvite, AccountError> create_lan_invite(Account&, SlotAccess const&, std::string package, Bytes32 const& roster_key, Bytes32 const& installation_public_key);

// A fresh permit in place of one whose grant has changed. Nobody has checked its signature yet.
Result<SignedOfflineDocument, AccountError> create_lan_permit(Account&, SlotAccess const&, DesktopRoster const&, Bytes32 const& installation_public_key, SignedOfflineDocument const& permit);

// Where an operator's exchange of marks goes, and with what right.
struct ScoreSyncPairing {
    std::string service_url;
    std::string token;
};
Result<ScoreSyncPairing, AccountError> pair_score_sync(Account&, OfflineGrant const&, DesktopRoster const&, JournalExchange const&);

// The journal is the JSON object that an exchange of marks sends. The answer is the body of the reply, which nobody has read yet.
Result<std::string, ManagedScoreFailure> exchange_managed_scores(Account&, SlotAccess const&, JournalExchange const&, std::string journal);

// Adds to the body what proves the right. A release answers null, everything else an object.
Result<json::Value, ManagedDrawFailure> send_managed_draw(Account&, SlotAccess const&, Uuid const& program, DrawAction, json::Value::Object body);
