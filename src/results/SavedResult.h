#pragma once

#include "core/ranking/Ranking.h"
#include "scores/ResultInput.h"

// The result of a performance, as it is saved. Every save is a further revision; none is ever changed.

// What lists and reports show of a result. Figures of the other discipline are absent, as are those that only a finished
// performance has.
struct DesktopResultSummary {
    ResultStatus status {};
    std::optional<Decimal> final_percentage;
    std::optional<Decimal> median_percentage;
    std::optional<Decimal> mean_score;
    std::optional<Decimal> max_mean_score;
    std::optional<Decimal> total_faults;
    std::optional<Decimal> ranking_time; // in seconds

    bool operator==(DesktopResultSummary const&) const = default;
    static json::Table const fields;
};

struct DesktopSavedResult {
    std::uint32_t revision { 0 }; // from 1
    DesktopResultInput input;
    bool paper_confirmed { false };
    std::optional<std::string> operator_name;
    std::optional<std::string> reason; // of a correction
    std::optional<DesktopResultSummary> summary; // only of a confirmed result; a draft has none

    bool operator==(DesktopSavedResult const&) const = default;
    static json::Table const fields;
};

// A save as the page sends it, with the revisions that the operator saw.
struct DesktopResultSaveCommand {
    std::uint32_t expected_revision { 0 }; // 0 when the performance had no result
    std::optional<std::uint32_t> expected_setup_revision;
    DesktopResultInput input;
    bool paper_confirmed { false };
    std::optional<std::string> operator_name;
    std::optional<std::string> reason;

    static json::Table const fields;
};

// A saved result as it is stored, with what it was judged and computed by.
struct ResultDocument {
    std::uint32_t schema_version { 1 };
    std::string profile_id;
    std::uint32_t profile_version { 0 };
    std::string judging_revision_id;
    std::uint32_t judging_revision { 0 };
    std::string decision_assignment_id;
    std::string core_version;
    std::optional<std::uint32_t> setup_revision;
    DesktopSavedResult saved;
    // The whole answer of the rules for a confirmed result: a dressage::ComputeResponse or a jumping::Response
    // (results/Calculation.h).
    std::optional<json::Value> calculation;

    bool operator==(ResultDocument const&) const = default;
    static json::Table const fields;
};
