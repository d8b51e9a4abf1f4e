#pragma once

#include "service/WebService.h"

// What a copy on loan says to the web service, what it hears, and what a refusal means for it. Every value that gives a right
// (keys, codes, tokens) is 32 bytes in base64url.

// A text that the service has signed. Who relies on it checks the signature.
struct SignedOfflineDocument {
    std::string payload;
    std::string signature;

    // Whether both are of the form and size that they can have.
    bool is_well_formed() const;

    bool operator==(SignedOfflineDocument const&) const = default;
    static json::Table const fields;
};

struct ScoreSyncPairBody {
    Uuid export_id;

    static json::Table const fields;
};

struct ScoreCloudPairReply {
    std::string token;
    std::string expires_at;

    bool is_well_formed() const;

    static json::Table const fields;
};

struct LanInviteBody {
    Uuid export_id;
    std::string roster_version;
    std::string package_text;
    std::string transfer_code;
    std::string installation_public_key;
    std::string status_key;
    std::uint32_t grant_revision;

    static json::Table const fields;
};

struct ManagedLanInvite {
    std::string code;
    std::uint64_t expires_at;
    SignedOfflineDocument lan_permit;

    static json::Table const fields;
};

struct LanPermitBody {
    Uuid export_id;
    std::string roster_version;
    std::string installation_public_key;
    SignedOfflineDocument lan_permit;
    std::string status_key;
    std::uint32_t grant_revision;

    static json::Table const fields;
};

struct ManagedLanPermitReply {
    SignedOfflineDocument lan_permit;

    static json::Table const fields;
};

// The body of a managed exchange of marks, protocols or start orders: the object of what is exchanged, which must not be
// empty, and behind its members what proves the right to do so.
std::string add_grant(std::string object, std::string_view status_key, std::uint32_t grant_revision);

// What a LAN invitation or permit, or the pairing for the exchange of marks, was refused for. A pairing that answers
// SignInRequired has ended the session.
AccountError read_lan_refusal(HttpsReply const&);
AccountError read_pairing_refusal(HttpsReply const&);

enum class ManagedScoreFailure : std::uint8_t {
    Denied, // the right has ended
    Stale, // the roster or the competition has changed on the service
    Unavailable,
    Invalid,
    UpgradeRequired, // of this program
};

struct ManagedDrawFailure {
    enum class Kind : std::uint8_t {
        Denied,
        RosterConflict, // the copy no longer matches the service
        Unavailable,
        Stale,
        UpgradeRequired,
        ServiceCode,
    };

    Kind kind;
    std::string service_code {}; // why the service does not take the start order

    bool operator==(ManagedDrawFailure const&) const = default;
};

// The body of the reply, not looked into.
Result<std::string, ManagedScoreFailure> read_managed_score_reply(HttpsReply);

// The object that the service answers, or null for a release.
Result<json::Value, ManagedDrawFailure> read_managed_draw_reply(DrawAction, HttpsReply const&);

// The same failure in the terms of those who sent a request through the account.
ManagedScoreFailure score_failure_of(AccountError);
ManagedDrawFailure draw_failure_of(AccountError);
