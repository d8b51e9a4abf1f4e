#pragma once

#include "journal/Journal.h"
#include "jumping/JumpingProtocol.h"

// The journal of show-jumping protocols. An operation carries the whole protocol of one performance. Where computers have
// entered different ones, the operator adopts one of them; a review remembers which operation that was.

struct JumpingOperation {
    Uuid competition_id;
    Uuid replica_id;
    std::uint64_t counter { 0 };
    VersionVector clock;
    ProtocolKey key;
    Protocol protocol;

    bool operator==(JumpingOperation const&) const = default;
    static json::Table const fields;
};

// What an operation sets: the protocol of a performance under one set of norms of time. One that was entered under mistyped norms
// stands beside the right ones and replaces none of them.
struct ProtocolSlot {
    ProtocolKey key;
    std::string setup_fingerprint;

    auto operator<=>(ProtocolSlot const&) const = default;
};
inline ProtocolSlot key_of(JumpingOperation const& operation) { return { operation.key, operation.protocol.value.setup_fingerprint }; }
bool is_sound(JumpingOperation const&);

template<>
struct JournalOf<JumpingOperation> {
    static Bytes associated_data(Bytes32 const& package_digest, OperationId);

    static constexpr JournalKind kind {
        .name = "jumping",
        .greatest_text = 1 << 18,
        .takes_nil_id = false,
        .takes_back_own = true,
        .associated_data = associated_data,
        .when_not_imported = ErrorCode::jumping_sync_invalid,
        .when_invalid = ErrorCode::jumping_sync_invalid,
        .when_damaged = ErrorCode::jumping_sync_invalid,
        .exchange_tag = "TREVALON-JUMPING-SYNC",
        .exchange_context = "trevalon.desktop-jumping-exchange:1",
        .when_too_large = ErrorCode::jumping_sync_export_too_large,
    };
};

using ProtocolJournal = Journal<JumpingOperation>;

struct JumpingSyncState {
    ProtocolJournal journal;
    // By program and performance. A review outlives the judging revision under which it was made.
    std::map<std::pair<std::string, std::string>, OperationId> reviews;
};

Result<JumpingSyncState> read_jumping_log_state(OpenCompetition&);

// Writes a protocol of this computer and adopts it. It replaces whatever the journal holds for its performance under the same norms
// of time.
Result<> append_local_protocol(JumpingSyncState&, ProtocolKey const&, Protocol);
