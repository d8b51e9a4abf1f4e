/*
 * Compares two rosters of one competition and builds the list of differences, with a readable
 * Russian text for each side. Tables of ComparedField say which members count as a difference and
 * under which label. Comparison pairs the things of both rosters by id, collects the labels of the
 * differing fields, and then asks the Side of each roster to describe its own version. Side
 * resolves names, times and riders within its own roster, so the old text shows the old names.
 * Both rosters must stay in place and unchanged while a Comparison is used, since it works on
 * references and pointers into them.
 */
#include "roster/RosterComparison.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <map>

#include "base/Collect.h"
#include "base/Time.h"
#include "platform/TimeZone.h"

// The key "fields" belongs to changed_fields; the name fields is already taken in the struct by
// the static table itself.
static constexpr json::Field change_fields[] {
    json::field<&DesktopRosterChange::id>("id"),
    json::field<&DesktopRosterChange::kind>("kind"),
    json::field<&DesktopRosterChange::previous>("previous"),
    json::field<&DesktopRosterChange::incoming>("incoming"),
    json::field<&DesktopRosterChange::changed_fields>("fields"),
};
json::Table const DesktopRosterChange::fields { "DesktopRosterChange", json::closed, change_fields };

static constexpr json::Field comparison_fields[] {
    json::field<&DesktopRosterComparison::current_version>("currentVersion"),
    json::field<&DesktopRosterComparison::incoming_version>("incomingVersion"),
    json::field<&DesktopRosterComparison::current_exported_at>("currentExportedAt"),
    json::field<&DesktopRosterComparison::incoming_exported_at>("incomingExportedAt"),
    json::field<&DesktopRosterComparison::competition>("competition"),
    json::field<&DesktopRosterComparison::programs>("programs"),
    json::field<&DesktopRosterComparison::entries>("entries"),
    json::field<&DesktopRosterComparison::starts>("starts"),
};
json::Table const DesktopRosterComparison::fields { "DesktopRosterComparison", json::closed, comparison_fields };

namespace {

using Competition = DesktopRosterCompetition;
using Program = DesktopRosterProgram;
using Entry = DesktopRosterEntry;

// A start of a draw together with its program, which the item alone does not know but the text has
// to name.
struct Start {
    Program const* program;
    DesktopRosterStart item;
};

// Stands in the texts wherever a value is absent, so that a field that was cleared still shows on
// that side.
constexpr char const* nothing = "—";

// Falls back to the text as it came when it is no date, so a description can always be made.
std::string date_text(std::string const& date)
{
    auto day = parse_date(date);
    return day ? format_date(*day) : date;
}

// What the texts of one side are made from.
class Side {
public:
    explicit Side(DesktopRoster const& roster)
        : m_roster(roster)
        , m_zone(TimeZone::find(roster.competition.timezone))
    {
        // Several entries can share a performance. The one with the smallest id is taken, so the
        // order of entries in the export does not change which one a start's text is drawn from.
        for (auto const& entry : roster.entries) {
            if (!entry.performance_id)
                continue;
            auto& first = m_entry_of_performance.try_emplace(*entry.performance_id, &entry).first->second;
            if (entry.id < first->id)
                first = &entry;
        }
    }

    // Gives the time in the zone of this side's competition and names that zone. If the two
    // rosters have different zones, the same stored time therefore reads differently on each side.
    std::string time_text(std::optional<std::string> const& time) const
    {
        if (!time)
            return nothing;
        auto instant = parse_time(*time);
        // is_sound asks only that the zone's name is not empty, so a name that cannot be found
        // here is possible. The stored text is then shown as UTC instead.
        if (!instant || !m_zone)
            return *time + " (UTC)";
        // The day is taken after the change to local time: 22:30 UTC in a zone three hours ahead
        // is 01:30 of the next day. What remains after subtracting that day is the time since
        // local midnight.
        auto local = m_zone->to_local(std::chrono::floor<std::chrono::seconds>(*instant));
        auto day = std::chrono::floor<std::chrono::days>(local);
        return fmt::format("{} {} ({})", format_date(std::chrono::year_month_day(day)), format_clock_time(local - day), m_roster.competition.timezone);
    }

    // The differing fields of a changed thing; none for one that is added or removed.
    using Labels = std::vector<std::string>;

