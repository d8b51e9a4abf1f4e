/*
 * Plays the organiser for tests: it signs documents with a test key and supplies the gates through
 * which the program checks such documents and asks the service for them. Signing writes a document
 * as JSON, signs those bytes with Ed25519 and encodes both in base64url; the verifiers undo this
 * in reverse and accept a document only for the expected channel. The gates that talk to the
 * service write their question as JSON, send it through the account or the web service and read
 * the typed answer. Field tables tie the JSON keys to the members for both directions.
 */
#include "support/OrganiserKey.h"

#include <openssl/evp.h>

#include "base/Base64Url.h"
#include "platform/Random.h"
#include "platform/Signature.h"

// A Handoff stands in JSON as its number, not as a name.
template<>
struct json::Type<Handoff> {
    static Result<> read(Node const& node, Handoff& value)
    {
        value = static_cast<Handoff>(TRY(read_unsigned(node, 2)));
        return {};
    }
    static void write(std::string& out, Handoff value) { write_number(out, static_cast<std::uint64_t>(value)); }
};

// These three specialisations must be declared before anything reads or writes the types. Their
// tables are defined further down, after the field arrays that they point to.
template<>
struct json::TableOf<OfflineGrant> {
    static Table const fields;
};
template<>
struct json::TableOf<StatusReceipt> {
    static Table const fields;
};
template<>
struct json::TableOf<LanPermit> {
    static Table const fields;
};

namespace {

constexpr json::Field grant_fields[] {
    json::field<&OfflineGrant::grant_id>("grantId"),
    json::field<&OfflineGrant::account_id>("accountId"),
    json::field<&OfflineGrant::installation_id>("installationId"),
    json::field<&OfflineGrant::workspace_id>("workspaceId"),
    json::field<&OfflineGrant::competition_id>("competitionId"),
    json::field<&OfflineGrant::package_sha256>("packageSha256"),
    json::field<&OfflineGrant::issued_at>("issuedAt"),
    json::field<&OfflineGrant::expires_at>("expiresAt"),
    json::field<&OfflineGrant::revision>("revision"),
    json::field<&OfflineGrant::channel>("channel"),
};

constexpr json::Field receipt_fields[] {
    json::field<&StatusReceipt::grant_id>("grantId"),
    json::field<&StatusReceipt::nonce>("nonce"),
    json::field<&StatusReceipt::issued_at>("issuedAt"),
    json::field<&StatusReceipt::revision>("revision"),
    json::field<&StatusReceipt::channel>("channel"),
    json::field<&StatusReceipt::handoff>("handoff"),
};

// A permit has the keys of its grant beside its own.
template<auto member>
constexpr json::Field of_grant(std::string_view key)
{
    auto field = json::field<member>(key);
    // The accessor from json::field expects a pointer to an OfflineGrant, but the permit's table
    // passes a LanPermit. This one goes through the permit's grant first; the rest of the field
    // stays as it was.
    field.member = [](void* permit) -> void* { return &(static_cast<LanPermit*>(permit)->grant.*member); };
    return field;
}

// The JSON is flat: "role" stands beside "grantId" and the others, with no nested grant. A key
// added to grant_fields needs a line here too if permits are to carry it.
constexpr json::Field permit_fields[] {
    of_grant<&OfflineGrant::grant_id>("grantId"),
    of_grant<&OfflineGrant::account_id>("accountId"),
    of_grant<&OfflineGrant::installation_id>("installationId"),
    of_grant<&OfflineGrant::workspace_id>("workspaceId"),
    of_grant<&OfflineGrant::competition_id>("competitionId"),
    of_grant<&OfflineGrant::package_sha256>("packageSha256"),
    of_grant<&OfflineGrant::issued_at>("issuedAt"),
    of_grant<&OfflineGrant::expires_at>("expiresAt"),
    of_grant<&OfflineGrant::revision>("revision"),
    of_grant<&OfflineGrant::channel>("channel"),
    json::field<&LanPermit::role>("role"),
};

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Context = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

// Ed25519 hashes the message itself, so no digest is named and the message is passed in one call.
// OpenSSL reports failure as zero or a negative number, hence the comparisons with 1.
bool is_signed_by(Bytes32 const& public_key, ByteView message, ByteView signature)
{
    Key const key { EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, public_key.data(), public_key.size()), EVP_PKEY_free };
    Context const context { EVP_MD_CTX_new(), EVP_MD_CTX_free };
    return EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1
        && EVP_DigestVerify(context.get(), signature.data(), signature.size(), message.data(), message.size()) == 1;
}

