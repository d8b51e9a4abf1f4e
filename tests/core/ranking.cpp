/*
 * Checks rank_entries by writing its places as a short string of names, places and sharing marks.
 * Each request is ranked twice, the second time with its entries reversed, and must give the same
 * string, so places and the order within a shared place may not depend on the order of input. A
 * separate test covers fields too large for the highest place number.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "core/ranking/Ranking.h"

namespace {

constexpr auto dressage = RankingRequest::Discipline::Dressage;
constexpr auto jumping = RankingRequest::Discipline::Jumping;

// The name is kept in the low half of the id, from which places_of reads it back.
RankingEntry entry(char name, std::int64_t score, std::optional<std::int64_t> tie_break = {}, ResultStatus status = ResultStatus::Finished)
{
    return { tie_break ? std::optional(Decimal { *tie_break }) : std::nullopt, Uuid { 0, static_cast<std::uint64_t>(name) }, Decimal { score }, status };
}

// "B1 C2= D2= E-": the places in the order given, "=" for a shared one.
std::string places_of(RankingRequest const& request)
{
    std::string text;
    for (auto const& [entry_id, place, shared] : rank_entries(request).places)
        text += (text.empty() ? "" : " ") + std::string(1, static_cast<char>(entry_id.low)) + (place ? std::to_string(*place) : "-") + (shared ? "=" : "");
    return text;
}

}

TEST(Ranking, GivesPlacesAndSharesThem)
{
    auto eliminated = ResultStatus::Eliminated;
    auto withdrawn = ResultStatus::Withdrawn;
    struct Case {
        RankingRequest request;
        std::string places;
    };
    // Dressage ranks higher scores and tie-break values first, jumping lower ones, and a missing
    // jumping time comes after those present. The number after the entries replaces the last place
    // that the tie-break may decide: with 2, C and D share third despite different values, and
    // with 0 it decides nothing. The pair is taken by value because the entries are reversed
    // below.
    for (auto [request, places] : {
             Case { { {}, {}, dressage }, "" },
             Case { { { entry('A', 72500), entry('B', 70000, 71000), entry('C', 70000, 69000), entry('D', 70000, 69000), entry('E', 68000) }, {}, dressage }, "A1 B2 C3= D3= E5" },
             // The tie-break value decides places up to the third only; who is left alone beyond it does not share.
             Case { { { entry('A', 9), entry('W', 8, 71), entry('X', 8, 69), entry('Y', 8, 69), entry('Z', 8, 65), entry('B', 7) }, {}, dressage }, "A1 W2 X3= Y3= Z5 B6" },
             Case { { { entry('A', 9), entry('B', 8), entry('C', 7, 1), entry('D', 7, 2), entry('E', 6) }, {}, dressage }, "A1 B2 D3 C4 E5" },
             Case { { { entry('A', 9), entry('B', 8), entry('C', 7), entry('D', 6, 1), entry('E', 6, 2), entry('F', 5) }, {}, dressage }, "A1 B2 C3 D4= E4= F6" },
             Case { { { entry('D', 9, 1), entry('C', 9, 2), entry('B', 9, 3), entry('A', 9, 4) }, 2, dressage }, "A1 B2 C3= D3=" },
             Case { { { entry('A', 9, 1), entry('B', 9, 2) }, 0, dressage }, "A1= B1=" },
             Case { { { entry('A', 0, 35200), entry('B', 0, 33900), entry('C', 4), entry('D', 4), entry('E', 8) }, {}, jumping }, "B1 A2 C3= D3= E5" },
             Case { { { entry('F', 4, 41000), entry('G', 4), entry('H', 4, 39500), entry('I', -4) }, {}, jumping }, "I1 H2 F3 G4" },
             Case { { { entry('C', 99, 1, withdrawn), entry('A', 1), entry('B', 99, 1, eliminated) }, {}, dressage }, "A1 B- C-" },
         }) {
        EXPECT_EQ(places_of(request), places);
        std::ranges::reverse(request.entries);
        EXPECT_EQ(places_of(request), places) << "in another order";
    }
}

TEST(Ranking, StopsCountingAtTheLastPlace)
{
    // The first 65534 entries share place 1, so the two with 10 faults share 65535. The one with
    // 11 would be 65537th; it keeps the number 65535 but is not marked as shared, having no equal.
    RankingRequest request { std::vector(65534, entry('A', 9)), {}, jumping };
    for (std::int64_t score : { 10, 10, 11 })
        request.entries.push_back(entry('B', score));
    auto places = rank_entries(request).places;
    EXPECT_EQ(places[65535], (RankedEntry { Uuid { 0, 'B' }, 65535, true }));
    EXPECT_EQ(places[65536], (RankedEntry { Uuid { 0, 'B' }, 65535, false }));
}