    std::string describe(Competition const&, Labels const&) const;
    std::string describe(Program const&, Labels const&) const;
    std::string describe(Entry const&, Labels const&) const;
    std::string describe(Start const&, Labels const&) const;

private:
    DesktopRoster const& m_roster;
    std::optional<TimeZone> m_zone;
    std::map<std::string_view, Entry const*> m_entry_of_performance;
};

// One row of a comparison table. The label is what the reader sees and also the key by which
// describe recognises a differing field, so labels must be unique within a table.
template<typename T>
struct ComparedField {
    char const* label;
    bool (*is_equal)(T const&, T const&);
    // What the text of a changed program says of the field, unless its name alone says enough.
    std::string (*value)(Side const&, T const&) { nullptr };
};

// Equal only if each of the listed members is equal, which lets several members share one label.
template<typename T, auto... members>
bool equal_in(T const& a, T const& b)
{
    return ((a.*members == b.*members) && ...);
}

// Takes the list by value, so a caller that passes a member of a roster gets a sorted copy and the
// roster keeps its order.
template<typename T>
std::vector<T> sorted_by_id(std::vector<T> list)
{
    sort_by(list, &T::id);
    return list;
}

std::string class_names(Program const& program)
{
    std::vector<std::string_view> names;
    for (auto const& ranking : program.classes)
        names.push_back(ranking.name);
    // Sorted by name, so two programs with the same classes in another order give the same text.
    std::ranges::sort(names);
    return fmt::format("{}", fmt::join(names, ", "));
}

std::string judging_text(std::optional<DesktopRosterJudging> const& judging)
{
    if (!judging)
        return nothing;
    std::vector<std::string> parts;
    // The names are bound by the order of members in DesktopJudgeAssignment. Swapping two of its
    // strings there would still compile but show the wrong one here.
    for (auto const& [id, position, person, name] : judging->assignments)
        parts.push_back(fmt::format("{} — {}", position == JudgingPanel::Jury ? "Жюри" : name_of(position), name));
    // Sorted before the profile and the revision are added, so that those two stay at the end
    // whatever the judges are called.
    std::ranges::sort(parts);
    parts.push_back(fmt::format("{} (версия {}, ядро {})", judging->profile_id, judging->profile_version, judging->core_version));
    parts.push_back(fmt::format("редакция {}", judging->revision));
    return fmt::format("{}", fmt::join(parts, ", "));
}

std::string discipline_name(Discipline discipline)
{
    switch (discipline) {
    case Discipline::Dressage:
        return "Выездка";
    case Discipline::ShowJumping:
        return "Конкур";
    case Discipline::Eventing:
        return "Троеборье";
    }
    // Reached only by a value outside the enum, as each discipline returns above.
    return nothing;
}

// roster_version is not compared here; both versions are given in the result itself. The text of a
// competition shows each of these four fields anyway, so none needs a value function.
constexpr ComparedField<Competition> competition_fields[] {
    { "Название", equal_in<Competition, &Competition::name> },
    { "Часовой пояс", equal_in<Competition, &Competition::timezone> },
    { "Дата начала", equal_in<Competition, &Competition::starts_on> },
    { "Дата окончания", equal_in<Competition, &Competition::ends_on> },
};

// The draw is missing on purpose of this table's scope: its items are compared one by one as
// starts. Times are compared as stored text, so a new competition zone alone does not mark a
// program as changed. Classes and judging have their own comparisons, in which the order of the
// list does not count.
constexpr ComparedField<Program> program_fields[] {
    { "Название", equal_in<Program, &Program::name> },
    { "Тест или маршрут", equal_in<Program, &Program::test_id> },
    { "Дисциплина", equal_in<Program, &Program::discipline>, [](Side const&, Program const& program) { return discipline_name(program.discipline); } },
    { "День", equal_in<Program, &Program::day>, [](Side const&, Program const& program) { return date_text(program.day); } },
    { "Арена", equal_in<Program, &Program::arena>, [](Side const&, Program const& program) { return program.arena.value_or(nothing); } },
    { "Время начала", equal_in<Program, &Program::starts_at>, [](Side const& side, Program const& program) { return side.time_text(program.starts_at); } },
    { "Порядок в дне", equal_in<Program, &Program::order_in_day>,
        [](Side const&, Program const& program) { return program.order_in_day ? std::to_string(*program.order_in_day) : nothing; } },
    { "Редакция положения", equal_in<Program, &Program::regulation_revision_id> },
    { "Зачёты", [](Program const& a, Program const& b) { return sorted_by_id(a.classes) == sorted_by_id(b.classes); },
        [](Side const&, Program const& program) { return class_names(program); } },
    { "Профиль расчёта", equal_in<Program, &Program::profile>,
        [](Side const&, Program const& program) {
            return program.profile ? fmt::format("{} (версия {})", program.profile->profile_id, program.profile->profile_version) : nothing;
        } },
    { "Судейство", have_same_judging,
        [](Side const&, Program const& program) { return judging_text(program.judging); } },
};

// Athlete and horse compare id and name under one label, so a corrected spelling is reported as
// well as another rider. Program and class are compared by id alone: renaming a class does not
// change its entries.
constexpr ComparedField<Entry> entry_fields[] {
    { "Программа", equal_in<Entry, &Entry::program_id> },
    { "Зачёт", equal_in<Entry, &Entry::class_id> },
    { "Выступление", equal_in<Entry, &Entry::performance_id> },
    { "Спортсмен", equal_in<Entry, &Entry::athlete_id, &Entry::athlete_name> },
    { "Лошадь", equal_in<Entry, &Entry::horse_id, &Entry::horse_name> },
    { "Команда", equal_in<Entry, &Entry::team_name> },
};

// The compared members lie one level down in item, where a pointer to a member of Start cannot
// reach, so equal_in does not serve here.
template<auto member>
bool equal_in_start(Start const& a, Start const& b)
{
    return a.item.*member == b.item.*member;
}

constexpr ComparedField<Start> start_fields[] {
    { "Позиция", equal_in_start<&DesktopRosterStart::position> },
    { "Стартовый номер", equal_in_start<&DesktopRosterStart::start_number> },
    { "Время старта", equal_in_start<&DesktopRosterStart::starts_at> },
};

bool has(Side::Labels const& labels, std::string_view label)
{
    return std::ranges::find(labels, label) != labels.end();
}

// Needs no labels, since the text is the same for any difference. A competition of one day shows
// its date once instead of a range.
std::string Side::describe(Competition const& competition, Labels const&) const
{
    auto dates = date_text(competition.starts_on);
    if (competition.ends_on != competition.starts_on)
        dates += " – " + date_text(competition.ends_on);
    return fmt::format("{} · {} · {}", competition.name, dates, competition.timezone);
}

std::string Side::describe(Program const& program, Labels const& differing) const
{
    auto text = program.name;
    // No labels means that the program was added or removed, and the arena helps to tell which one
    // it is. For a changed program the arena appears below, and only if it differs.
    if (differing.empty() && program.arena)
        text += " · " + *program.arena;
    // Adds the differing fields in the order of the table. Fields without a value function, such
    // as the test id, are named among the changed fields but add nothing to the text.
    for (auto const& field : program_fields) {
        if (field.value && has(differing, field.label))
            text += fmt::format(" · {} — {}", field.label, field.value(*this, program));
    }
    return text;
}

std::string Side::describe(Entry const& entry, Labels const& differing) const
{
    std::string_view program_name = nothing;
    std::string_view class_name = nothing;
    // The names come from this side's own roster. If the program or class is not found, the dash
    // stays in its place.
    if (auto const* program = m_roster.find_program(entry.program_id)) {
        program_name = program->name;
        if (auto ranking = std::ranges::find(program->classes, entry.class_id, &DesktopRosterClass::id); ranking != program->classes.end())
            class_name = ranking->name;
    }
    auto text = fmt::format("{} — {} · {} · {}", entry.athlete_name, entry.horse_name, program_name, class_name);
    // An entry without a team normally says nothing of it. If a team "A" was removed, the old text
    // ends in "команда A" and the new one in "команда —". The literal must match the label in
    // entry_fields, or that dash is lost.
    if (entry.team_name || has(differing, "Команда"))
        text += " · команда " + entry.team_name.value_or(nothing);
    return text;
}

std::string Side::describe(Start const& start, Labels const& differing) const
{
    auto text = fmt::format("{} · позиция {}", start.program->name, start.item.position);
    // Rider and horse come from the entry chosen in the constructor; without one the text simply
    // goes on. The two labels below must match those in start_fields, for the same reason as with
    // the team of an entry.
    if (auto entry = m_entry_of_performance.find(start.item.performance_id); entry != m_entry_of_performance.end())
        text += fmt::format(" · {} — {}", entry->second->athlete_name, entry->second->horse_name);
    if (start.item.start_number || has(differing, "Стартовый номер"))
        text += " · № " + start.item.start_number.value_or(nothing);
    if (start.item.starts_at || has(differing, "Время старта"))
        text += " · " + time_text(start.item.starts_at);
    return text;
}

class Comparison {
public:
    Comparison(DesktopRoster const& current, DesktopRoster const& incoming)
        : m_current(current)
        , m_incoming(incoming)
    {
    }

