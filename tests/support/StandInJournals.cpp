/*
 * Collects the operations that programs post and answers each post with all that are known for the
 * roster, the sender's own included. The constructor puts the same exchange behind the paths for
 * copies on loan and those for ordinary programs, which first obtain the shared code by pairing.
 * Marks and protocols have separate paths and separate lists.
 */
#include "support/StandInJournals.h"

#include <algorithm>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "service/LoanRecords.h"

StandInJournals::StandInJournals(StandInService& service)
{
    for (bool const is_of_protocols : { false, true }) {
        auto const answer = [=, this](StandInService::Request const& request, std::vector<std::string> const&) { return exchange(request, is_of_protocols); };
        std::string const end = is_of_protocols ? "/jumping/exchange" : "/exchange";
        service.on("POST", "/api/v1/desktop-score-sync/managed/*" + end, answer);
        service.on("POST", is_of_protocols ? "/api/v1/competitions/*/score-sync/jumping/pair" : "/api/v1/competitions/*/score-sync", [](auto const&, auto const&) -> StandInService::Reply {
            return { 200, json::write(ScoreCloudPairReply { code, "2099-01-01T00:00:00Z" }) };
        });
        service.on(
            "POST", "/api/v1/desktop-score-sync" + end, [=](StandInService::Request const& request, std::vector<std::string> const& ids) -> StandInService::Reply {
                // This path is registered as open to all, so the handler checks the code itself.
                if (request.headers.at("authorization") != "Bearer " + code)
                    return { 401 };
                return answer(request, ids);
            },
            true);
    }
}

StandInService::Reply StandInJournals::exchange(StandInService::Request const& request, bool is_of_protocols)
{
    auto const journal = json::read<json::Value>(request.body).value();
    // Remains JSON text with its quotes, and can go into the reply below as it is.
    auto const roster = json::write(*journal.find("exportId"));
    auto& known = m_operations[roster + (is_of_protocols ? "protocols" : "marks")];
    std::size_t accepted = 0;
    for (auto const& operation : *journal.find("operations")->get<json::Value::Array>()) {
        auto text = json::write(operation);
        // Operations are compared as rewritten JSON, so spacing in the request makes no
        // difference. With three known and two sent, one of them new, the reply lists four and
        // accepts 1.
        if (std::ranges::find(known, text) != known.end())
            continue;
        known.push_back(std::move(text));
        ++accepted;
    }
    // Only the reply for protocols names the roster it belongs to.
    auto const binding = is_of_protocols ? fmt::format(R"("exportId":{},"rosterVersion":{},)", roster, json::write(*journal.find("rosterVersion"))) : "";
    return { 200, fmt::format(R"({{{}"operations":[{}],"accepted":{}}})", binding, fmt::join(known, ","), accepted) };
}
