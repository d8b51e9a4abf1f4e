/*
 * Pins the exact JSON text of the draw messages and the behaviour of the sealed code that carries
 * a return request. Messages are checked by a round trip: a literal text is read into its type,
 * written again and compared as a string, so a renamed, reordered or omitted member shows up.
 * Return codes start from a request instead, go through write_return_code and
 * open_draw_lan_return_request, and are then altered in one way at a time to see what is refused.
 */
#include <gtest/gtest.h>

#include <fmt/format.h>

#include "base/Base64Url.h"
#include "coordination/DrawMessages.h"
#include "coordination/ReturnRequest.h"
#include "platform/Sealing.h"

// Other computers, seals and digests rely on every byte of these.
TEST(DrawMessages, HaveOneText)
{
    // Missing values are spelled out as null. A writer that left them out would change the text
    // and fail the comparison.
    std::string const proposal = R"({"expectedRevision":1,"minRiderGap":0,"minHorseGap":0,"schedule":null,"order":["a"],"seed":null})";
    std::string const item = R"({"performanceId":"a","position":1,"startNumber":null,"startsAt":null})";
    // This text goes through fmt, so its own braces are doubled. Texts inserted as arguments keep
    // single ones.
    std::string const list = fmt::format(R"({{"source":"manual","items":[{}],"importedRevision":null,"seed":null,"uniform":null,"finishesAt":null,"coreVersion":null}})", item);
    std::string const candidate = fmt::format(R"({{"programId":"p","commandId":"c","proposal":{},"items":[{}]}})", proposal, item);
    // The revision is 2^32 - 1, the largest unsigned 32-bit number, and must come back unchanged.
    std::string const cursor = R"({"coordinatorId":"l","revision":4294967295,"token":"t"})";
    std::string const proof = R"({"coordinatorId":"l","reserveId":"r","seedDigest":"s"})";

    for (auto const& text : {
             fmt::format(R"({{"kind":"preview","candidate":{}}})", candidate),
             fmt::format(R"({{"kind":"confirm","candidate":{},"leaseId":"l","reason":"из-за \"грозы\"\n"}})", candidate),
             std::string(R"({"kind":"release","programId":"p","leaseId":"l"})"),
             fmt::format(R"({{"kind":"pull_confirmed","programId":"p","known":{}}})", cursor),
             std::string(R"({"kind":"pull_confirmed","programId":"p","known":null})"),
             std::string(R"({"kind":"relay_proof"})"),
             fmt::format(R"({{"kind":"relay_activate","proof":{}}})", proof),
         })
        EXPECT_EQ(json::write(json::read<DrawLanRequest>(text).value()), text);
    for (auto const& response : {
             fmt::format(R"({{"kind":"preview","leaseId":"l","validForSeconds":300,"current":null,"proposed":{}}})", list),
             std::string(R"({"kind":"saved","revision":7})"),
             std::string(R"({"kind":"released"})"),
             fmt::format(R"({{"kind":"confirmed_snapshot","snapshot":{{"programId":"p","cursor":{},"proposal":{},"list":{}}}}})", cursor, proposal, list),
             std::string(R"({"kind":"confirmed_snapshot","snapshot":null})"),
             fmt::format(R"({{"kind":"relay_ready","proof":{}}})", proof),
         }) {
        auto const text = fmt::format(R"({{"status":"ok","response":{}}})", response);
        EXPECT_EQ(json::write(json::read<DrawLanReply>(text).value()), text);
    }
    std::string const rejected = R"({"status":"rejected","error":{"code":"draw_lan_busy","message":"Занято"}})";
    EXPECT_EQ(json::write(json::read<DrawLanReply>(rejected).value()), rejected);

    // Reading is looser than writing: outer spaces, another member order, an unknown member beside
    // relay_proof and a missing "known" are all accepted.
    EXPECT_TRUE(json::read<DrawLanRequest>(R"( {"note":1,"kind":"relay_proof"} )"));
    EXPECT_TRUE(json::read<DrawLanRequest>(R"({"programId":"p","kind":"pull_confirmed"})"));
    // In order: a kind in the wrong case, no kind, an unknown member beside release, a missing
    // leaseId, and text after the closing brace.
    for (auto const* refused : { R"({"kind":"Release","programId":"p","leaseId":"l"})", R"({"programId":"p","leaseId":"l"})",
             R"({"kind":"release","programId":"p","leaseId":"l","note":1})", R"({"kind":"release","programId":"p"})", R"({"kind":"relay_proof"}x)" })
        EXPECT_FALSE(json::read<DrawLanRequest>(refused)) << refused;
}

TEST(ReturnRequest, OpensOnlyAsTheCodeThatWasMade)
{
    Bytes32 const key { 1 };
    ReturnRequest const request { { 2 }, { "line", "reserve", "seed" }, "0a000000-0000-4000-8000-000000000001" };
    auto const code = write_return_code(key, request).value();
    // A leading space, a line break after 76 characters and a newline at the end must not matter.
    EXPECT_EQ(json::write(open_draw_lan_return_request(key, " " + code.substr(0, 76) + "\r\n" + code.substr(76) + "\n").value()), json::write(request));

    auto in_capitals = request;
    // The seal is right in this one, so only the spelling of the identifier, 0A instead of 0a, can
    // get it refused.
    in_capitals.request_id[1] = 'A';
    auto changed = code;
    // Picking between A and B guarantees a different character whatever stood there. Index 20 lies
    // behind the five characters of the prefix.
    changed[20] = changed[20] == 'A' ? 'B' : 'A';
    auto const text = json::write(request);
    // Prefix, key and text are the right ones; only the label given to seal_record differs.
    auto const of_another_kind = "TVR1." + encode_base64url(seal_record(key, bytes_of("trevalon.desktop-draw-lan-return-request:2"), bytes_of(text)).value());
    // One code is filled up to exactly 1025 characters. Each refusal must give the same error,
    // whatever its cause.
    for (auto const& refused : { std::string("TVR1"), "tvr1." + code.substr(5), code + "=", changed, code + std::string(1025 - code.size(), 'A'), write_return_code(key, in_capitals).value(), of_another_kind })
        EXPECT_EQ(open_draw_lan_return_request(key, refused).error(),
            WorkspaceError(ErrorCode::draw_lan_conflict, "Не удалось открыть запрос. Скопируйте код с основного компьютера, где открыт тот же состав."));
    EXPECT_FALSE(open_draw_lan_return_request({ 3 }, code));
}
