#pragma once

#include "managed/SlotAccess.h"

// What the families of commands for copies on loan share.

namespace commands {

// What the page gets once a copy was prepared, renewed, handed over or restored.
struct ManagedOperatorCodeStatus {
    std::string slot_id;
    std::optional<std::string> operator_code; // always absent: the page knows the code, and a secret is not sent back
    std::uint64_t checked_at { 0 };
    std::uint64_t expires_at { 0 };

    static json::Table const fields;
};

ManagedOperatorCodeStatus code_status_of(SlotAccess const&);

}
