/*
 * Gives places to the finished entries, best score first, and lists the others after them by entry
 * id. The sorted entries are cut into runs of equal score, each run is cut again by tie-break
 * value, and every group takes the place held in m_next_place and moves it on, so the runs must be
 * handled in order. The response is moved out at the end, so a Ranking serves one call of rank.
 */
#include "core/ranking/Ranking.h"

#include <algorithm>
#include <limits>
#include <span>

namespace {

constexpr std::uint16_t last_place = std::numeric_limits<std::uint16_t>::max();

class Ranking {
public:
    explicit Ranking(RankingRequest const& request)
        : m_discipline(request.discipline)
        , m_tie_break_places(request.tie_break_places.value_or(request.discipline == RankingRequest::Discipline::Dressage ? 3 : last_place))
    {
    }

    RankingResponse rank(std::vector<RankingEntry> entries)
    {
        auto unranked = std::ranges::stable_partition(entries, [](auto const& entry) { return entry.status == ResultStatus::Finished; });
        std::ranges::stable_sort(unranked, {}, &RankingEntry::entry_id);

        std::span finished(entries.begin(), unranked.begin());
        std::ranges::stable_sort(finished, [&](auto const& a, auto const& b) {
            return a.score == b.score ? a.entry_id < b.entry_id : is_better(a.score, b.score);
        });
        while (!finished.empty()) {
            auto tied = std::ranges::find_if(finished, [&](auto const& entry) { return entry.score != finished.front().score; }) - finished.begin();
            place_equal_scores(finished.first(tied));
            finished = finished.subspan(tied);
        }

        for (auto const& entry : unranked)
            m_response.places.push_back({ entry.entry_id });
        return std::move(m_response);
    }

private:
    bool is_better(Decimal a, Decimal b) const { return m_discipline == RankingRequest::Discipline::Dressage ? a > b : a < b; }

    // The tie-break value separates the entries as long as the place to give is one that it decides; the rest share.
    void place_equal_scores(std::span<RankingEntry> entries)
    {
        std::ranges::stable_sort(entries, [&](auto const& a, auto const& b) {
            if (a.tie_break == b.tie_break)
                return a.entry_id < b.entry_id;
            // Entries without a tie-break value come after those with one, and as empty values are
            // equal they form one group.
            return a.tie_break && (!b.tie_break || is_better(*a.tie_break, *b.tie_break));
        });
        // With a limit of 3, four equal scores from place 2 on with distinct tie-break values get
        // 2 and 3, and the last two share 4.
        while (!entries.empty() && m_next_place <= m_tie_break_places) {
            auto tied = std::ranges::find_if(entries, [&](auto const& entry) { return entry.tie_break != entries.front().tie_break; }) - entries.begin();
            give_place(entries.first(tied));
            entries = entries.subspan(tied);
        }
        // What is left may be empty; give_place then adds nothing and m_next_place stays.
        std::ranges::stable_sort(entries, {}, &RankingEntry::entry_id);
        give_place(entries);
    }

    void give_place(std::span<RankingEntry const> entries)
    {
        for (auto const& entry : entries)
            m_response.places.push_back({ entry.entry_id, m_next_place, entries.size() >= 2 });
        // The sum is capped as a std::size_t before it is narrowed to 16 bits, so it cannot wrap
        // round to low places.
        m_next_place = std::min<std::size_t>(m_next_place + entries.size(), last_place);
    }

    RankingRequest::Discipline m_discipline;
    std::uint16_t m_tie_break_places;
    std::uint16_t m_next_place { 1 };
    RankingResponse m_response;
};

}

RankingResponse rank_entries(RankingRequest const& request)
{
    return Ranking(request).rank(request.entries);
}
