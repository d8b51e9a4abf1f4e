#pragma once

#include "draw/DrawRecords.h"
#include "results/ResultsProfile.h"
#include "results/ResultsStore.h"

// The results of one program as the page and the reports show them.

// One line of the judging sheet.
struct DesktopResultElement {
    std::string id;
    std::string label;
    std::string source_number;
    Decimal max_mark;
    Decimal mark_step;
    Decimal coefficient;

    static json::Table const fields;
};

struct DesktopResultProfile {
    JudgingRules rules {};
    std::string label;
    std::vector<DesktopResultElement> elements; // none in show jumping
    std::uint16_t phase_count { 0 }; // 0 in dressage
    std::vector<DesktopJudgeAssignment> assignments;
    std::string decision_assignment_id;

    static json::Table const fields;
};

// A performance, whether it has a result or not.
struct DesktopResultRow {
    std::string performance_id;
    std::vector<std::string> entry_ids;
    std::optional<std::uint16_t> position; // in the start list
    std::optional<std::string> start_number;
    std::optional<DesktopSavedResult> current; // the latest

    static json::Table const fields;
};

struct DesktopResultPlace {
    std::string class_id;
    std::string entry_id;
    std::optional<std::uint16_t> place;
    bool shared { false };

    static json::Table const fields;
};

struct DesktopResultsView {
    DesktopResultProfile profile;
    std::optional<DesktopJumpingSetup> jumping_setup;
    std::vector<DesktopResultRow> rows; // in the order of the starts
    // Class by class, the best first. A class has places once all its entries have confirmed results.
    std::vector<DesktopResultPlace> places;
    std::optional<DesktopOfficeDraw> office; // as the program's draw has it

    static json::Table const fields;
};

// A stored result of a performance that the program does not have is storage_unavailable.
Result<DesktopResultsView> build_results_view(DesktopRoster const&, ProgramResultsProfile const&, DesktopProgramDraw const&, StoredResults);
