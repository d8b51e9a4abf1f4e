#pragma once

#include "session/ApplicationState.h"

// How the computers of an office get copies of one competition on loan, and permits to share their start orders
// (managed/LanPermits.h): one invites, and the others redeem its invitation.

struct ManagedLanReadiness {
    bool ready { false };
    bool can_coordinate { false };
    bool can_refresh { false };

    static json::Table const fields;
};

Result<ManagedLanReadiness> read_managed_lan_readiness(ApplicationState&, std::string const& epoch);

// A new permit for the open copy, whose grant has changed since it got the last one.
Result<ManagedLanReadiness> refresh_managed_lan_permit(ApplicationState&, std::string const& epoch);

struct ManagedLanInviteCode {
    std::string code;
    std::uint64_t expires_at { 0 };

    static json::Table const fields;
};

// Who invites others coordinates the start orders, and gets the permit for it with the invitation.
Result<ManagedLanInviteCode> create_managed_lan_invite(ApplicationState&, std::string const& epoch);

// Makes a copy with a permit. Who redeems an invitation again, because the answer got lost, gets the same copy.
Result<SlotAccess> redeem_managed_lan_invite(ApplicationState&, Channel, std::string const& code, std::string const& operator_code);
