#pragma once

#include "session/ApplicationState.h"

// How a copy on loan becomes the page's workspace, what the page knows of its rights, and how it is closed when these end.

enum class ManagedAccessMode : std::uint8_t {
    Working,
    Handoff, // the operator has lost the right; the copy is shown and backed up until another one has it
};
constexpr std::array<std::string_view, 2> spellings(ManagedAccessMode) { return { "working", "handoff" }; }

struct ManagedAccessStatus {
    ManagedAccessMode mode {};
    std::uint64_t checked_at { 0 };
    std::uint64_t expires_at { 0 };

    static json::Table const fields;
};

struct ManagedWorkspaceOpening {
    std::string slot_id;
    std::string epoch;
    WorkspaceSummary status;
    DesktopRoster roster;
    ManagedAccessStatus access;

    static json::Table const fields;
};

// Where the copy's time seems to be over, the organiser is asked whether he has prolonged the loan, and what time it is.
Result<ManagedWorkspaceOpening> open_managed_workspace(ApplicationState&, std::string const& slot_id, std::string const& operator_code);

enum class ManagedVerification : std::uint8_t {
    Confirmed,
    Unavailable, // the service did not answer; the copy goes on by what is known of it
};
constexpr std::array<std::string_view, 2> spellings(ManagedVerification) { return { "confirmed", "unavailable" }; }

struct ManagedWorkspaceState {
    struct Closed {
    };
    struct Active {
        std::string epoch;
        ManagedAccessStatus access;
        ManagedVerification verification {};

        static json::Table const fields;
    };

    std::variant<Closed, Active> state;

    static json::Variants const variants;
};

// Asks the organiser how the right to the open copy stands. The page learns of a change by a new epoch: whatever it has under way
// under the old one ends there. A copy whose time is over is closed.
Result<ManagedWorkspaceState> refresh_managed_workspace(ApplicationState&, std::string const& epoch);

// Someone else is about to sign in: closes the copy if one is open. workspace_busy while it is in use.
Result<> close_managed_workspace(ApplicationState&);