// A permit keeps its channel in its grant. This overload is preferred to the generic one below
// because it is not a template.
Channel channel_of(LanPermit const& permit) { return permit.grant.channel; }
Channel channel_of(auto const& document) { return document.channel; }

template<typename Document>
auto verifier_of(Bytes32 const& public_key)
{
    // The key is captured by value, since the gate outlives the call that made it. Every reason to
    // refuse gives the same empty result.
    return [public_key](Channel channel, SignedOfflineDocument const& document) -> std::optional<Document> {
        auto const payload = decode_base64url(document.payload);
        auto const signature = decode_base64url(document.signature);
        // The signature covers the decoded bytes, not their base64url text. Both decodings are
        // tested before they are used, and a payload that does not start with a brace is refused
        // before any key is involved.
        if (!payload || !text_of(*payload).starts_with('{') || !signature || !is_signed_by(public_key, *payload, *signature))
            return {};
        // Parsed only once the signature holds.
        auto read = json::read<Document>(text_of(*payload));
        // A properly signed document of another channel is refused as well.
        return read && channel_of(*read) == channel ? std::optional(std::move(*read)) : std::nullopt;
    };
}

// A failure to send is passed on as it is. Any status but 200, even another 2xx, is read as a
// refusal, and only a 200 is parsed as the answer.
template<typename Answer>
Result<Answer, AccountError> read_answer(Result<HttpsReply, AccountError> const& sent)
{
    auto const& reply = TRY(sent);
    if (reply.status != 200)
        return fail(read_lan_refusal(reply));
    return read_reply<Answer>(reply);
}

// The competition is not among the keys, because issue_grant passes its id beside the body, in the
// request.
constexpr json::Field application_fields[] {
    json::field<&GrantApplication::installation_id>("installationId"),
    json::field<&GrantApplication::request_id>("requestId"),
    json::field<&GrantApplication::status_key>("statusKey"),
};

// The grant's id and channel are likewise left out of the body; the gates pass the id in the
// request, and ask_grant_status the channel too.
constexpr json::Field question_fields[] {
    json::field<&GrantQuestion::status_key>("statusKey"),
    json::field<&GrantQuestion::nonce>("nonce"),
};

// Here the invite code itself is in the body, and redeem_lan_invite sends its request without an
// id.
constexpr json::Field redemption_fields[] {
    json::field<&InviteRedemption::code>("code"),
    json::field<&InviteRedemption::installation_id>("installationId"),
    json::field<&InviteRedemption::installation_public_key>("installationPublicKey"),
    json::field<&InviteRedemption::request_id>("requestId"),
    json::field<&InviteRedemption::status_key>("statusKey"),
};

constexpr json::Field issued_fields[] {
    json::field<&IssuedGrant::grant>("grant"),
    json::field<&IssuedGrant::package_text>("packageText"),
    json::field<&IssuedGrant::transfer_code>("transferCode"),
};

constexpr json::Field handoff_fields[] {
    json::field<&IssuedHandoff::grant>("grant"),
    json::field<&IssuedHandoff::receipt>("receipt"),
};

constexpr json::Field issued_permit_fields[] {
    json::field<&IssuedLanPermit::grant>("grant"),
    json::field<&IssuedLanPermit::lan_permit>("lanPermit"),
    json::field<&IssuedLanPermit::package_text>("packageText"),
    json::field<&IssuedLanPermit::transfer_code>("transferCode"),
};

// This answer and GrantState each wrap a single document, which the gates take out before they
// return.
constexpr json::Field renewed_fields[] {
    json::field<&RenewedGrant::grant>("grant"),
};

constexpr json::Field state_fields[] {
    json::field<&GrantState::receipt>("receipt"),
};

}

// Defined outside the unnamed namespace, as members declared elsewhere must be. A table and its
// array have to list members of the same type, since the accessors cast from void*.
json::Table const json::TableOf<OfflineGrant>::fields { "OfflineGrant", json::closed, grant_fields };
json::Table const json::TableOf<StatusReceipt>::fields { "StatusReceipt", json::closed, receipt_fields };
json::Table const json::TableOf<LanPermit>::fields { "LanPermit", json::closed, permit_fields };
json::Table const json::TableOf<GrantApplication>::fields { "GrantApplication", json::closed, application_fields };
json::Table const json::TableOf<GrantQuestion>::fields { "GrantQuestion", json::closed, question_fields };
json::Table const json::TableOf<InviteRedemption>::fields { "InviteRedemption", json::closed, redemption_fields };
json::Table const json::TableOf<IssuedGrant>::fields { "IssuedGrant", json::closed, issued_fields };
json::Table const json::TableOf<IssuedHandoff>::fields { "IssuedHandoff", json::closed, handoff_fields };
json::Table const json::TableOf<IssuedLanPermit>::fields { "IssuedLanPermit", json::closed, issued_permit_fields };
json::Table const RenewedGrant::fields { "RenewedGrant", json::closed, renewed_fields };
json::Table const GrantState::fields { "GrantState", json::closed, state_fields };