    // One side may be null. Nothing when nothing differs.
    template<typename T, std::size_t count>
    std::optional<DesktopRosterChange> compare(std::string_view id, T const* current, T const* incoming, ComparedField<T> const (&fields)[count]) const
    {
        // At least one side must be given: with both null the thing would be reported as added.
        DesktopRosterChange change { .id = std::string(id) };
        if (current && incoming) {
            for (auto const& field : fields) {
                if (!field.is_equal(*current, *incoming))
                    change.changed_fields.push_back(field.label);
            }
            if (change.changed_fields.empty())
                return {};
        } else {
            change.kind = current ? DesktopRosterChangeKind::Removed : DesktopRosterChangeKind::Added;
        }
        // The texts are made after the labels are collected, because describe chooses what to
        // mention by them. For an added or removed thing the list is still empty, and the other
        // side's text is left unset.
        if (current)
            change.previous = m_current.describe(*current, change.changed_fields);
        if (incoming)
            change.incoming = m_incoming.describe(*incoming, change.changed_fields);
        return change;
    }

    // Pairs the things of both lists by key. A key that occurs twice in one list would keep only
    // its last thing, so keys must be unique there, as is_sound ensures for programs and entries.
    template<typename T, std::size_t count, typename Key>
    std::vector<DesktopRosterChange> compare_lists(std::vector<T> const& current, std::vector<T> const& incoming, ComparedField<T> const (&fields)[count], Key key) const
    {
        // A new pair starts with two null pointers, so a thing found in one list has null for the
        // other side. The map also sorts the changes by key, whatever the order of the lists.
        std::map<std::string_view, std::pair<T const*, T const*>> things;
        for (auto const& thing : current)
            things[key(thing)].first = &thing;
        for (auto const& thing : incoming)
            things[key(thing)].second = &thing;
        std::vector<DesktopRosterChange> changes;
        for (auto const& [id, sides] : things) {
            if (auto change = compare(id, sides.first, sides.second, fields))
                changes.push_back(std::move(*change));
        }
        return changes;
    }

private:
    Side m_current;
    Side m_incoming;
};

// Puts the starts of the drawn programs into one list. In a sound roster a performance belongs to
// one program and occurs once in its draw, so its id can serve as the key across programs.
std::vector<Start> starts_of(DesktopRoster const& roster)
{
    std::vector<Start> starts;
    for (auto const& program : roster.programs) {
        if (!program.draw)
            continue;
        for (auto const& item : program.draw->items)
            starts.push_back({ &program, item });
    }
    return starts;
}

}

