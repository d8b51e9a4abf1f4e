/*
 * Tests the parts that share work between threads: a mutex that remembers an exception, a pool of
 * workers, a background job that can be stopped, and a status read while another thread changes
 * it. Several tests prove their point by ending at all, since a wrong pool or sleep would leave
 * them waiting.
 */
#include <gtest/gtest.h>

#include <malloc.h>

#include <atomic>
#include <latch>

#include "base/BackgroundJob.h"
#include "base/BreakableMutex.h"
#include "base/WorkerPool.h"

using namespace std::chrono_literals;

TEST(BreakableMutex, IsRefusedAfterAnExceptionEndedAHold)
{
    BreakableMutex mutex;
    {
        auto lock = mutex.lock();
        ASSERT_TRUE(lock);
        // The attempt comes from a second thread, because the first one already holds the mutex.
        std::thread([&] { EXPECT_EQ(mutex.try_lock().error(), ErrorCode::workspace_busy); }).join();
        lock->unlock();
        EXPECT_TRUE(mutex.try_lock());
    }
    try {
        auto lock = mutex.lock();
        // The lock is released by unwinding and not by a normal end of scope, which is what breaks
        // the mutex for later callers.
        throw std::bad_alloc();
    } catch (std::bad_alloc const&) {
    }
    EXPECT_EQ(mutex.lock().error(), ErrorCode::storage_unavailable);
    EXPECT_EQ(mutex.try_lock().error(), ErrorCode::storage_unavailable);
    mutex.lock_even_if_broken();
}

TEST(WorkerPool, BlockedTasksDoNotHoldUpOthersAndFinishWaitsForAll)
{
    WorkerPool pool;
    std::latch all_run_at_once(20);
    std::atomic<int> ended { 0 };
    for (int i = 0; i < 20; ++i) {
        pool.run([&] {
            // Each task waits here for the other 19, so a pool that ran fewer than 20 at once
            // would hang. The task added afterwards comes from a running one, and finish has to
            // wait for it too.
            all_run_at_once.arrive_and_wait();
            pool.run([&] { ++ended; });
        });
    }
    pool.finish();
    EXPECT_EQ(ended, 20);
}

// Stands in for that of the system, which has nothing to give back where sanitizers allocate.
static std::atomic<int> times_memory_was_given_back { 0 };
int malloc_trim(std::size_t) noexcept
{
    return ++times_memory_was_given_back;
}

TEST(WorkerPool, GivesMemoryBackThoughTheNextTaskAlwaysComesSoon)
{
    WorkerPool pool(100ms);
    // A task every 10 ms never leaves the pool idle for 100 ms, so waiting for such a pause would
    // give nothing back. The loop gives up after some 30 seconds.
    for (int i = 0; i < 3000 && times_memory_was_given_back == 0; ++i) {
        pool.run([] {});
        std::this_thread::sleep_for(10ms);
    }
    EXPECT_GT(times_memory_was_given_back, 0);
}

TEST(BackgroundJob, StopsInItsSleepAndSaysHowItEnded)
{
    auto sleeping = BackgroundJob::start("a-name-longer-than-the-system-takes", [](std::stop_token stop) -> Result<> {
        EXPECT_FALSE(sleep_unless_stopped(stop, 1h));
        return fail(ErrorCode::draw_lan_busy);
    });
    ASSERT_TRUE(sleeping);
    EXPECT_FALSE(sleeping->has_ended());
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(sleeping->stop().error(), ErrorCode::draw_lan_busy);
    EXPECT_TRUE(sleeping->has_ended());

    auto throwing = BackgroundJob::start("throwing", [](std::stop_token stop) -> Result<> {
        if (sleep_unless_stopped(stop, 1ms))
            throw std::bad_alloc();
        return {};
    });
    // Waiting for the end first keeps stop from cutting the sleep short, in which case nothing
    // would be thrown.
    while (!throwing->has_ended())
        std::this_thread::yield();
    EXPECT_EQ(throwing->stop().error(), ErrorCode::storage_unavailable);
}

TEST(JobStatus, TellsEveryChangeByItsRevisionAndNothingElse)
{
    JobStatus<int> received;
    auto job = BackgroundJob::start("counting", [&](std::stop_token) -> Result<> {
        for (int i = 0; i < 1000; ++i) {
            received.change([](int& count) { ++count; });
            // A change that leaves the value as it was must not raise the revision, so the two
            // stay equal and end at 1000, not 2000. Reading both at once must also give a matching
            // pair.
            received.change([](int&) {});
        }
        return {};
    });
    while (!job->has_ended()) {
        auto const [revision, count] = received.read();
        EXPECT_EQ(revision, count);
    }
    EXPECT_EQ(received.read().revision, 1000);
}
