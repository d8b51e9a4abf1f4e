#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/Record.h"

// A document of the competition office, as the page shows it and as it is saved: tables of texts that are ready to print.

enum class DesktopReportKind : std::uint8_t {
    MasterList,
    StartList,
    CoordinatorStartList, // as a coordinator on the local network has confirmed it
    TechnicalResults,
    FinalProtocol,
};

constexpr std::array<std::string_view, 5> spellings(DesktopReportKind)
{
    return { "master_list", "start_list", "coordinator_start_list", "technical_results", "final_protocol" };
}

// What a kind of document is.
struct ReportForm {
    enum class Scope {
        AllPrograms,
        Program,
        Class, // of one program
    };
    enum class Content {
        Entries,
        SavedStarts, // of this computer
        ConfirmedStarts,
        Results,
    };

    std::string_view title;
    Scope covers;
    Content holds;
};

constexpr ReportForm form_of(DesktopReportKind kind)
{
    using enum ReportForm::Scope;
    using enum ReportForm::Content;
    switch (kind) {
    case DesktopReportKind::MasterList:
        return { "Мастер-лист", AllPrograms, Entries };
    case DesktopReportKind::StartList:
        return { "Стартовый протокол", Program, SavedStarts };
    case DesktopReportKind::CoordinatorStartList:
        return { "Подтверждённый стартовый лист", Program, ConfirmedStarts };
    case DesktopReportKind::TechnicalResults:
        return { "Технические результаты", Class, Results };
    case DesktopReportKind::FinalProtocol:
        return { "Итоговый протокол", AllPrograms, Results };
    }
    __builtin_unreachable();
}

// Names the program and the class that the document covers, and no others.
struct DesktopReportSelection {
    DesktopReportKind kind {};
    std::optional<std::string> program_id;
    std::optional<std::string> class_id;

    static json::Table const fields;
};

struct DesktopReportColumn {
    std::string heading;
    std::optional<std::string> group; // the heading that it shares with the columns beside it
    std::uint16_t width { 0 }; // in characters

    bool operator==(DesktopReportColumn const&) const = default;
    static json::Table const fields;
};

struct DesktopReportRow {
    std::vector<std::string> cells; // one for each column
    std::vector<std::string> entry_ids;
    std::optional<std::string> performance_id;
    std::optional<std::uint32_t> result_revision;

    static json::Table const fields;
};

struct DesktopReportSection {
    std::string heading;
    std::string program_id;
    std::optional<std::string> class_id;
    std::optional<std::string> judging_revision_id;
    std::vector<std::string> notes;
    std::vector<DesktopReportColumn> columns;
    std::vector<DesktopReportRow> rows;

    static json::Table const fields;
};

struct DesktopReportDocument {
    DesktopReportKind kind {};
    std::string title;
    std::vector<std::string> headings;
    std::vector<std::string> warnings;
    bool preliminary { true };
    std::string mark; // what else must stand on every sheet; left out when empty
    std::string sheet_heading; // which start list it is, for the sheets after the first; those of other documents have the headings of their sections
    std::vector<DesktopReportSection> sections;

    static json::Table const fields;
};

struct DesktopReportPreview {
    std::string token; // names exactly this document and the data behind it; without it nothing is saved
    DesktopReportDocument model;

    static json::Table const fields;
};
