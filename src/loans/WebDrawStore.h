#pragma once

#include "roster/OpenCompetition.h"
#include "service/WebDraw.h"

// How far the exchange of each program's start order with the organiser's web service has come. It belongs to one copy on
// loan: a backup, which only that copy can take in again, takes it along, and a newer roster does not.

// What the operator has decided. It is stored before the service hears of it, and only the same decision may follow, since nobody
// knows whether the service has taken it already.
struct WebDrawAttempt {
    WebDrawDecision decision {};
    std::string reason;

    bool operator==(WebDrawAttempt const&) const = default;
    static json::Table const fields;
};

// What the operator decides on.
struct WebDrawReview {
    std::uint32_t local_revision { 0 };
    std::vector<WebDrawItem> items; // the local revision as the service would take it
    bool conflict { false }; // the service has another start order
    bool can_send_desktop { false };
    std::string expires_at;
    std::optional<WebDrawAttempt> attempt;

    bool operator==(WebDrawReview const&) const = default;
    static json::Table const fields;
};

// The same with all that the service wants to hear again.
struct PendingWebDraw {
    std::string grant_id;
    std::uint32_t grant_revision { 0 };
    json::Value proposal; // as draw/DrawExport.h writes it
    std::optional<std::uint32_t> local_head_at_preview; // the latest local revision
    Uuid lease_id;
    std::uint32_t expected_revision { 0 };
    std::string expected_source_version;
    std::optional<Uuid> conflict_id;
    std::optional<Uuid> web_revision_id;
    WebDrawReview view;

    static json::Table const fields;
};

struct CachedWebDraw {
    std::optional<WebDrawRevision> current; // as the service last told it
    bool web_stale { false };
    std::optional<PendingWebDraw> review;

    static json::Table const fields;
};

// Empty for a program whose start order was never exchanged. A program that the roster does not have is draw_program_invalid.
Result<CachedWebDraw> load_web_draw(OpenCompetition&, std::string_view program_id);

// draw_input_invalid for more than 8 MiB of JSON.
Result<> save_web_draw(OpenCompetition&, std::string_view program_id, CachedWebDraw const&);
