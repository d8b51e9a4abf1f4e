#pragma once

#include <condition_variable>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "base/Result.h"

class CommandScope;
class WorkspaceSessionClaim;

// Which workspace the page works in, and who uses it. A workspace gets a new epoch, a random identifier, each time it is
// opened, and the page names that epoch with every command. So a command never runs in another workspace than the page
// shows, and a workspace is never replaced under a running command:
//
// - a command holds a CommandScope while it works; any number of them may be held at once;
// - what opens, closes or replaces the workspace holds a WorkspaceSessionClaim; there is one at a time, and none while a
//   command scope is held.
//
// Who comes too early is refused with workspace_busy, who names another epoch with workspace_changed. Only a claim can wait until
// the workspace is free, and then it is the next: commands are refused meanwhile, as they are under the claim.
class WorkspaceScopes {
public:
    enum class WhenInUse {
        Refuse,
        Wait,
    };

    // Without an epoch only while no workspace is open; the command then works in the program's own data folder.
    Result<CommandScope> claim_command_scope(std::optional<std::string> const& epoch);

    bool is_open();

    // To open a workspace that is yet to be made; none may be open.
    Result<WorkspaceSessionClaim> claim_current_workspace();
    // To open the workspace in this folder; no other may be open.
    Result<WorkspaceSessionClaim> claim_workspace_with_path(std::filesystem::path folder);
    // To have the open workspace to oneself for a while.
    Result<WorkspaceSessionClaim> claim_workspace_by_id(std::string const& epoch, WhenInUse = WhenInUse::Refuse);
    // To close what the page has open. Without an epoch that is no workspace, but perhaps a roster in the data folder.
    Result<WorkspaceSessionClaim> claim_workspace_if_epoch(std::optional<std::string> const& epoch);
    // To close whatever is open once there is no page to name it. Waits until it is free.
    WorkspaceSessionClaim claim_abandoned_workspace();

private:
    friend CommandScope;
    friend WorkspaceSessionClaim;

    enum class State {
        Closed,
        Open,
        // A workspace was open and has been closed. Commands are refused until one is opened, so that a page that has
        // not noticed does not go on in the data folder.
        Invalidated,
        // There is a session claim.
        Busy,
    };

    struct OpenWorkspace {
        std::string epoch;
        std::filesystem::path folder;
    };

    struct Current {
        State state { State::Closed };
        // Shared, so that nothing that happens under the lock can fail.
        std::shared_ptr<OpenWorkspace const> workspace;

        bool is_named_by(std::optional<std::string> const& epoch) const;
    };

    template<typename Admission>
    Result<WorkspaceSessionClaim> claim(ErrorCode refusal, Admission const& admits, WhenInUse = WhenInUse::Refuse);
    void set_current(Current);

    std::mutex m_mutex; // guards all below
    std::condition_variable m_freed; // by a claim or the last command scope
    Current m_current;
    std::size_t m_command_scopes { 0 };
    std::size_t m_waiting_claims { 0 };
};

// A command's hold on its workspace, until it is destroyed.
class CommandScope {
public:
    // The folder of the open workspace, or null when none is open.
    std::filesystem::path const* folder() const { return m_workspace ? &m_workspace->folder : nullptr; }

private:
    friend WorkspaceScopes;

    struct End {
        void operator()(WorkspaceScopes*) const;
    };

    CommandScope(WorkspaceScopes& scopes, std::shared_ptr<WorkspaceScopes::OpenWorkspace const> workspace)
        : m_scopes(&scopes)
        , m_workspace(std::move(workspace))
    {
    }

    std::unique_ptr<WorkspaceScopes, End> m_scopes;
    std::shared_ptr<WorkspaceScopes::OpenWorkspace const> m_workspace;
};

// The sole hold on the workspace. Destroying it without a successful commit or release puts back what was open before,
// epoch included.
class WorkspaceSessionClaim {
public:
    // Whether a workspace was open. Only that same one can then be opened with this claim.
    bool is_reopening() const { return previous().state == WorkspaceScopes::State::Open; }

    // Makes the workspace in this folder the open one and answers its new epoch. The folder must be the claimed one.
    Result<std::string> commit(std::filesystem::path const& folder);

    // Closes the workspace that was open.
    Result<> release();

private:
    friend WorkspaceScopes;

    struct PutBack {
        WorkspaceScopes::Current previous;
        void operator()(WorkspaceScopes* scopes) const { scopes->set_current(previous); }
    };

    WorkspaceSessionClaim(WorkspaceScopes& scopes, WorkspaceScopes::Current previous)
        : m_scopes(&scopes, { std::move(previous) })
    {
    }

    WorkspaceScopes::Current const& previous() const { return m_scopes.get_deleter().previous; }
    Result<> prepare_epoch();

    std::unique_ptr<WorkspaceScopes, PutBack> m_scopes;
    // Absent in a claim that can only close.
    std::optional<std::string> m_new_epoch;
    // Absent when any folder may be opened.
    std::optional<std::filesystem::path> m_folder;
};
