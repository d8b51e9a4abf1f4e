#pragma once

#include <variant>

#include "coordination/DrawReserve.h"
#include "draw/DrawRecords.h"

// What the computers of an office say to each other about start orders. The coordinator answers every request with a
// reply. The same records are also sealed, digested and sent to the page, so their texts must never change.

// A start order that a computer proposes to the coordinator.
struct LanDrawCandidate {
    std::string program_id;
    std::string command_id; // the same each time this order is sent, so that it is never confirmed twice
    DesktopDrawProposal proposal;
    std::vector<DesktopDrawItem> items;

    static json::Table const fields;
};

// Names one confirmed order.
struct LanDrawCursor {
    std::string coordinator_id;
    std::uint32_t revision { 0 };
    std::string token;

    bool operator==(LanDrawCursor const&) const = default;
    static json::Table const fields;
};

// A confirmed order, with all that it takes to make it again from the roster.
struct LanDrawSnapshot {
    std::string program_id;
    LanDrawCursor cursor;
    DesktopDrawProposal proposal;
    DesktopDrawList list;

    bool operator==(LanDrawSnapshot const&) const = default;
    static json::Table const fields;
};

struct DrawLanRequest {
    struct Preview {
        LanDrawCandidate candidate;
        static json::Table const fields;
    };
    struct Confirm {
        LanDrawCandidate candidate;
        std::string lease_id;
        std::string reason;
        static json::Table const fields;
    };
    struct Release {
        std::string program_id;
        std::string lease_id;
        static json::Table const fields;
    };
    struct PullConfirmed {
        std::string program_id;
        std::optional<LanDrawCursor> known; // what the asking computer has already
        static json::Table const fields;
    };
    struct RelayProof { };
    struct RelayActivate {
        DrawLanRelayProof proof;
        static json::Table const fields;
    };

    std::variant<Preview, Confirm, Release, PullConfirmed, RelayProof, RelayActivate> kind;
    static json::Variants const variants;
};

struct LanDrawResponse {
    struct Preview {
        std::string lease_id;
        std::uint32_t valid_for_seconds;
        std::optional<DesktopDrawList> current; // of the coordinator
        DesktopDrawList proposed;
        static json::Table const fields;
    };
    struct Saved {
        std::uint32_t revision;
        static json::Table const fields;
    };
    struct Released { };
    struct ConfirmedSnapshot {
        std::optional<LanDrawSnapshot> snapshot; // nothing when there is nothing new
        static json::Table const fields;
    };
    struct RelayReady {
        DrawLanRelayProof proof;
        static json::Table const fields;
    };

    std::variant<Preview, Saved, Released, ConfirmedSnapshot, RelayReady> kind;
    static json::Variants const variants;
};

struct DrawLanAnswer {
    LanDrawResponse response;
    static json::Table const fields;
};
struct DrawLanRejection {
    WorkspaceError error { ErrorCode::draw_unavailable };
    static json::Table const fields;
};
struct DrawLanReply {
    std::variant<DrawLanAnswer, DrawLanRejection> status;
    static json::Variants const variants;
};
