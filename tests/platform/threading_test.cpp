// Events, clocks and suspended threads.
#include "platform/clock.h"
#include "platform/event.h"
#include "platform/thread.h"
#include "tests/platform/thread_priority_probe.h"

#include <gtest/gtest.h>

namespace platform
{
TEST (Event, staysSignalledUntilItIsReset)
{
    Event event;
    EXPECT_FALSE (event.wait (0));

    event.signal();
    EXPECT_TRUE (event.wait (0));
    EXPECT_TRUE (event.wait (10));

    event.reset();
    const auto before = millisecondClock();
    EXPECT_FALSE (event.wait (30));
    EXPECT_GE (millisecondClock() - before, 30);
}

TEST (Event, releasesEveryWaiterEvenWhenItIsResetAtOnce)
{
    Event event;
    std::atomic<int> released = 0;
    const auto waitOnce = [&] { released += event.wait() ? 1 : 0; };
    std::jthread first (waitOnce), second (waitOnce);

    while (released < 2)
    {
        sleepMilliseconds (5);
        event.signal();
        event.reset();
    }
}

// These waits have no time-out, so one lost wake-up stops the test.
TEST (Event, losesNoSignalBetweenTwoThreads)
{
    constexpr int rounds = 2000;
    Event request, done;
    int served = 0;
    std::jthread worker (
        [&]
        {
            for (int i = 0; i < rounds; ++i)
            {
                request.wait();
                request.reset();
                ++served;
                done.signal();
            }
        });

    for (int i = 1; i <= rounds; ++i)
    {
        request.signal();
        done.wait();
        done.reset();
        EXPECT_EQ (served, i);
    }
}

TEST (Thread, runsOnlyOnceResumed)
{
    std::atomic<ThreadId> ranOn = 0;
    const auto body = [&] { ranOn = currentThreadId(); };
    {
        const Thread neverResumed (body);
    }

    Thread thread (body);
    sleepMilliseconds (20);
    EXPECT_EQ (ranOn, 0u);

    thread.resume();
    thread.join();
    EXPECT_NE (ranOn, 0u);
    EXPECT_NE (ranOn, currentThreadId());
}

TEST (Thread, takesItsPriorityAndLeavesItsCreatorsAlone)
{
    const int ownBefore = test::urgencyOfThisThread();
    const auto urgencyAt = [] (ThreadPriority priority)
    {
        int urgency = 0;
        Thread thread ([&] { urgency = test::urgencyOfThisThread(); });
        thread.setPriority (priority);
        thread.resume();
        thread.join();
        return urgency;
    };

    const int normal = urgencyAt (ThreadPriority::normal);
    EXPECT_EQ (urgencyAt (ThreadPriority::lowest), test::urgencyLoweredBy (2, normal));
    EXPECT_EQ (urgencyAt (ThreadPriority::belowNormal), test::urgencyLoweredBy (1, normal));
    EXPECT_GE (urgencyAt (ThreadPriority::timeCritical), normal); // it may be refused
    EXPECT_EQ (test::urgencyOfThisThread(), ownBefore);
}
} // namespace platform
