// The life of a worker thread.
#include "engine/runtime/threads/worker_thread.h"

#include "engine/runtime/engine_error.h"
#include "platform/clock.h"
#include "tests/engine/runtime/log/captured_log.h"
#include "tests/engine/runtime/threads/on_threads.h"
#include "tests/platform/thread_priority_probe.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <pthread.h>

#ifdef _WIN32
// The linker's --wrap sends the C++ library's thread creation here.
static std::atomic<bool> threadsAreRefused = false;

extern "C" int __real_pthread_create (pthread_t*, const pthread_attr_t*, void* (*)(void*), void*);
extern "C" int __wrap_pthread_create (pthread_t* id, const pthread_attr_t* attributes, void* (*body) (void*),
                                      void* argument)
{
    return threadsAreRefused ? EAGAIN : __real_pthread_create (id, attributes, body, argument);
}

static void withoutNewThreads (const std::function<void()>& action)
{
    threadsAreRefused = true;
    action();
    threadsAreRefused = false;
}
#else
// No address space has room for such a stack.
static void withoutNewThreads (const std::function<void()>& action)
{
    pthread_attr_t usual, impossible;
    pthread_getattr_default_np (&usual);
    pthread_attr_init (&impossible);
    pthread_attr_setstacksize (&impossible, std::size_t (1) << 60);

    pthread_setattr_default_np (&impossible);
    action();
    pthread_setattr_default_np (&usual);
    pthread_attr_destroy (&usual);
    pthread_attr_destroy (&impossible);
}
#endif

namespace vorlan
{
namespace
{
struct Trace
{
    std::atomic<int> entered = 0, returned = 0, urgency = 0;
};

class Worker : public CoreTthh
{
public:
    explicit Worker (
        Trace& traceToFill, std::function<void()> lastStep = [] {})
        : trace (traceToFill), beforeReturning (std::move (lastStep))
    {
    }
    ~Worker() override { stop(); }

    void stop()
    {
        requestStop();
        request.signal();
        stopAndJoin();
    }

private:
    void run() override
    {
        ++trace.entered;
        while (! isStopRequested())
            request.wait (10);

        platform::sleepMilliseconds (10);
        beforeReturning();
        trace.urgency = test::urgencyOfThisThread();
        ++trace.returned;
    }

    Trace& trace;
    std::function<void()> beforeReturning;
    SharedEvent request;
};
} // namespace

TEST (CoreTthh, runsOnceHoweverOftenItIsStartedAndStopped)
{
    Trace trace;
    Worker worker (trace);
    worker.stopAndJoin(); // not running yet: no stop begins
    test::onThreads (4, [&] (int) { worker.start(); });
    EXPECT_TRUE (worker.isRunning());

    test::onThreads (4, [&] (int) { worker.stop(); });
    EXPECT_EQ (trace.returned, 1);

    worker.start();
    EXPECT_FALSE (worker.isRunning());
    worker.stop();
    EXPECT_EQ (trace.entered, 1);
}

TEST (CoreTthh, runHasReturnedBeforeTheDestructorEnds)
{
    Trace trace;
    Worker (trace).start();
    EXPECT_EQ (trace.entered, 1);
    EXPECT_EQ (trace.returned, 1);

    CoreTthh().start();
}

TEST (CoreTthh, aThreadThatWasCreatedButNotStartedEndsWithoutRunning)
{
    Trace trace;
    Worker (trace).applyPriority();
    EXPECT_EQ (trace.entered, 0);
}

TEST (CoreTthh, aPriorityHoldsOnlyWhenAppliedBetweenStartAndStop)
{
    enum class Moment
    {
        beforeStart,
        running,
        stopping
    };
    const int normal = test::urgencyOfThisThread();

    for (const auto moment : { Moment::beforeStart, Moment::running, Moment::stopping })
    {
        Trace trace;
        std::function<void (Moment)> lowerAt;
        Worker worker (trace, [&] { lowerAt (Moment::stopping); });
        lowerAt = [&] (Moment now)
        {
            if (now != moment)
                return;

            // On the worker's own thread, until the join is under way.
            while (now == Moment::stopping && ! worker.isStopping())
                platform::sleepMilliseconds (1);
            worker.setPriority (ThreadPriority::lowest);
            worker.applyPriority();
        };

        lowerAt (Moment::beforeStart);
        EXPECT_EQ (worker.priority(), ThreadPriority::normal);
        worker.start();
        lowerAt (Moment::running);
        worker.stop();
        EXPECT_EQ (trace.urgency, test::urgencyLoweredBy (moment == Moment::running ? 2 : 0, normal))
            << int (moment);
    }
}

TEST (CoreTthh, aThreadThatCannotBeCreatedIsLoggedAndNotStarted)
{
    const test::CapturedLog log (1);
    Trace trace;
    Worker worker (trace);
    withoutNewThreads ([&] { worker.start(); });

    EXPECT_FALSE (worker.isRunning());
    worker.stop();
    EXPECT_EQ (trace.entered, 0);
    ASSERT_EQ (log.lines().size(), 1u);
    EXPECT_TRUE (log.lines()[0].starts_with ("***ERROR***> Thread creation failed"));
}

TEST (CoreTthh, anErrorThatLeavesRunEndsOnlyThatThread)
{
    const test::CapturedLog log (1);
    Trace trace;
    Worker (trace, [] { throw CoreAnsx ("no memory"); }).start();
    EXPECT_EQ (log.lines(), test::Lines { "***ERROR***> Thread ended by an error: no memory" });
}
} // namespace vorlan
