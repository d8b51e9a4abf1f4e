/*
 * Checks who may use a workspace at a given moment: commands enter a scope with an epoch, and
 * claims take the workspace for a change. A claim ends by being committed, which issues a new
 * epoch, by being released, which makes the old one worthless, or by being dropped, which changes
 * nothing. The first two tests go through these rules on a single thread; the last two let
 * commands and claims compete across threads.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <thread>

#include "session/WorkspaceScopes.h"

namespace {

using Epoch = std::optional<std::string>;

// Claims and commits in one statement, so the claim must be admitted: no command may be running
// and no other folder may be open.
std::string open(WorkspaceScopes& scopes, std::filesystem::path const& folder)
{
    return scopes.claim_workspace_with_path(folder)->commit(folder).value();
}

template<typename T>
std::string outcome(Result<T> const& result)
{
    return result ? "admitted" : std::string(error_code_name(result.error().code));
}

}

// What every state admits, with no epoch and with the one that was issued last.
TEST(WorkspaceScopes, AdmitsByStateAndEpoch)
{
    struct Case {
        char const* state;
        char const* command_without_epoch;
        char const* command;
        char const* current;
        char const* same_folder;
        char const* other_folder;
        char const* by_id;
        char const* close_without_epoch;
        char const* close;
    };
    auto const ok = "admitted", busy = "workspace_busy", changed = "workspace_changed";
    Case const cases[] {
        { "closed", ok, changed, ok, ok, ok, changed, ok, changed },
        { "open", changed, ok, busy, ok, busy, ok, changed, ok },
        { "invalidated", changed, changed, ok, ok, ok, changed, changed, changed },
        { "claimed", busy, busy, busy, busy, busy, busy, busy, busy },
    };
    for (auto const& expected : cases) {
        SCOPED_TRACE(expected.state);
        WorkspaceScopes scopes;
        std::string epoch = "01234567-89ab-4def-8123-456789abcdef";
        // Keeps the claim alive through the checks below; as a temporary it would be dropped
        // before the first of them.
        std::optional<WorkspaceSessionClaim> held;
        if (expected.state != std::string("closed"))
            epoch = open(scopes, "/slots/a");
        if (expected.state == std::string("invalidated"))
            (void)scopes.claim_workspace_if_epoch(epoch)->release();
        if (expected.state == std::string("claimed"))
            held = scopes.claim_workspace_by_id(epoch).value();

        // The scopes and claims asked for here are temporaries that end with their statement and
        // leave the state as it was, so one object can answer these questions in turn.
        EXPECT_EQ(outcome(scopes.claim_command_scope({})), expected.command_without_epoch);
        EXPECT_EQ(outcome(scopes.claim_command_scope(epoch)), expected.command);
        EXPECT_EQ(outcome(scopes.claim_current_workspace()), expected.current);
        EXPECT_EQ(outcome(scopes.claim_workspace_with_path("/slots/a")), expected.same_folder);
        EXPECT_EQ(outcome(scopes.claim_workspace_with_path("/slots/b")), expected.other_folder);
        EXPECT_EQ(outcome(scopes.claim_workspace_by_id(epoch)), expected.by_id);
        EXPECT_EQ(outcome(scopes.claim_workspace_if_epoch({})), expected.close_without_epoch);
        EXPECT_EQ(outcome(scopes.claim_workspace_if_epoch(epoch)), expected.close);
    }
}

TEST(WorkspaceScopes, EndsAClaimInOneOfThreeWays)
{
    WorkspaceScopes scopes;
    auto const first = open(scopes, "/slots/a");
    EXPECT_EQ(*scopes.claim_command_scope(first)->folder(), "/slots/a");
    EXPECT_FALSE(scopes.claim_command_scope("0" + first.substr(1) + "0"));

    // Dropped, or committed with another folder: as before.
    EXPECT_EQ(scopes.claim_workspace_with_path("/slots/a")->commit("/slots/b").error(), ErrorCode::workspace_changed);
    EXPECT_EQ(scopes.claim_workspace_if_epoch(first)->commit("/slots/a").error(), ErrorCode::workspace_changed);
    EXPECT_TRUE(scopes.claim_command_scope(first));

    // Committed: only the new epoch counts.
    auto const second = open(scopes, "/slots/a");
    EXPECT_FALSE(scopes.claim_command_scope(first));
    EXPECT_TRUE(scopes.claim_command_scope(second));

    // A running command keeps the workspace.
    {
        auto scope = scopes.claim_command_scope(second);
        EXPECT_EQ(scopes.claim_workspace_if_epoch(second).error(), ErrorCode::workspace_busy);
    }
    EXPECT_TRUE(scopes.claim_workspace_by_id(second)->release());
    // After a release the workspace can be claimed again, but not released a second time. A claim
    // on an abandoned workspace may be released even then.
    EXPECT_EQ(scopes.claim_current_workspace()->release().error(), ErrorCode::workspace_changed);
    EXPECT_EQ(scopes.claim_command_scope(second).error(), ErrorCode::workspace_changed);
    EXPECT_TRUE(scopes.claim_abandoned_workspace().release());
    EXPECT_EQ(scopes.claim_command_scope({}).error(), ErrorCode::workspace_changed);
}

TEST(WorkspaceScopes, LetNoFurtherCommandInBeforeAWaitingClaim)
{
    WorkspaceScopes scopes;
    auto const epoch = open(scopes, "/slots/a");
    auto running = scopes.claim_command_scope(epoch).value();
    // std::launch::async matters: a deferred claim would not start until get(), and the loop below
    // would go on for ever. In that loop the new scope is taken before the old one is given up, so
    // the workspace is not free for a moment, and the loop ends because the waiting claim shuts
    // new commands out.
    auto waiting = std::async(std::launch::async, [&] { return scopes.claim_workspace_by_id(epoch, WorkspaceScopes::WhenInUse::Wait)->release(); });
    // Each command begins before the last one has ended.
    while (auto next = scopes.claim_command_scope(epoch))
        running = std::move(*next);
    {
        // Ends the last scope with this block. While it lives the waiting claim cannot go through,
        // and get() would not return.
        auto const last = std::move(running);
    }
    EXPECT_TRUE(waiting.get());
    EXPECT_EQ(scopes.claim_command_scope(epoch).error(), ErrorCode::workspace_changed);
}

// Commands and openings from many threads: a command never sees its folder replaced, and nothing stays busy.
TEST(WorkspaceScopes, KeepsCommandsAndChangesApart)
{
    WorkspaceScopes scopes;
    std::atomic<int> commands { 0 };
    std::atomic<int> changes { 0 };
    std::atomic<int> overlaps { 0 };
    std::mutex epoch_mutex;
    Epoch latest_epoch;

    std::vector<std::thread> threads;
    for (int thread = 0; thread < 8; ++thread) {
        threads.emplace_back([&, thread] {
            for (int round = 0; round < 2000; ++round) {
                Epoch epoch;
                {
                    std::lock_guard lock(epoch_mutex);
                    epoch = latest_epoch;
                }
                // Threads 0 and 4 make changes; the other six run commands.
                if (thread % 4 != 0) {
                    if (auto scope = scopes.claim_command_scope(epoch)) {
                        // The own counter is raised before the other one is read. The other way
                        // round, both sides could read 0 and then be inside together unnoticed.
                        ++commands;
                        overlaps += changes;
                        --commands;
                    }
                } else if (auto claim = round % 3 == 0 ? scopes.claim_current_workspace() : scopes.claim_workspace_if_epoch(epoch)) {
                    ++changes;
                    overlaps += commands;
                    --changes;
                    std::lock_guard lock(epoch_mutex);
                    // Rounds go by threes: commit and publish the epoch, release, drop. The epoch
                    // copied at the start of a round may be out of date when it is used; the claim
                    // or scope is then refused and the round passes.
                    if (round % 3 == 0)
                        latest_epoch = claim->commit("/slots/a").value();
                    if (round % 3 == 1)
                        (void)claim->release();
                }
            }
        });
    }
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(overlaps, 0);
    EXPECT_TRUE(scopes.claim_abandoned_workspace().release());
}
