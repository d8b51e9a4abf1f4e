#pragma once

#include "backup/DesktopBackup.h"
#include "roster/RosterComparison.h"

// A newer roster of the same competition. The workspace that is open keeps the roster that it was made with; an update
// makes a new workspace with the newer one, which takes over every start order, set-up and result. So only a roster that
// adds entries and classes can be taken over, and whatever else it changes is a blocker.

enum class DesktopRosterUpdateBlockerKind : std::uint8_t {
    Competition, // all that differ from the open roster: first the competition itself
    OlderExport, // not strictly newer
    CoreVersion,
    Programs, // some are missing or added
    Program,
    Judging,
    Classes, // one is missing or differs
    Entry, // likewise
    ExistingPerformance, // the added entry would change a start that is drawn and judged already
    IncomingStart,
    ImportedStarts, // the start order came with the open roster alone
    PendingScores, // marks of several computers differ
    PendingJumping,
    LanDraw, // the start orders are shared with other computers
    NoAdditions,
};

constexpr std::array<std::string_view, 15> spellings(DesktopRosterUpdateBlockerKind)
{
    return {
        "competition", "older_export", "core_version", "programs", "program", "judging", "classes", "entry",
        "existing_performance", "incoming_start", "imported_starts", "pending_scores", "pending_jumping", "lan_draw", "no_additions"
    };
}

struct DesktopRosterUpdateBlocker {
    DesktopRosterUpdateBlockerKind kind {};
    std::optional<std::string> id; // of what is concerned, unless that is the whole roster or workspace

    bool operator==(DesktopRosterUpdateBlocker const&) const = default;
    static json::Table const fields;
};

struct DesktopRosterUpdatePreview {
    DesktopRosterComparison comparison;
    std::vector<DesktopRosterUpdateBlocker> blockers; // none: the update may go ahead
    std::uint32_t added_entries { 0 };
    std::uint32_t added_classes { 0 };
    std::string token; // names both packages and every record of the workspace

    static json::Table const fields;
};

Result<DesktopRosterUpdatePreview> preview_roster_update(OpenCompetition&, std::string_view package, std::string_view transfer_code);

struct UpdatedWorkspace {
    Connection database; // in memory
    OpenRoster open;
};

// Makes the new workspace and leaves the open one as it is. roster_conflict unless the token is the one of the preview,
// nothing has changed since, and there are no blockers.
Result<UpdatedWorkspace> update_roster_from_package(OpenCompetition&, std::string_view package, std::string_view transfer_code, std::string_view token);

// The same, saved as a backup that opens with the code of the new package.
Result<SavedFileLocation> export_roster_update(OpenCompetition&, std::filesystem::path const& workspace_folder, std::string_view package, std::string_view transfer_code, std::string_view token);
