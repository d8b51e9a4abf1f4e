#pragma once

#include <functional>

#include "managed/OperatorCode.h"
#include "managed/SignedDocuments.h"
#include "service/Account.h"

// What only the organiser can allow. No organiser has given this program his keys, nor told it how to ask for a competition on
// loan: it accepts no signed document, and sends none of these requests. Another program, such as one for tests, may put
// functions of its own in the place of these.

constexpr auto refuse_signed_document = [](auto const&...) { return std::nullopt; };
constexpr auto unavailable_service_call = [](auto const&...) { return fail(AccountError::Unavailable); };

// A question about a grant. The key shows that it comes from the grant's copy, the nonce that the answer is to this question.
struct GrantQuestion {
    Channel channel {};
    Uuid grant_id;
    std::string status_key;
    std::string nonce;
};

struct GrantApplication {
    Uuid competition_id;
    std::string installation_id;
    Uuid request_id; // the same when the request is repeated
    std::string status_key; // of the copy to be
};

struct InviteRedemption {
    std::string code;
    std::string installation_id;
    std::string installation_public_key;
    Uuid request_id;
    std::string status_key;
};

struct IssuedGrant {
    SignedOfflineDocument grant;
    std::string package_text;
    std::string transfer_code;
};

struct IssuedHandoff {
    SignedOfflineDocument grant; // of the successor
    SignedOfflineDocument receipt; // of the earlier grant
};

struct IssuedLanPermit : IssuedGrant {
    SignedOfflineDocument lan_permit;
};

struct OrganiserGates {
    template<typename Document>
    using Verifier = std::function<std::optional<Document>(Channel, SignedOfflineDocument const&)>;
    template<typename Answer, typename... Inputs>
    using Request = std::function<Result<Answer, AccountError>(Inputs...)>;

    // Whether there is an organiser to ask at all. Where there is none, nothing is prepared for him either.
    bool is_known { false };

    Verifier<OfflineGrant> verify_grant = refuse_signed_document;
    Verifier<StatusReceipt> verify_receipt = refuse_signed_document;
    Verifier<LanPermit> verify_lan_permit = refuse_signed_document;

    // In the name of the account that is signed in.
    Request<IssuedGrant, Account const&, GrantApplication const&> issue_grant = unavailable_service_call;
    Request<SignedOfflineDocument, Account const&, GrantQuestion const&> renew_grant = unavailable_service_call;
    Request<IssuedHandoff, Account const&, GrantQuestion const&> hand_grant_off = unavailable_service_call;
    Request<IssuedLanPermit, Account const&, InviteRedemption const&> redeem_lan_invite = unavailable_service_call;
    // By nobody's name, also while nobody is signed in.
    Request<SignedOfflineDocument, WebService const&, GrantQuestion const&> ask_grant_status = unavailable_service_call;

    // A fresh code for an operator, of random symbols.
    Request<OperatorCode> make_operator_code = unavailable_service_call;
};
