#include <gtest/gtest.h>

#include <atomic>
#include <latch>

#include "base/BreakableMutex.h"
#include "base/StoppableWorker.h"
#include "base/WorkerPool.h"

using namespace std::chrono_literals;

TEST(BreakableMutex, IsRefusedAfterAnExceptionEndedAHold)
{
    BreakableMutex mutex;
    {
        auto lock = mutex.lock();
        ASSERT_TRUE(lock);
        std::thread([&] { EXPECT_EQ(mutex.try_lock().error(), ErrorCode::workspace_busy); }).join();
        lock->unlock();
        EXPECT_TRUE(mutex.try_lock());
    }
    try {
        auto lock = mutex.lock();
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
            all_run_at_once.arrive_and_wait();
            pool.run([&] { ++ended; });
        });
    }
    pool.finish();
    EXPECT_EQ(ended, 20);
}

TEST(StoppableWorker, StopsInItsSleepAndReportsAnAbnormalEnd)
{
    auto sleeping = StoppableWorker::start([](std::stop_token stop) { EXPECT_FALSE(sleep_unless_stopped(stop, 1h)); });
    ASSERT_TRUE(sleeping);
    EXPECT_FALSE(sleeping->has_ended());
    EXPECT_TRUE(sleeping->stop());
    EXPECT_TRUE(sleeping->has_ended());

    auto failing = StoppableWorker::start([](std::stop_token stop) {
        if (sleep_unless_stopped(stop, 1ms))
            throw std::bad_alloc();
    });
    while (!failing->has_ended())
        std::this_thread::yield();
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(failing->stop().error(), ErrorCode::storage_unavailable);
}
