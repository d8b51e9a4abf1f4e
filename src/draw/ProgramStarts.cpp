/*
 * Groups a program's roster entries by athlete and horse, makes one start of each group, and gives
 * every start an identifier, which may have to be derived. The starts become the rows of a
 * DesktopProgramDraw, whose current order is taken from the saved revision or, without one, from
 * the order in the roster. Performance identifiers link everything: start numbers are found by
 * them, and the roster's order is matched against the rows by them.
 */
#include "draw/ProgramStarts.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/Collect.h"
#include "platform/Sealing.h"

namespace {

// Room for two entries in each of the 1000 starts.
constexpr std::size_t most_entries = 2000;
constexpr std::size_t most_starts = 1000;

// Identifiers of an open roster are known to be sound.
Uuid id_of(std::string_view text)
{
    return Uuid::parse(text).value();
}

// Serves one call of collect. It keeps references to the roster and the program, and its sets and
// maps hold views of their texts, so both must outlive it unchanged.
class StartCollector {
public:
    StartCollector(DesktopRoster const& roster, DesktopRosterProgram const& program)
        : m_roster(roster)
        , m_program(program)
    {
        if (program.draw) {
            // The numbers count even if imported_list later refuses the order as a whole. Of two
            // items with the same performance, the first gives the number.
            for (auto const& start : program.draw->items)
                m_start_numbers.emplace(start.performance_id, start.start_number);
        }
    }

    Result<std::vector<DrawStart>> collect()
    {
        // The map's key brings the starts into the order of athlete, then horse. Within a pair the
        // entries keep the order of the roster.
        std::map<std::pair<Uuid, Uuid>, std::vector<DesktopRosterEntry const*>> entries_of_pairs;
        std::size_t entry_count = 0;
        for (auto const& entry : m_roster.entries) {
            if (entry.program_id != m_program.id)
                continue;
            entries_of_pairs[{ id_of(entry.athlete_id), id_of(entry.horse_id) }].push_back(&entry);
            ++entry_count;
        }
        // Both limits are needed: 2001 entries of a single pair would pass as one start. They are
        // checked before any start is made.
        if (entry_count > most_entries || entries_of_pairs.size() > most_starts)
            return fail(ErrorCode::draw_input_invalid);
        return collect_all_or_first_failure(entries_of_pairs, [&](auto const& pair) { return make_start(pair.first, pair.second); });
    }

private:
    Result<DrawStart> make_start(std::pair<Uuid, Uuid> const& pair, std::vector<DesktopRosterEntry const*> const& entries)
    {
        DrawStart start { .athlete_id = pair.first, .horse_id = pair.second };
        for (auto const* entry : entries) {
            auto ranking = std::ranges::find(m_program.classes, entry->class_id, &DesktopRosterClass::id);
            start.entries.push_back({ id_of(entry->id), id_of(entry->class_id), ranking->is_team });
        }
        // A group has at least one entry, so front() exists. Whatever the check objects to, the
        // caller sees draw_input_invalid.
        TRY_OR(check_performance_links({ start.entries.front().entry_id, start.entries }), ErrorCode::draw_input_invalid);

        start.performance_id = TRY(find_performance_id(start, entries));
        // Must follow find_performance_id, since the numbers are kept by performance. A start
        // without an item in the roster's order stays without a number.
        if (auto number = m_start_numbers.find(start.performance_id.to_string()); number != m_start_numbers.end())
            start.start_number = number->second;
        return start;
    }

