/*
 * Turns a request into a code that can be copied, and back. Writing goes from JSON to the sealed
 * record, base64url and the prefix; opening undoes these in reverse and needs the same key and
 * binding.
 */
#include "coordination/ReturnRequest.h"

#include "base/Base64Url.h"
#include "base/Text.h"
#include "base/Uuid.h"
#include "platform/Sealing.h"

static constexpr std::string_view code_prefix = "TVR1.";
static constexpr std::size_t longest_code = 1024;
static constexpr std::string_view binding = "trevalon.desktop-draw-lan-return-request:1";

static constexpr json::Field return_request_fields[] {
    json::field<&ReturnRequest::package_digest>("packageDigest"),
    json::field<&ReturnRequest::proof>("proof"),
    json::field<&ReturnRequest::request_id>("requestId"),
};
json::Table const ReturnRequest::fields { "ReturnRequest", json::closed, return_request_fields };

Result<std::string> write_return_code(Bytes32 const& competition_key, ReturnRequest const& request)
{
    auto const text = json::write(request);
    return std::string(code_prefix) + encode_base64url(TRY(seal_record(competition_key, bytes_of(binding), bytes_of(text))));
}

Result<ReturnRequest> open_draw_lan_return_request(Bytes32 const& competition_key, std::string_view copied)
{
    // One answer for whatever is wrong with the code, so the operator reads the same advice each
    // time.
    auto const refusal = draw_lan_conflict("Не удалось открыть запрос. Скопируйте код с основного компьютера, где открыт тот же состав.");
    auto const code = remove_white_space(copied);
    // The length is checked before anything is decoded, and after white space is gone, so line
    // breaks from copying don't use it up. Of 1024 characters the prefix takes 5 and leaves 1019.
    if (code.size() > longest_code || !code.starts_with(code_prefix))
        return fail(refusal);
    auto const sealed = decode_base64url(std::string_view(code).substr(code_prefix.size()));
    if (!sealed)
        return fail(refusal);
    auto const text = TRY_OR(open_sealed_record(competition_key, bytes_of(binding), *sealed), refusal);
    auto request = TRY_OR(json::read<ReturnRequest>(text_of(text)), refusal);
    if (!Uuid::parse_canonical(request.request_id))
        return fail(refusal);
    return request;
}
