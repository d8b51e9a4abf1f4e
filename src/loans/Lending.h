#pragma once

#include "session/ApplicationState.h"

// How a competition on loan comes to this computer, how the loan is prolonged, and how it goes to another account. The organiser is
// asked in the name of the account that is signed in. What he answers are the rights to the copy.

// A new code for the operator who is signed in. The first copy that he gets with it makes it his on this computer.
Result<std::string> generate_managed_operator_code(ApplicationState&);

Result<SlotAccess> prepare_managed_workspace(ApplicationState&, Uuid const& competition, Channel, std::optional<std::string> const& operator_code);

Result<SlotAccess> renew_managed_workspace(ApplicationState&, std::string const& slot_id, std::string const& operator_code);

// Takes over the open copy, whose account has lost its right, and closes it.
Result<SlotAccess> accept_managed_workspace_handoff(ApplicationState&, std::string const& epoch, std::optional<std::string> const& operator_code);
// The same where that was broken off and the copy is closed.
Result<SlotAccess> resume_managed_workspace_handoff(ApplicationState&, std::string const& slot_id, std::string const& previous_operator_code, std::optional<std::string> const& operator_code);

// What the organiser issues for a competition, with the status key of the copy to be.
struct PreparedGrant {
    IssuedGrant issued;
    std::string status_key;
};

// For who holds the account.
Result<PreparedGrant> ask_for_grant(ApplicationState&, Uuid const& competition);

// Makes a copy of what the organiser has issued just now (managed/ManagedSlots.h). Where the grant seems to be over already, this
// computer's clock once ran ahead, and the organiser is asked what time it is.
Result<SlotAccess> install_issued_copy(ApplicationState&, Channel, IssuedGrant const&, std::string const& status_key, std::optional<std::string> const& operator_code, std::optional<SignedOfflineDocument> const& peer_permit = {});
