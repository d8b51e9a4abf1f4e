#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <map>
#include <set>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/Uuid.h"

// A log of changes that several computers make to shared values without waiting for each other.
//
// Each computer writes operations under its own replica, numbered from 1, and passes on what it has. A log never forgets
// an operation. The current operations of a value, its heads, are those that no later one had seen: changes made without
// knowledge of each other stand side by side until an operation that has seen them all replaces them. The order in which
// operations arrive makes no difference.
//
// An operation is any record with the members competition_id, replica_id, counter and clock, with equality, and with a
// function key_of(operation) that names the value that it sets.

// The highest counter of each replica that the writer of an operation had seen, its own included.
using VersionVector = std::map<Uuid, std::uint64_t>;

// 0 for a replica that the clock does not know.
std::uint64_t clock_counter(VersionVector const& clock, Uuid replica_id);

// Whether b had seen all that a had, and more.
bool clock_precedes(VersionVector const& a, VersionVector const& b);

struct OperationId {
    Uuid replica_id;
    std::uint64_t counter { 0 };

    auto operator<=>(OperationId const&) const = default;
};

template<typename Operation>
struct OperationLog {
    using Key = std::remove_cvref_t<decltype(key_of(std::declval<Operation const&>()))>;

    Uuid competition_id;
    std::map<OperationId, Operation> operations;
    std::map<Key, std::set<OperationId>> heads;
};

enum class Acceptance {
    Added,
    AlreadyPresent,
    // Refused, and the log is as it was:
    OtherCompetition,
    Malformed, // the clock does not hold the operation's own counter
    ConflictingDuplicate, // another operation has this replica and counter
};

template<typename Operation>
Acceptance accept_operation(OperationLog<Operation>& log, Operation operation)
{
    if (operation.competition_id != log.competition_id)
        return Acceptance::OtherCompetition;
    if (operation.counter == 0 || clock_counter(operation.clock, operation.replica_id) != operation.counter)
        return Acceptance::Malformed;

    OperationId id { operation.replica_id, operation.counter };
    auto known = log.operations.lower_bound(id);
    if (known != log.operations.end() && known->first == id)
        return known->second == operation ? Acceptance::AlreadyPresent : Acceptance::ConflictingDuplicate;

    auto& heads = log.heads[key_of(operation)];
    bool is_superseded = std::ranges::any_of(heads, [&](OperationId head) {
        auto current = log.operations.find(head);
        return current != log.operations.end() && clock_precedes(operation.clock, current->second.clock);
    });
    if (!is_superseded) {
        std::erase_if(heads, [&](OperationId head) {
            auto current = log.operations.find(head);
            return current == log.operations.end() || clock_precedes(current->second.clock, operation.clock);
        });
        heads.insert(id);
    }
    log.operations.emplace_hint(known, id, std::move(operation));
    return Acceptance::Added;
}

// The current operations of a value, by replica and counter; none for a value that was never set. They belong to the log.
template<typename Operation>
std::vector<Operation const*> current_operations(OperationLog<Operation> const& log, typename OperationLog<Operation>::Key const& key)
{
    std::vector<Operation const*> current;
    if (auto heads = log.heads.find(key); heads != log.heads.end()) {
        for (auto const& head : heads->second) {
            if (auto operation = log.operations.find(head); operation != log.operations.end())
                current.push_back(&operation->second);
        }
    }
    return current;
}

// What a computer has seen that has the whole log.
template<typename Operation>
VersionVector frontier_of(OperationLog<Operation> const& log)
{
    VersionVector frontier;
    for (auto operation = log.operations.begin(); operation != log.operations.end();) {
        auto next_replica = log.operations.upper_bound({ operation->first.replica_id, UINT64_MAX });
        auto const& latest = std::prev(next_replica)->first;
        frontier.emplace_hint(frontier.end(), latest.replica_id, latest.counter);
        operation = next_replica;
    }
    return frontier;
}

// Whether the log has everything that the writers of its operations had seen. What comes from other computers must leave
// it so, or the operations that are missing could never be told from ones that nobody wrote.
template<typename Operation>
bool is_causally_complete(OperationLog<Operation> const& log)
{
    return std::ranges::all_of(log.operations, [&](auto const& entry) {
        auto const& operation = entry.second;
        return std::ranges::all_of(operation.clock, [&](auto const& seen) {
            auto [replica_id, counter] = seen;
            if (replica_id == operation.replica_id && --counter == 0)
                return true;
            auto earlier = log.operations.find({ replica_id, counter });
            return earlier != log.operations.end() && clock_precedes(earlier->second.clock, operation.clock);
        });
    });
}
