#pragma once

#include "service/LoanRecords.h"

// What the organiser states about a competition on loan, and what can be proven of it later without the internet.

// The right of one account to work with a competition on one computer, for at most three days. A renewal is the same grant
// with a higher revision; another account or another roster has another grant. Times are seconds since 1970.
struct OfflineGrant {
    std::string grant_id;
    std::string account_id;
    std::string installation_id;
    std::string workspace_id;
    std::string competition_id;
    std::string package_sha256;
    std::uint64_t issued_at { 0 };
    std::uint64_t expires_at { 0 };
    std::uint32_t revision { 0 };
    Channel channel {};

    bool operator==(OfflineGrant const&) const = default;

    // Names what stays the same when the grant is renewed.
    std::string binding_text() const;
};

enum class Handoff : std::uint8_t {
    None,
    Pending, // the account has lost its right, and nobody has it yet
    Completed, // another account has it
};

// The state of a grant when it was asked for.
struct StatusReceipt {
    std::string grant_id;
    std::string nonce; // of the question
    std::uint64_t issued_at { 0 };
    std::uint32_t revision { 0 };
    Channel channel {};
    Handoff handoff {};
};

enum class LanRole : std::uint8_t {
    Coordinator,
    Peer,
};
constexpr std::array<std::string_view, 2> spellings(LanRole) { return { "coordinator", "peer" }; }

// The right of a grant's computer to take part in the start orders of the local network.
struct LanPermit {
    OfflineGrant grant;
    LanRole role {};

    bool operator==(LanPermit const&) const = default;
};
