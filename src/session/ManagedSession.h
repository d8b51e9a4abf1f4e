#pragma once

#include <functional>
#include <memory>

#include "managed/ManagedSlots.h"

// A newer roster that was fetched for the open copy and waits for its operator's consent.
struct StagedRosterUpdate {
    std::string epoch;
    std::string token; // the page's
    std::string preview_token; // of the comparison that the operator has seen
    IssuedGrant issued;
    OfflineGrant grant;
    std::string status_key;
    std::uint64_t staged_at { 0 }; // in milliseconds since the computer started
};

// An invitation that this computer has begun to redeem. Whoever redeems it again asks for the same, so that the organiser lends
// nothing twice.
struct LanInviteRedemption {
    Channel channel {};
    InviteRedemption request;
    std::optional<std::string> slot_id; // of the copy that came of it
};

// The competition on loan that is the page's workspace, if one is. It is bound to the epoch under which the page opened it, and
// changes only under a session claim: whoever holds a command scope keeps it as it is.
class ManagedSession {
public:
    struct OpenCopy {
        std::string epoch;
        std::shared_ptr<OpenManagedSlot const> slot; // whoever keeps it keeps the copy from being opened again
        SlotStatus status {}; // that the page knows
    };

    // Nothing when the open workspace is an ordinary one, or none is open.
    std::optional<OpenCopy> open_copy() const;
    // Others can open the copy again, and what was staged for it is gone.
    void close();

    // A copy belongs to the account that is signed in. Someone else may sign in while it is being opened, and then it must not
    // come up: opening begins with the generation, and the step that makes the copy the page's workspace does not run in another.
    std::uint64_t account_generation() const;
    Result<> open(std::uint64_t account_generation, std::function<Result<OpenCopy>()> const& step);
    // Answers what is open and has to be closed.
    std::optional<OpenCopy> change_account();

    // The same copy under a new epoch.
    void rebind(OpenCopy);

    std::optional<StagedRosterUpdate> staged_update() const;
    void stage_update(std::optional<StagedRosterUpdate>);

    // One newer roster at a time, one exchange of marks, and one of start orders.
    std::mutex roster_update_gate;
    std::mutex exchange_gate;
    std::mutex draw_gate;

    // For one redemption at a time, which is kept for who comes in next.
    std::mutex redemption_gate;
    std::optional<LanInviteRedemption> redemption;

private:
    mutable std::mutex m_mutex; // guards all below
    std::optional<OpenCopy> m_open;
    std::optional<StagedRosterUpdate> m_staged_update;
    std::uint64_t m_account_generation { 0 };
};

// Nobody waits at a gate: workspace_busy while someone else is in.
Result<std::unique_lock<std::mutex>> enter(std::mutex& gate);
