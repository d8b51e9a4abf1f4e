#pragma once

#include "managed/SlotAccess.h"
#include "workspace/WorkspaceDatabases.h"

// Codes that were given out to operators and not used yet. Forgotten with the program, or after an hour.
class PendingOperatorCodes {
public:
    void add(Channel, std::string account_id, OperatorCode const&);
    bool contains(Channel, std::string_view account_id, OperatorCode const&) const;
    void remove(Channel, std::string_view account_id, OperatorCode const&);

private:
    struct Entry {
        Channel channel;
        std::string account_id;
        OperatorCode code;
        std::uint64_t expires_at; // in milliseconds since the computer started

        bool is(Channel, std::string_view account_id, OperatorCode const&) const;
    };

    mutable std::mutex m_mutex;
    std::vector<Entry> m_entries;
};

// What the program needs to work with competitions on loan. One object for as long as it runs.
struct ManagedStorage {
    AuthorizationStore store;
    WorkspaceDatabases& databases;
    OrganiserGates gates {};
    PendingOperatorCodes pending_codes {};

    std::filesystem::path const& root() const { return store.folder(); }
};

// What an operator has typed is the code of his account on this computer, or one that was given out for it just now.
struct OperatorProof {
    OperatorCode code;
    bool is_new;
};

// managed_operator_code_invalid for all else; a wrong code counts.
Result<OperatorProof> prove_operator(Authorization&, ManagedStorage const&, Channel, std::string_view account_id, std::optional<std::string> const& typed_code);

// From now on the code is the account's. Take it from the pending ones once that is stored.
Result<> keep_operator(Authorization&, Channel, std::string_view account_id, OperatorProof const&);
