#pragma once

#include "scores/ResultInput.h"

// The show-jumping protocol of one performance, as the office's computers pass it to each other.

// How the rounds of a program are timed. The times are decimal texts of seconds, one for every phase of the course.
struct DesktopJumpingSetup {
    std::uint32_t revision { 0 };
    jumping::Timing timing {};
    std::vector<std::string> time_allowed;
    std::vector<std::string> time_limits;
    std::string elapsed_step;

    bool operator==(DesktopJumpingSetup const&) const = default;
    static json::Table const fields;
};

// Whether two set-ups time alike, whatever their revisions.
bool jumping_setup_matches(DesktopJumpingSetup, DesktopJumpingSetup const&);
// The same for all set-ups that time alike.
std::string jumping_setup_fingerprint(DesktopJumpingSetup const&);

struct ProtocolKey {
    Uuid program_id;
    Uuid performance_id;
    Uuid judging_revision_id;

    auto operator<=>(ProtocolKey const&) const = default;
    static json::Table const fields;
};

struct ProtocolValue {
    std::string setup_fingerprint;
    DesktopResultInput input;

    bool operator==(ProtocolValue const&) const = default;
    static json::Table const fields;
};

// What was entered, with the set-up under which it was entered.
struct Protocol {
    DesktopJumpingSetup setup;
    ProtocolValue value;

    bool operator==(Protocol const&) const = default;
    static json::Table const fields;
};
