/*
 * Keeps a log in memory along with a way back to its state at last_read. Adding records what it is
 * about to change, undo_additions reverts that, and keep_additions makes the present state the new
 * point of return.
 */
#pragma once

#include "journal/JournalTable.h"

// A log as far as it was read, and what it takes to undo what was added to it since.
template<typename Operation>
struct KeptLog {
    OperationLog<Operation> log;
    JournalPosition last;

    JournalPosition last_read;
    std::vector<OperationId> added;
    std::map<typename OperationLog<Operation>::Key, std::set<OperationId>> heads_before;

    Acceptance add(Operation const& operation)
    {
        auto const key = key_of(operation);
        auto const heads = log.heads.find(key);
        // Only the first addition to a key records its heads: if they were {a} and then b and c
        // are added, {a} stays recorded. An empty set means that the key was absent.
        heads_before.try_emplace(key, heads == log.heads.end() ? std::set<OperationId> {} : heads->second);
        auto const acceptance = accept_operation(log, operation);
        if (acceptance == Acceptance::Added)
            added.push_back({ operation.replica_id, operation.counter });
        return acceptance;
    }

    void undo_additions()
    {
        for (auto const& id : added)
            log.operations.erase(id);
        for (auto& [key, heads] : heads_before) {
            if (heads.empty())
                log.heads.erase(key);
            else
                log.heads[key] = std::move(heads);
        }
        last = last_read;
        keep_additions();
    }

    void keep_additions()
    {
        last_read = last;
        added.clear();
        heads_before.clear();
    }
};
