// The lock, the semaphore and the reader-writer lock.
#include "engine/runtime/threads/locks.h"

#include "platform/clock.h"
#include "tests/engine/runtime/threads/on_threads.h"

#include <gtest/gtest.h>

#include <memory>

namespace vorlan
{
namespace
{
int takeAllUnits (CoreLock& lock)
{
    int units = 0;
    while (lock.tryAcquire())
        ++units;
    return units;
}
} // namespace

TEST (CoreLock, admitsAsManyHoldersAsItHasUnits)
{
    CoreLock lock, semaphore (16);
    EXPECT_EQ (takeAllUnits (lock), 1);
    EXPECT_EQ (takeAllUnits (semaphore), 16);

    semaphore.release();
    EXPECT_EQ (takeAllUnits (semaphore), 1);
}

TEST (CoreLock, excludesThreadsFromEachOther)
{
    CoreLock lock;
    int sum = 0;
    test::onThreads (4,
                     [&] (int)
                     {
                         for (int i = 0; i < 20'000; ++i)
                         {
                             const CoreLock::Hold hold (lock);
                             const int before = sum;
                             if (i % 1000 == 0)
                                 platform::sleepMilliseconds (1);
                             sum = before + 1;
                         }
                     });
    EXPECT_EQ (sum, 80'000);
}

TEST (CoreLock, mayBeReleasedByAnotherThreadAndDestroyedByItsNextHolder)
{
    for (int round = 0; round < 100; ++round)
    {
        auto done = std::make_unique<CoreLock> (0);
        int result = -1;
        const std::jthread worker (
            [&result, round, lock = done.get()]
            {
                result = round;
                lock->release();
            });
        done->acquire();
        done.reset();
        EXPECT_EQ (result, round);
    }
}

TEST (CoreLock, aTimedAcquireThatSucceedsCountsNoTimeOut)
{
    CoreLock lock;
    lock.acquireTimed (0);
    const std::jthread holder (
        [&]
        {
            platform::sleepMilliseconds (20);
            lock.release();
        });

    lock.acquireTimed (600'000);
    EXPECT_EQ (lock.timeOutCount(), 0);
    EXPECT_FALSE (lock.tryAcquire());
}

TEST (CoreLock, aTimeOutLeavesOneUnitOnceBothHaveReleased)
{
    for (const bool latecomerReleasesFirst : { false, true })
    {
        CoreLock lock;
        const auto releaseAs = [&] (bool latecomer)
        {
            if (latecomer)
                test::onThreads (1, [&] (int) { lock.release(); });
            else
                lock.release();
        };

        lock.acquire();
        const auto before = platform::millisecondClock();
        test::onThreads (1, [&] (int) { lock.acquireTimed (50); });
        EXPECT_GE (platform::millisecondClock() - before, 50);
        EXPECT_EQ (lock.timeOutCount(), 1);

        releaseAs (latecomerReleasesFirst);
        EXPECT_EQ (takeAllUnits (lock), 0);
        releaseAs (! latecomerReleasesFirst);
        EXPECT_EQ (takeAllUnits (lock), 1);
    }
}

TEST (CoreLock, timeOutsThatRaceWithReleasesNeitherMakeNorLoseUnits)
{
    CoreLock lock;
    test::onThreads (4,
                     [&] (int thread)
                     {
                         for (int i = 0; i < 5000; ++i)
                         {
                             if (thread % 2 == 0)
                                 lock.acquireTimed (0);
                             else
                                 lock.acquire();
                             lock.release();
                         }
                     });
    EXPECT_EQ (takeAllUnits (lock), 1);
}

TEST (CoreRwLock, aReaderThatComesAfterAWaitingWriterStaysOutUntilItHasFinished)
{
    CoreRwLock lock;
    for (int reader = 0; reader < 16; ++reader)
        ASSERT_TRUE (lock.tryLockRead());
    EXPECT_FALSE (lock.tryLockRead());

    std::atomic<bool> written = false;
    const std::jthread writer (
        [&]
        {
            const CoreRwLock::WriteHold hold (lock);
            written = true;
        });
    while (! lock.isWriterActive())
        platform::sleepMilliseconds (1);

    const std::jthread lateReader (
        [&]
        {
            const CoreRwLock::ReadHold hold (lock);
            EXPECT_TRUE (written);
        });

    for (int reader = 0; reader < 16; ++reader)
    {
        platform::sleepMilliseconds (2);
        EXPECT_FALSE (written);
        lock.unlockRead();
        EXPECT_TRUE (reader == 15 || ! lock.tryLockRead());
    }
}

TEST (CoreRwLock, readersNeverSeeHalfAWrite)
{
    CoreRwLock lock (2);
    int first = 0, second = 0;
    test::onThreads (5,
                     [&] (int thread)
                     {
                         for (int i = 0; i < 2000; ++i)
                             if (thread < 2)
                             {
                                 const CoreRwLock::WriteHold hold (lock);
                                 ++first;
                                 if (i % 100 == 0)
                                     platform::sleepMilliseconds (1);
                                 ++second;
                             }
                             else
                             {
                                 const CoreRwLock::ReadHold hold (lock);
                                 EXPECT_EQ (first, second);
                             }
                     });
    EXPECT_EQ (second, 4000);
}

TEST (LockedFlag, canBeSetWhileItsBusyLockIsHeld)
{
    LockedFlag flag;
    const CoreLock::Hold busy (flag.busyLock());
    test::onThreads (1, [&] (int) { flag.set (true); });
    EXPECT_TRUE (flag.get());
}
} // namespace vorlan
