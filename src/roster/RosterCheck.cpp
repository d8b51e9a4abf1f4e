/*
 * Decides whether a roster holds together, with a plain yes or no that does not tell which rule
 * failed. Small predicates judge the form of a single text, and RosterCheck applies them while it
 * walks the roster, stopping at the first failure. Programs come first and leave their class ids
 * behind, entries are checked against those and leave their performances, and draws come last
 * because they refer to the performances.
 */
#include "roster/RosterCheck.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "base/Time.h"
#include "base/Uuid.h"

namespace {

// The member is 16 bits wide and could hold up to 65535, so the bound has to be checked apart from
// the type.
constexpr std::uint16_t greatest_order_in_day = 999;

// Compares the characters directly, so the locale plays no part. std::isdigit would be undefined
// for a negative char, which bytes beyond ASCII can be.
bool is_digit(char character)
{
    return character >= '0' && character <= '9';
}

// Digits without a leading zero, save the number 0 itself.
bool is_plain_number(std::string_view text)
{
    // "0" and "10" pass, "" and "007" do not. The length is not limited and nothing is converted,
    // so a long number cannot overflow here.
    return !text.empty() && std::ranges::all_of(text, is_digit) && (text.size() == 1 || text.front() != '0');
}

// The dot-separated identifiers behind the version's numbers. A number among those of a pre-release has no leading zero.
bool are_version_identifiers(std::string_view text, bool is_pre_release)
{
    while (true) {
        auto identifier = text.substr(0, text.find('.'));
        auto is_identifier_character = [](char character) {
            return is_digit(character) || (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') || character == '-';
        };
        // An empty identifier also stands for a misplaced dot: "rc..1" has one in the middle, and
        // "rc." leaves an empty rest for the next round.
        if (identifier.empty() || !std::ranges::all_of(identifier, is_identifier_character))
            return false;
        if (is_pre_release && std::ranges::all_of(identifier, is_digit) && !is_plain_number(identifier))
            return false;
        // The identifier reaches to the end of the text, so it was the last one. Past this point a
        // dot must follow, which is why one more character can be removed.
        if (identifier.size() == text.size())
            return true;
        text.remove_prefix(identifier.size() + 1);
    }
}

// Takes the text apart from its end: "1.2.3-rc.1+b.5" loses "b.5", then "rc.1", and leaves "1.2.3"
// for the three numbers.
bool is_semantic_version(std::string_view text)
{
    // The build part has to go first, since it may contain a hyphen itself: in "1.0.0+a-b" the
    // search for a pre-release would otherwise find the one in "a-b".
    auto build = text.find('+');
    if (build != std::string_view::npos && !are_version_identifiers(text.substr(build + 1), false))
        return false;
    text = text.substr(0, build);

    auto pre_release = text.find('-');
    if (pre_release != std::string_view::npos && !are_version_identifiers(text.substr(pre_release + 1), true))
        return false;
    text = text.substr(0, pre_release);

    auto minor = text.find('.');
    auto patch = text.rfind('.');
    return minor != patch
        && is_plain_number(text.substr(0, minor))
        && is_plain_number(text.substr(minor + 1, patch - minor - 1))
        && is_plain_number(text.substr(patch + 1));
}

// Ids are later compared and hashed as text, so one id in two spellings would count as two.
// Demanding the canonical form rules that out.
bool is_canonical_id(std::string_view text)
{
    return Uuid::parse_canonical(text).has_value();
}

// Exactly 64 characters of 0-9 and a-f; capital letters are refused.
bool is_digest(std::string_view text)
{
    return text.size() == 64 && std::ranges::all_of(text, [](char character) {
        return is_digit(character) || (character >= 'a' && character <= 'f');
    });
}

// An absent value passes, and the check is called only when there is something to look at.
template<typename Check>
bool holds_if_present(auto const& optional, Check check)
{
    return !optional || check(*optional);
}

bool is_utc_time(std::string_view text)
{
    return parse_utc_time(text).has_value();
}

// What a performance must have in common in all of its entries.
struct Performance {
    std::string_view program_id;
    std::string_view athlete_id;
    std::string_view horse_id;

    bool operator==(Performance const&) const = default;
};

// Holds the identifiers met so far, as views into the roster.
class RosterCheck {
public:
    explicit RosterCheck(DesktopRoster const& roster)
        : m_roster(roster)
    {
    }

    // The order of the steps matters, as each fills what the next one looks up. Meant to run once
    // for each object: a second run would meet the ids of the first and take them for duplicates.
    bool run()
    {
        return is_sound_competition()
            && std::ranges::all_of(m_roster.programs, [&](auto const& program) { return accept_program(program); })
            && std::ranges::all_of(m_roster.entries, [&](auto const& entry) { return accept_entry(entry); })
            && std::ranges::all_of(m_roster.programs, [&](auto const& program) {
                   return holds_if_present(program.draw, [&](auto const& draw) { return is_sound_draw(program, draw); });
               });
    }

private:
    bool is_sound_competition() const
    {
        auto const& competition = m_roster.competition;
        return is_canonical_id(m_roster.export_id)
            && is_canonical_id(competition.id)
            && parse_date(competition.starts_on)
            && parse_date(competition.ends_on)
            && is_utc_time(m_roster.exported_at)
            && competition.starts_on <= competition.ends_on
            && !competition.timezone.empty()
            && is_semantic_version(m_roster.core_version)
            && is_plain_number(competition.roster_version);
    }

    // Besides the form of the values, this records the program id and its class ids. A class id
    // may occur once in the whole roster, not just once in its program, so that a class leads to
    // exactly one program.
    bool accept_program(DesktopRosterProgram const& program)
    {
        return is_canonical_id(program.id)
            && is_canonical_id(program.test_id)
            && parse_date(program.day)
            && m_programs.insert(program.id).second
            && holds_if_present(program.starts_at, is_utc_time)
            && holds_if_present(program.order_in_day, [](auto order) { return order <= greatest_order_in_day; })
            && holds_if_present(program.regulation_revision_id, is_canonical_id)
            && holds_if_present(program.profile, is_sound_profile)
            && std::ranges::all_of(program.classes, [&](auto const& ranking) {
                   return is_canonical_id(ranking.id) && m_program_of_class.emplace(ranking.id, program.id).second;
               })
            && holds_if_present(program.judging, is_sound_judging);
    }

    static bool is_sound_profile(DesktopRosterProfile const& profile)
    {
        return profile.schema_version == 1 && !profile.profile_id.empty() && profile.profile_version != 0;
    }

    // No two assignments may share an id or a position, so a second judge at C is refused. An
    // empty list of assignments passes.
    static bool is_sound_judging(DesktopRosterJudging const& judging)
    {
        if (!is_canonical_id(judging.id) || judging.revision == 0 || judging.profile_version == 0
            || judging.profile_id.empty() || !is_semantic_version(judging.core_version))
            return false;
        std::unordered_set<std::string_view> ids;
        std::unordered_set<JudgingPanel> positions;
        return std::ranges::all_of(judging.assignments, [&](auto const& assignment) {
            return is_canonical_id(assignment.judge_person_id) && is_canonical_id(assignment.id)
                && ids.insert(assignment.id).second && positions.insert(assignment.position).second;
        });
    }

    bool accept_entry(DesktopRosterEntry const& entry)
    {
        if (!is_canonical_id(entry.program_id) || !is_canonical_id(entry.athlete_id) || !is_canonical_id(entry.horse_id)
            || !is_canonical_id(entry.id) || !m_entries.insert(entry.id).second)
            return false;
        // The form of class_id and the existence of the program need no checks of their own: the
        // class must be among the accepted ones, and its program must be the one the entry names.
        auto program_of_class = m_program_of_class.find(entry.class_id);
        if (program_of_class == m_program_of_class.end() || program_of_class->second != entry.program_id)
            return false;
        return holds_if_present(entry.performance_id, [&](auto const& id) {
            Performance performance { entry.program_id, entry.athlete_id, entry.horse_id };
            // emplace keeps what is already there. The first entry of a performance is compared
            // with itself and passes; a later one with another horse meets the first one's values
            // and fails.
            return is_canonical_id(id) && m_performances.emplace(id, performance).first->second == performance;
        });
    }

    // Each start must name a performance that some entry of this same program has. Positions start
    // at 1 and may not repeat, but gaps are allowed: 1, 3 passes. Performances without a start are
    // not looked for.
    bool is_sound_draw(DesktopRosterProgram const& program, DesktopRosterDraw const& draw) const
    {
        if (!is_canonical_id(draw.id) || draw.revision == 0 || !is_digest(draw.source_version))
            return false;
        std::unordered_set<std::uint32_t> positions;
        std::unordered_set<std::string_view> performances;
        return std::ranges::all_of(draw.items, [&](auto const& start) {
            auto performance = m_performances.find(start.performance_id);
            return performance != m_performances.end()
                && performance->second.program_id == program.id
                && start.position != 0
                && positions.insert(start.position).second
                && performances.insert(start.performance_id).second
                && holds_if_present(start.starts_at, is_utc_time);
        });
    }

    DesktopRoster const& m_roster;
    std::unordered_set<std::string_view> m_programs;
    std::unordered_map<std::string_view, std::string_view> m_program_of_class;
    std::unordered_set<std::string_view> m_entries;
    std::unordered_map<std::string_view, Performance> m_performances;
};

}

bool is_sound(DesktopRoster const& roster)
{
    return RosterCheck(roster).run();
}
