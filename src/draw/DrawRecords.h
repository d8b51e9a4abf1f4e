#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/Record.h"

// The start order of a program, as it is asked for, previewed, saved, and sent to the page and to other computers.

enum class DesktopDrawSource : std::uint8_t {
    Imported, // came with the roster
    Generated, // drawn from a seed
    Manual,
};

constexpr std::array<std::string_view, 3> spellings(DesktopDrawSource)
{
    return { "imported", "generated", "manual" };
}

struct DesktopDrawBreak {
    std::uint16_t after_position { 0 };
    std::uint32_t duration_seconds { 0 };

    bool operator==(DesktopDrawBreak const&) const = default;
    static json::Table const fields;
};

struct DesktopDrawSchedule {
    std::string start_time; // 09:30 or 09:30:00, on the program's day and in the competition's time zone
    std::uint32_t duration_seconds { 0 }; // of one start
    std::vector<DesktopDrawBreak> breaks;

    bool operator==(DesktopDrawSchedule const&) const = default;
    static json::Table const fields;
};

// What the secretary asks for. An order by hand lists the performances, a drawn one has a seed, and with neither a new
// seed is made.
struct DesktopDrawProposal {
    std::uint32_t expected_revision { 0 }; // the saved revision that it follows, 0 when there is none
    std::uint16_t min_rider_gap { 0 }; // other starts between two of the same rider
    std::uint16_t min_horse_gap { 0 };
    std::optional<DesktopDrawSchedule> schedule;
    std::optional<std::vector<std::string>> order;
    std::optional<std::string> seed;

    bool operator==(DesktopDrawProposal const&) const = default;
    static json::Table const fields;
};

struct DesktopDrawItem {
    std::string performance_id;
    std::uint16_t position { 0 }; // from 1
    std::optional<std::string> start_number;
    std::optional<std::string> starts_at; // a time in UTC

    bool operator==(DesktopDrawItem const&) const = default;
    static json::Table const fields;
};

// A start list.
struct DesktopDrawList {
    DesktopDrawSource source { DesktopDrawSource::Imported };
    std::vector<DesktopDrawItem> items; // the first start first
    std::optional<std::uint32_t> imported_revision;
    std::optional<std::string> seed;
    std::optional<bool> uniform; // for a drawn order: every possible order had the same chance
    std::optional<std::string> finishes_at; // when the last start is over
    std::optional<std::string> core_version; // absent in an imported list

    bool operator==(DesktopDrawList const&) const = default;
    static json::Table const fields;
};

// One revision of a program's start order. Revisions count from 1; none is ever changed.
struct DesktopSavedDraw {
    std::uint32_t revision { 0 };
    DesktopDrawProposal proposal;
    DesktopDrawList list;
    std::string token; // of the preview that was saved
    std::optional<std::string> reason; // why it replaced the order before it

    bool operator==(DesktopSavedDraw const&) const = default;
    static json::Table const fields;
};

struct DesktopDrawPreview {
    DesktopDrawProposal proposal; // with the seed that was used
    DesktopDrawList list;
    std::string token; // names exactly this preview; without it nothing is saved

    static json::Table const fields;
};

struct DesktopDrawRow {
    std::string performance_id;
    std::vector<std::string> entry_ids;
    std::optional<std::string> start_number;

    bool operator==(DesktopDrawRow const&) const = default;
    static json::Table const fields;
};

// A start order that the coordinator of an office has confirmed for all.
struct DesktopConfirmedDraw {
    std::uint32_t revision { 0 }; // of the coordinator
    DesktopDrawList list;
    DesktopDrawProposal settings; // of the list
    bool is_own { false }; // this computer has confirmed it, as the revision of that number which is saved here

    bool operator==(DesktopConfirmedDraw const&) const = default;
    static json::Table const fields;
};

// What an office that shares its start orders means for a program on this computer (coordination/OrderInForce.h).
struct DesktopOfficeDraw {
    std::optional<DesktopConfirmedDraw> in_force; // a confirmed order, on the coordinator too; nothing where none holds
    bool overrules_saved { false }; // while another one is saved here, or came with the roster
    bool has_coordinated { false }; // this computer has confirmed orders alone, and follows nobody
    bool is_restored { false }; // another one has, and a backup has brought its orders here

    bool operator==(DesktopOfficeDraw const&) const = default;
    static json::Table const fields;
};

// A program with its start order.
struct DesktopProgramDraw {
    std::uint32_t revision { 0 }; // 0 when none is saved
    std::vector<DesktopDrawRow> rows; // the starts, in an order that never changes
    std::optional<DesktopDrawList> current; // the saved list, else the imported one
    std::optional<DesktopDrawProposal> settings; // of the saved list
    std::optional<DesktopOfficeDraw> office; // nothing where no order was ever confirmed

    bool operator==(DesktopProgramDraw const&) const = default;
    static json::Table const fields;
};
