#pragma once

#include "managed/InstallationSecret.h"
#include "managed/SignedDocuments.h"
#include "managed/TrustedClock.h"

// What this installation knows of the competitions that the organiser has lent it. It never holds an operator's code, only what
// the right code opens.

// An operator whose code is accepted here, at most one for each account.
struct Operator {
    Channel channel {};
    std::string account_id;
    CodeEnvelope verifier;

    static Result<Operator> make(InstallationSecret const&, Channel, std::string account_id, OperatorCode const&);
    bool has_code(InstallationSecret const&, OperatorCode const&) const;

    bool operator==(Operator const&) const = default;
    static json::Table const fields;
};

// A copy of a competition on loan. The slot's id is the name of its folder.
struct ManagedSlot {
    std::string id;
    Channel channel {};
    SignedOfflineDocument grant;
    std::optional<SignedOfflineDocument> receipt; // the latest about this grant
    std::vector<SignedOfflineDocument> transfers; // the receipts with which earlier grants went to another account, oldest first
    std::string status_key; // shows the organiser that the question comes from this copy
    CodeEnvelope wrapped_roster;

    // The code that opens the roster, for an operator who has the code of the copy.
    Result<> wrap_roster_key(InstallationSecret const&, OperatorCode const&, OfflineGrant const&, Bytes32 const& roster_key);
    Result<Bytes32> unwrap_roster_key(InstallationSecret const&, OperatorCode const&, OfflineGrant const&) const;

    bool operator==(ManagedSlot const&) const = default;
    static json::Table const fields;
};

struct AuthorizationState {
    ClockState clock;
    std::vector<Operator> operators;
    std::vector<ManagedSlot> workspaces;
    CodeAttempts attempts;

    bool operator==(AuthorizationState const&) const = default;
    static json::Table const fields;
};