    // As the organiser prepared it, else derived from the pair.
    Result<Uuid> find_performance_id(DrawStart const& start, std::vector<DesktopRosterEntry const*> const& entries)
    {
        // A set, so two entries that name the same performance count once. If only one of two
        // entries names a performance, the start still gets that one.
        std::set<std::string_view> prepared;
        for (auto const* entry : entries) {
            if (entry->performance_id)
                prepared.insert(*entry->performance_id);
        }
        if (prepared.size() == 1)
            return id_of(*prepared.begin());

        auto program_id = id_of(m_program.id);
        // Depends on nothing but the label and the three identifiers, so each computer derives the
        // same result. Changing the label or the order of the parts would give other identifiers
        // than those in the orders already saved.
        auto derived = Uuid::from_bytes(sha256(join_bytes("trevalon.desktop.performance.v1",
                                            program_id.high, program_id.low, start.athlete_id.high, start.athlete_id.low, start.horse_id.high, start.horse_id.low)),
            8);
        // One prepared identifier has returned above, so a set that is not empty here holds at
        // least two that contradict each other. A derived identifier must not be one that the
        // roster already uses, in whichever program.
        if (!prepared.empty() || is_prepared(derived))
            return fail(ErrorCode::draw_input_invalid);
        return derived;
    }

    // Nobody asks while the organiser has prepared all performances.
    bool is_prepared(Uuid performance_id)
    {
        // Gathered at the first question and kept for the following starts. An empty optional
        // means not gathered yet, which differs from a roster without prepared performances.
        if (!m_prepared_performances) {
            m_prepared_performances.emplace();
            for (auto const& entry : m_roster.entries) {
                if (entry.performance_id)
                    m_prepared_performances->insert(*entry.performance_id);
            }
        }
        return m_prepared_performances->contains(performance_id.to_string());
    }

    DesktopRoster const& m_roster;
    DesktopRosterProgram const& m_program;
    std::optional<std::set<std::string_view>> m_prepared_performances;
    std::map<std::string_view, std::optional<std::string>> m_start_numbers;
};

// Nothing unless the order that came with the roster gives every start its place.
std::optional<DesktopDrawList> imported_list(DesktopRosterProgram const& program, std::vector<DesktopDrawRow> const& rows)
{
    if (!program.draw || rows.empty() || program.draw->items.size() != rows.size())
        return {};
    // The performances that have no place yet. As the numbers of items and rows are equal, erasing
    // one for each item without a miss proves that every row is placed exactly once.
    std::set<std::string_view> waiting;
    for (auto const& row : rows)
        waiting.insert(row.performance_id);

    auto starts = program.draw->items;
    sort_by(starts, &DesktopRosterStart::position);
    DesktopDrawList list { .source = DesktopDrawSource::Imported, .imported_revision = program.draw->revision };
    for (auto& start : starts) {
        // After sorting, the positions must run 1, 2, 3 without gap or repeat: with 1, 2, 2 the
        // third item is refused because 3 is due. Erasing nothing means that the performance is
        // unknown or came before.
        if (start.position != list.items.size() + 1 || waiting.erase(start.performance_id) == 0)
            return {};
        // The position fits, as it equals the count so far plus one and collect allows no more
        // than 1000 rows.
        list.items.push_back({ start.performance_id, static_cast<std::uint16_t>(start.position), start.start_number, start.starts_at });
    }
    return list;
}

}

Result<std::vector<DrawStart>> collect_program_starts(DesktopRoster const& roster, DesktopRosterProgram const& program)
{
    return StartCollector(roster, program).collect();
}

Result<DesktopProgramDraw> load_roster_program(DesktopRoster const& roster, std::string_view program_id, std::optional<DesktopSavedDraw> const& saved)
{
    auto const* program = roster.find_program(program_id);
    if (!program)
        return fail(ErrorCode::draw_program_invalid);

    // Made from the roster even when a revision is saved, so entries that make no proper starts
    // fail here in either case.
    auto starts = TRY(collect_program_starts(roster, *program));
    DesktopProgramDraw draw;
    for (auto const& start : starts) {
        auto& row = draw.rows.emplace_back(start.performance_id.to_string(), std::vector<std::string> {}, start.start_number);
        for (auto const& entry : start.entries)
            row.entry_ids.push_back(entry.entry_id.to_string());
    }
    if (saved) {
        draw.revision = saved->revision;
        draw.current = saved->list;
        draw.settings = saved->proposal;
    } else {
        // Stays empty when the roster's order is absent or incomplete; revision and settings then
        // keep their initial values too.
        draw.current = imported_list(*program, draw.rows);
    }
    return draw;
}
