#pragma once

#include "roster/RosterPackage.h"

// What a newer export of a competition changes, in words for the secretary. Each side is told by its own roster, with the
// names and the time zone that stand there.

enum class DesktopRosterChangeKind : std::uint8_t {
    Added,
    Removed,
    Changed,
};

constexpr std::array<std::string_view, 3> spellings(DesktopRosterChangeKind)
{
    return { "added", "removed", "changed" };
}

struct DesktopRosterChange {
    std::string id; // of the competition, program or entry; of the performance for a start
    DesktopRosterChangeKind kind { DesktopRosterChangeKind::Changed };
    std::optional<std::string> previous; // absent for what is added
    std::optional<std::string> incoming; // absent for what is removed
    std::vector<std::string> changed_fields; // their names; only for what is changed

    bool operator==(DesktopRosterChange const&) const = default;
    static json::Table const fields;
};

struct DesktopRosterComparison {
    std::string current_version;
    std::string incoming_version;
    std::string current_exported_at;
    std::string incoming_exported_at;
    std::optional<DesktopRosterChange> competition;
    // Ordered by identifier.
    std::vector<DesktopRosterChange> programs;
    std::vector<DesktopRosterChange> entries;
    std::vector<DesktopRosterChange> starts; // of the start orders that come with the rosters

    bool operator==(DesktopRosterComparison const&) const = default;
    static json::Table const fields;
};

// Whether a program is judged alike in two exports, whatever the order of its judges. A further revision is not alike: the
// results name the one under which they were entered.
bool have_same_judging(DesktopRosterProgram const&, DesktopRosterProgram const&);

// Rosters of two competitions are roster_different_competition.
Result<DesktopRosterComparison> build_roster_comparison(DesktopRoster const& current, DesktopRoster const& incoming);

// The same with a roster that is still in its package.
Result<DesktopRosterComparison> compare_roster_package(DesktopRoster const& current, std::string_view package, std::string_view transfer_code);
