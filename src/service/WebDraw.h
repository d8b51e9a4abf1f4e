#pragma once

#include "json/Record.h"

// The start order of a program on the organiser's web service, and what the service answers about it. Its records may have
// members that this program does not know.

struct WebDrawItem {
    Uuid performance_id;
    std::uint32_t position { 0 };
    std::optional<std::string> starts_at; // as the service writes it

    bool operator==(WebDrawItem const&) const = default;
    static json::Table const fields;
};

struct WebDrawRevision {
    Uuid id;
    std::uint32_t revision { 0 };
    std::vector<WebDrawItem> items;

    bool operator==(WebDrawRevision const&) const = default;
    static json::Table const fields;
};

// Whose start order stands where the two differ.
enum class WebDrawDecision : std::uint8_t {
    Desktop,
    Web,
};
constexpr std::array<std::string_view, 2> spellings(WebDrawDecision) { return { "desktop", "web" }; }

struct CurrentWebDraw {
    std::string competition_id;
    Uuid program_id;
    std::optional<WebDrawRevision> current;
    bool stale { false }; // the roster has changed since

    static json::Table const fields;
};

// What would become of the start order that this computer proposes.
struct WebDrawPreview {
    Uuid program_id;
    std::uint32_t expected_revision { 0 };
    std::string source_version;
    std::vector<WebDrawItem> items;
    std::vector<std::string> next_actions; // "save": the proposal can be confirmed

    static json::Table const fields;
};

// The service keeps the program as it was previewed until the lease ends.
struct LeasedWebDraw {
    Uuid lease_id;
    std::string expires_at;
    std::optional<Uuid> conflict_id;
    std::optional<WebDrawRevision> current;
    WebDrawPreview preview;

    static json::Table const fields;
};

struct ConfirmedWebDraw {
    WebDrawRevision revision;

    static json::Table const fields;
};

struct DecidedWebDraw {
    WebDrawDecision decision {};
    Uuid decided_web_revision_id;

    static json::Table const fields;
};
