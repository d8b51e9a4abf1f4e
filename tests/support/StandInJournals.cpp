#include "support/StandInJournals.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

StandInJournals::StandInJournals(StandInService& service)
{
    for (bool const is_of_protocols : { false, true }) {
        auto const* path = is_of_protocols ? "/api/v1/desktop-score-sync/jumping/exchange" : "/api/v1/desktop-score-sync/exchange";
        service.on(
            "POST", path, [=, this](auto const& request, auto const&) -> StandInService::Reply {
                if (request.headers.at("authorization") != "Bearer " + code)
                    return { 401 };
                return exchange(request, is_of_protocols);
            },
            true);
    }
}

StandInService::Reply StandInJournals::exchange(StandInService::Request const& request, bool is_of_protocols)
{
    auto const journal = json::read<json::Value>(request.body).value();
    auto const roster = json::write(*journal.find("exportId"));
    auto& known = m_operations[roster + (is_of_protocols ? "protocols" : "marks")];
    std::size_t accepted = 0;
    for (auto const& operation : *journal.find("operations")->get<json::Value::Array>()) {
        auto text = json::write(operation);
        if (std::ranges::find(known, text) != known.end())
            continue;
        known.push_back(std::move(text));
        ++accepted;
    }
    auto const binding = is_of_protocols ? fmt::format(R"("exportId":{},"rosterVersion":{},)", roster, json::write(*journal.find("rosterVersion"))) : "";
    return { 200, fmt::format(R"({{{}"operations":[{}],"accepted":{}}})", binding, fmt::join(known, ","), accepted) };
}