Bytes32 SigningKey::public_key() const
{
    // Derived from the seed each time, so it matches what sign_text signs with and can be handed
    // to accept_organiser.
    return signing_public_key(seed).value();
}

// Signs any text as it stands, without checking that it is a document, so a test can also sign
// something that the verifiers must refuse.
SignedOfflineDocument sign_text(SigningKey const& owner, std::string const& text)
{
    auto const payload = bytes_of(text);
    Key const key { EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, owner.seed.data(), owner.seed.size()), EVP_PKEY_free };
    Context const context { EVP_MD_CTX_new(), EVP_MD_CTX_free };
    std::array<std::uint8_t, 64> signature {};
    // Goes in as the room available and comes back as the length written; an Ed25519 signature has
    // exactly 64 bytes.
    auto size = signature.size();
    if (EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1
        || EVP_DigestSign(context.get(), signature.data(), &size, payload.data(), payload.size()) != 1)
        std::abort();
    return { encode_base64url(payload), encode_base64url(signature) };
}

// The JSON written here is carried along as the payload, so a verifier checks these very bytes and
// never has to write the document again.
SignedOfflineDocument sign_document(SigningKey const& key, OfflineGrant const& grant)
{
    return sign_text(key, json::write(grant));
}

SignedOfflineDocument sign_document(SigningKey const& key, StatusReceipt const& receipt)
{
    return sign_text(key, json::write(receipt));
}

SignedOfflineDocument sign_document(SigningKey const& key, LanPermit const& permit)
{
    return sign_text(key, json::write(permit));
}

// Pass the public key of the SigningKey that signs the test's documents; those signed by any other
// key are refused by all three verifiers.
OrganiserGates accept_organiser(Bytes32 const& public_key)
{
    using Kind = ServiceRequest::Kind;
    using Document = Result<SignedOfflineDocument, AccountError>;

    return {
        .is_known = true,
        .verify_grant = verifier_of<OfflineGrant>(public_key),
        .verify_receipt = verifier_of<StatusReceipt>(public_key),
        .verify_lan_permit = verifier_of<LanPermit>(public_key),
        .issue_grant = [](Account const& account, GrantApplication const& application) { return read_answer<IssuedGrant>(account.send({ Kind::OfflineGrantIssue, application.competition_id }, json::write(application))); },
        .renew_grant = [](Account const& account, GrantQuestion const& question) -> Document {
            return TRY(read_answer<RenewedGrant>(account.send({ Kind::OfflineGrantRenew, question.grant_id }, json::write(question)))).grant;
        },
        .hand_grant_off = [](Account const& account, GrantQuestion const& question) { return read_answer<IssuedHandoff>(account.send({ Kind::OfflineGrantHandoff, question.grant_id }, json::write(question))); },
        .redeem_lan_invite = [](Account const& account, InviteRedemption const& redemption) { return read_answer<IssuedLanPermit>(account.send({ Kind::LanInviteRedeem }, json::write(redemption))); },
        .ask_grant_status = [](WebService const& service, GrantQuestion const& question) -> Document {
            // Asked through the web service without an account, so the channel must be given
            // explicitly.
            return TRY(read_answer<GrantState>(service.send(question.channel, { Kind::OfflineGrantStatus, question.grant_id }, {}, json::write(question)))).receipt;
        },
        .make_operator_code = []() -> Result<OperatorCode, AccountError> {
            OperatorCode code;
            TRY_OR(fill_with_random_bytes({ reinterpret_cast<std::uint8_t*>(code.symbols.data()), code.symbols.size() }), AccountError::Unavailable);
            // The low five bits of a random byte pick one of 32 symbols: 197 & 31 is 5. As 256 is
            // a multiple of 32, each index is equally likely. The alphabet must have at least 32
            // symbols.
            for (auto& symbol : code.symbols)
                symbol = OperatorCode::alphabet[symbol & 31];
            return code;
        },
    };
}
