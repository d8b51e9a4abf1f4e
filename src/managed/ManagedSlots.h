#pragma once

#include "managed/ManagedStorage.h"
#include "managed/SlotFolders.h"
#include "workspace/CopyDates.h"

// Competitions that the organiser lends to this computer, each a copy in a slot of its own.

struct ManagedWorkspaceEntry {
    std::string id;
    bool unavailable { false }; // only a backup can bring it back, if anything

    static json::Table const fields;
};

// In the order in which they came.
Result<std::vector<ManagedWorkspaceEntry>> list_managed_slots(ManagedStorage const&);

// Of the copies that can be read.
Result<std::vector<CopyDates>> list_managed_copy_dates(ManagedStorage const&);

Result<std::string> read_installation_id(ManagedStorage const&);

// Makes a slot of what the organiser has issued, for the operator who has shown his code. roster_conflict when there is a copy
// of that competition already. An invited computer gets its permit with the copy (managed/LanPermits.h).
Result<SlotAccess> install_managed_slot(ManagedStorage&, Channel, IssuedGrant const&, std::string const& status_key, std::optional<std::string> const& operator_code, std::optional<SignedOfflineDocument> const& peer_permit = {});

// A copy in use. Nobody else can open, renew, restore or hand it over as long as this object lives.
struct OpenManagedSlot {
    FileLock lock;
    std::filesystem::path folder;
    SlotAccess access; // when it was opened
    OpenRoster roster;
    WorkspaceSummary status;

    UnlockedSlot unlocked() const { return { access, roster.key }; }
};

// Checks the code alone, and answers the copy's rights whatever they are. Nobody may have it open.
Result<UnlockedSlot> unlock_managed_slot(ManagedStorage const&, std::string_view slot_id, std::string_view operator_code);

// Opens a copy whose status allows it.
Result<OpenManagedSlot> open_managed_slot(ManagedStorage const&, std::string_view slot_id, std::string_view operator_code);

// Makes a new slot of a copy whose roster was updated. The old one stays as it is.
struct UpdatedCopy {
    Connection& workspace;
    SignedOfflineDocument grant;
    Bytes32 roster_key;
    std::string status_key;
};
Result<SlotAccess> install_updated_copy(ManagedStorage const&, OpenManagedSlot const&, UpdatedCopy const&, std::string_view operator_code);

// The rights of a copy as they are now. managed_access_denied when its grant is another than when it was unlocked.
Result<SlotAccess> read_slot_access(ManagedStorage const&, SlotAccess const& earlier);