bool have_same_judging(DesktopRosterProgram const& a, DesktopRosterProgram const& b)
{
    // Works on a copy, as the parameter is taken by value. Two absent judgings are equal, an
    // absent and a present one are not, and the order of assignments plays no part.
    auto in_order = [](std::optional<DesktopRosterJudging> judging) {
        if (judging)
            judging->assignments = sorted_by_id(std::move(judging->assignments));
        return judging;
    };
    return in_order(a.judging) == in_order(b.judging);
}

Result<DesktopRosterComparison> build_roster_comparison(DesktopRoster const& current, DesktopRoster const& incoming)
{
    // Ids of programs and entries are matched across both rosters, which says something only
    // within one competition. Versions and export times are not judged here, just passed on.
    if (current.competition.id != incoming.competition.id)
        return fail(ErrorCode::roster_different_competition);
    Comparison comparison(current, incoming);
    auto id = [](auto const& thing) -> std::string_view { return thing.id; };
    auto performance_id = [](Start const& start) -> std::string_view { return start.item.performance_id; };
    // The lists from starts_of are temporaries that live until this whole expression ends, so the
    // pointers and views that compare_lists takes into them hold while it works.
    return DesktopRosterComparison {
        .current_version = current.competition.roster_version,
        .incoming_version = incoming.competition.roster_version,
        .current_exported_at = current.exported_at,
        .incoming_exported_at = incoming.exported_at,
        .competition = comparison.compare(current.competition.id, &current.competition, &incoming.competition, competition_fields),
        .programs = comparison.compare_lists(current.programs, incoming.programs, program_fields, id),
        .entries = comparison.compare_lists(current.entries, incoming.entries, entry_fields, id),
        .starts = comparison.compare_lists(starts_of(current), starts_of(incoming), start_fields, performance_id),
    };
}

Result<DesktopRosterComparison> compare_roster_package(DesktopRoster const& current, std::string_view package, std::string_view transfer_code)
{
    // An error in opening the package is returned as it is, and nothing is compared then.
    auto incoming = TRY(open_desktop_roster_package(package, decode_transfer_code(transfer_code)));
    return build_roster_comparison(current, incoming.roster);
}
