#pragma once

#include "managed/OrganiserGates.h"

// An organiser who has given a program his key, and told it how to ask for a competition on loan.
//
// His documents are JSON objects under an Ed25519 signature, payload and signature in base64url. Each kind has keys of its own, so
// that none passes for another.

struct SigningKey {
    Bytes32 seed;

    Bytes32 public_key() const;
};

SignedOfflineDocument sign_document(SigningKey const&, OfflineGrant const&);
SignedOfflineDocument sign_document(SigningKey const&, StatusReceipt const&);
SignedOfflineDocument sign_document(SigningKey const&, LanPermit const&);
// Whatever the text is.
SignedOfflineDocument sign_text(SigningKey const&, std::string const&);

// Accepts what the owner of the key has signed, sends the requests that the shipped program never sends, and gives out codes for
// operators.
OrganiserGates accept_organiser(Bytes32 const& public_key);

// The bodies and answers of the requests, which the stand-in for the web service reads and writes as well.
template<>
struct json::TableOf<GrantApplication> {
    static Table const fields;
};
template<>
struct json::TableOf<GrantQuestion> {
    static Table const fields;
};
template<>
struct json::TableOf<InviteRedemption> {
    static Table const fields;
};
template<>
struct json::TableOf<IssuedGrant> {
    static Table const fields;
};
template<>
struct json::TableOf<IssuedHandoff> {
    static Table const fields;
};
template<>
struct json::TableOf<IssuedLanPermit> {
    static Table const fields;
};

struct RenewedGrant {
    SignedOfflineDocument grant;

    static json::Table const fields;
};

struct GrantState {
    SignedOfflineDocument receipt;

    static json::Table const fields;
};
