/*
 * Turns changes of marks into numbered journal operations, and works out from the journal which
 * marks were entered on this computer. The tables and the soundness test settle what an operation
 * may look like as a record. A change is numbered by the journal first, then gets its actor, then
 * is added. Own operations are told from others by the replica id kept in the competition's
 * database.
 */
#include "scores/ScoreJournal.h"

#include <algorithm>

#include "base/Text.h"
#include "platform/Clock.h"

namespace {

// One replica's counter inside the clock of an operation. The clock itself is kept in another form
// and is converted through this record.
struct WireCounter {
    Uuid replica_id;
    std::uint64_t counter { 0 };

    static json::Table const fields;
};

constexpr json::Field counter_fields[] {
    json::field<&WireCounter::replica_id, json::CanonicalUuid>("replicaId"),
    json::field<&WireCounter::counter>("counter"),
};
json::Table const WireCounter::fields { "WireCounter", json::closed, counter_fields };

constexpr std::uint32_t greatest_clock = 32768;

constexpr json::Field operation_fields[] {
    json::field<&ScoreOperation::competition_id, json::CanonicalUuid>("competitionId"),
    json::field<&ScoreOperation::replica_id, json::CanonicalUuid>("replicaId"),
    json::field<&ScoreOperation::counter>("counter"),
    json::field<&ScoreOperation::clock, ClockOf<WireCounter>>("clock").at_most(greatest_clock),
    json::field<&ScoreOperation::performance_id, json::CanonicalUuid>("performanceId"),
    json::field<&ScoreOperation::judging_revision_id, json::CanonicalUuid>("judgingRevisionId"),
    json::field<&ScoreOperation::judge_id, json::CanonicalUuid>("judgeId"),
    json::field<&ScoreOperation::element_id>("elementId"),
    json::field<&ScoreOperation::points_milli>("pointsMilli").present(),
    json::field<&ScoreOperation::actor_id, json::CanonicalUuid>("actorId"),
    json::field<&ScoreOperation::wall_time_ms>("wallTimeMs"),
};

}

json::Table const json::TableOf<ScoreOperation>::fields { "WireOperation", json::closed, operation_fields };

// The id is part of the bytes, so two operations with equal content still differ here, as does one
// id under two packages.
Bytes JournalOf<ScoreOperation>::associated_data(Bytes32 const& package_digest, OperationId id)
{
    return join_bytes("trevalon.desktop-score-operation:1", package_digest, id.replica_id.to_string(), id.counter);
}

bool is_sound(ScoreOperation const& operation)
{
    // An operation without points passes, since it counts as 0 here: null and 0 are accepted, -1
    // is not. The 128 is counted in bytes, not in characters.
    return !operation.element_id.empty() && operation.element_id.size() <= 128 && !has_control_character(operation.element_id)
        && operation.points_milli.value_or(0) >= 0;
}

Result<std::set<MarkKey>> find_own_marks(ScoreJournal const& journal)
{
    std::set<MarkKey> own_marks;
    auto const own_id = TRY(read_replica(journal.competition().database, JournalOf<ScoreOperation>::kind));
    // Without a replica id no operation in the log can be this computer's.
    if (!own_id)
        return own_marks;
    auto const& operations = journal.log().operations;
    // The points belong to the key, because only an entry of the same value can have been taken
    // over from another computer.
    std::map<std::pair<MarkKey, std::int64_t>, std::vector<ScoreOperation const*>> marks_of_others;
    for (auto const& [id, operation] : operations) {
        if (id.replica_id != *own_id && operation.points_milli)
            marks_of_others[{ key_of(operation), *operation.points_milli }].push_back(&operation);
    }
    // The log is ordered by replica and then by counter, so the own operations stand in one run
    // that begins at counter 0.
    for (auto entry = operations.lower_bound({ *own_id, 0 }); entry != operations.end() && entry->first.replica_id == *own_id; ++entry) {
        auto const& operation = entry->second;
        if (!operation.points_milli)
            continue;
        auto const same = marks_of_others.find({ key_of(operation), *operation.points_milli });
        // If another computer entered 7500 and this one then wrote 7500 knowing of it, that was a
        // decision. If neither knew of the other, or this one wrote 8000, it is an entry of its
        // own.
        auto const was_seen = [&](ScoreOperation const* other) { return clock_precedes(other->clock, operation.clock); };
        if (same == marks_of_others.end() || std::ranges::none_of(same->second, was_seen))
            own_marks.insert(key_of(operation));
    }
    return own_marks;
}

Result<> append_local_score_operations(ScoreJournal& journal, MarksByKey const& changes)
{
    // All changes of one call carry the same time.
    auto const now = static_cast<std::int64_t>(utc_milliseconds());
    for (auto const& [mark, points] : changes) {
        auto operation = TRY(journal.number({
            .performance_id = mark.performance_id,
            .judging_revision_id = mark.judging_revision_id,
            .judge_id = mark.judge_id,
            .element_id = mark.element_id,
            .points_milli = points,
            .wall_time_ms = now,
        }));
        // The replica id is known only once the journal has numbered the operation, so this can't
        // move into the initializer above.
        operation.actor_id = operation.replica_id;
        TRY(journal.add(operation));
    }
    return {};
}
