/*
 * Checks how replicas merge score operations, how version vectors compare, and which entries may
 * share one performance. Operations carry the clock of what their replica had seen. The merge
 * drops from the variants whatever a later operation had seen and keeps concurrent ones side by
 * side, whatever the order of arrival. Refused operations must leave the replica as it was. The
 * link checks stand apart and share only the ids.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "core/scores/PerformanceLinks.h"
#include "core/scores/ScoreOperation.h"

namespace {

constexpr Uuid competition { 0, 1 };
constexpr Uuid a { 0, 10 };
constexpr Uuid b { 0, 11 };
constexpr Uuid c { 0, 12 };

// The counter is read from the operation's own clock, since the two must agree for the operation
// to be accepted.
ScoreOperation operation(Uuid replica, VersionVector const& clock, std::optional<std::int64_t> points)
{
    return { .competition_id = competition, .replica_id = replica, .counter = clock_counter(clock, replica), .clock = clock, .element_id = "1", .points_milli = points };
}

OperationId id_of(ScoreOperation const& operation)
{
    return { operation.replica_id, operation.counter };
}

}

TEST(ScoreReplica, ComesToTheSameMarksInWhateverOrderOperationsArrive)
{
    struct Case {
        std::vector<ScoreOperation> operations;
        std::vector<OperationId> variants;
        bool conflicted;
    };
    // An operation that has seen another replaces it. Concurrent ones all remain and conflict only
    // if their points differ, where no points differ from any points but not from none. Counters
    // may skip: c starts at 4 and is accepted. In the last case both a2 and b1 have seen a1 but
    // not each other, so these two remain.
    for (auto [operations, variants, conflicted] : {
             Case { { operation(a, { { a, 1 } }, 7000), operation(b, { { a, 1 }, { b, 1 } }, 6000) }, { { b, 1 } }, false },
             Case { { operation(a, { { a, 1 } }, 7000), operation(b, { { b, 1 } }, 6000) }, { { a, 1 }, { b, 1 } }, true },
             Case { { operation(a, { { a, 1 } }, 7000), operation(b, { { b, 1 } }, 7000) }, { { a, 1 }, { b, 1 } }, false },
             Case { { operation(a, { { a, 1 } }, 7000), operation(b, { { b, 1 } }, {}) }, { { a, 1 }, { b, 1 } }, true },
             Case { { operation(a, { { a, 1 } }, {}), operation(b, { { b, 1 } }, {}) }, { { a, 1 }, { b, 1 } }, false },
             Case { { operation(a, { { a, 1 } }, 1), operation(b, { { b, 1 } }, 2), operation(c, { { a, 1 }, { b, 1 }, { c, 4 } }, 3) }, { { c, 4 } }, false },
             Case { { operation(a, { { a, 1 } }, 1), operation(a, { { a, 2 } }, 2), operation(b, { { a, 1 }, { b, 1 } }, 3) }, { { a, 2 }, { b, 1 } }, true },
         }) {
        // Permutations are walked in rising order of id, so the walk must begin with the lowest or
        // some orders would be missed. Three operations give six orders.
        std::ranges::sort(operations, {}, id_of);
        do {
            // Each order needs an empty replica, or the operations would already be present.
            ScoreReplica replica { .competition_id = competition };
            for (auto const& operation : operations)
                EXPECT_EQ(accept_operation(replica, operation), Acceptance::Added);
            // Replaced operations leave the variants but stay stored.
            EXPECT_EQ(replica.operations.size(), operations.size());

            // All operations mark the same element, so the key of any one finds the entry they
            // share.
            auto entry = find_score_replica_entry(replica, key_of(operations[0]));
            ASSERT_TRUE(entry);
            std::vector<OperationId> found;
            for (auto const* variant : entry->variants)
                found.push_back(id_of(*variant));
            EXPECT_EQ(found, variants);
            EXPECT_EQ(entry->latest, entry->variants.back());
            EXPECT_EQ(entry->conflicted, conflicted);
        } while (std::ranges::next_permutation(operations, {}, id_of).found);
    }
}

TEST(ScoreReplica, RefusesForeignMalformedAndConflictingOperations)
{
    // Having seen three operations of b does not require them to be here: the operation is
    // accepted into an empty replica.
    auto known = operation(a, { { a, 1 }, { b, 3 } }, 7000);
    ScoreReplica replica { .competition_id = competition };
    ASSERT_EQ(accept_operation(replica, known), Acceptance::Added);

    // Works on a copy, so each case differs from the known operation only by its own change.
    auto with = [&](auto change) {
        auto operation = known;
        change(operation);
        return operation;
    };
    struct Case {
        ScoreOperation operation;
        Acceptance acceptance;
    };
    // The counter must be above zero and equal the replica's own entry in the clock, or the
    // operation is malformed. A well-formed one with a known id must match in full: other points,
    // another clock or even another wall time makes it a conflicting duplicate.
    for (auto const& [operation, acceptance] : {
             Case { known, Acceptance::AlreadyPresent },
             Case { with([](auto& changed) { changed.competition_id = a; }), Acceptance::OtherCompetition },
             Case { with([](auto& changed) { changed.counter = 2; }), Acceptance::Malformed },
             Case { with([](auto& changed) { changed.counter = changed.clock[a] = 0; }), Acceptance::Malformed },
             Case { with([](auto& changed) { changed.clock.erase(a); }), Acceptance::Malformed },
             Case { with([](auto& changed) { changed.points_milli = 0; }), Acceptance::ConflictingDuplicate },
             Case { with([](auto& changed) { changed.clock[b] = 4; }), Acceptance::ConflictingDuplicate },
             Case { with([](auto& changed) { changed.wall_time_ms = 1; }), Acceptance::ConflictingDuplicate },
         }) {
        EXPECT_EQ(accept_operation(replica, operation), acceptance);
        // Checked after every case, as they all use one replica and a refused operation that got
        // in would spoil the next.
        EXPECT_EQ(replica.operations, (std::map<OperationId, ScoreOperation> { { { a, 1 }, known } }));
        EXPECT_EQ(replica.heads.size(), 1);
    }
}

TEST(VersionVector, PrecedesWhatHasSeenItAll)
{
    EXPECT_FALSE(clock_precedes({ { a, 1 } }, { { a, 1 } }));
    EXPECT_TRUE(clock_precedes({ { a, 1 } }, { { a, 1 }, { b, 2 } }));
    EXPECT_FALSE(clock_precedes({ { a, 1 }, { b, 2 } }, { { a, 1 } }));
    // A counter of zero asks for nothing, so the other clock may leave that replica out.
    EXPECT_TRUE(clock_precedes({ { a, 1 }, { b, 0 } }, { { a, 1 } }));
}

TEST(PerformanceLinks, JoinOneIndividualAndOneTeamEntry)
{
    // The team id is lower in its first half but higher in its second, so the expected order, team
    // first, shows that the first half decides.
    EntryLink individual { { 2, 0 }, { 0, 1 }, false };
    EntryLink team { { 1, 9 }, { 0, 2 }, true };
    struct Case {
        Uuid anchor;
        std::vector<EntryLink> entries;
        std::vector<Uuid> accepted;
    };
    // The anchor must be among the entries. A pair needs different ids, different classes and
    // exactly one team entry, and a third entry is refused. The accepted ids come out in the same
    // order whichever entry is the anchor.
    for (auto const& [anchor, entries, accepted] : {
             Case { individual.entry_id, { individual }, { individual.entry_id } },
             Case { individual.entry_id, { individual, team }, { team.entry_id, individual.entry_id } },
             Case { team.entry_id, { individual, team }, { team.entry_id, individual.entry_id } },
             Case { team.entry_id, { individual }, {} },
             Case { {}, { individual, team }, {} },
             Case { {}, {}, {} },
             Case { team.entry_id, { individual, team, { {}, {}, false } }, {} },
             Case { team.entry_id, { team, { individual.entry_id, team.class_id, false } }, {} },
             Case { team.entry_id, { team, { individual.entry_id, individual.class_id, true } }, {} },
             Case { team.entry_id, { team, { team.entry_id, individual.class_id, false } }, {} },
         }) {
        auto response = check_performance_links({ anchor, entries });
        EXPECT_EQ(response.has_value(), !accepted.empty());
        if (response)
            EXPECT_EQ(response->entry_ids, accepted);
        else
            EXPECT_EQ(response.error(), RuleError::field("entries", "ambiguous_performance_entries", "Общий выход поддерживает одиночную заявку либо одну личную и одну командную; состав связей неоднозначен"));
    }
    // No entries would be refused as ambiguous too, so this shows that the version is checked
    // first.
    EXPECT_EQ(check_performance_links({ {}, {}, 2 }).error().code, "performance_schema_version");
}
