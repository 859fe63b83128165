// Starting, stopping and prioritising the engine's threads.
#include "engine/runtime/threads/worker_thread.h"

#include "engine/runtime/log/engine_log.h"

#include <exception>

namespace vorlan
{
// Both callers hold holderLock, which is not re-entrant, so this must not take it.
bool CoreTthr::createSuspended()
{
    storedPriority = ThreadPriority::normal;
    try
    {
        // The thread keeps a pointer to this object, which must therefore outlive it at the same
        // address.
        thread.emplace ([this] { threadProc(); });
        return true;
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "Thread creation failed: ", error.what() }, 1);
        return false;
    }
}

void CoreTthr::threadProc() noexcept
{
    try
    {
        // Only exceptions derived from std::exception may leave run(): any other meets noexcept
        // and ends the program.
        run();
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "Thread ended by an error: ", error.what() }, 1);
    }
}

CoreTthh::~CoreTthh()
{
    // The request must precede the join, which waits for run() to return. Members of a derived
    // class are already gone here, so a run() that uses them must be stopped in that class's
    // destructor.
    CoreTthh::requestStop();
    stopAndJoin();
}

void CoreTthh::start()
{
    const CoreLock::Hold hold (holderLock);
    // applyPriority() may already have created the thread. If creation fails, the phase stays
    // startPending and start() can be tried again.
    if (phase != Phase::startPending || ! (thread || createSuspended()))
        return;

    phase = Phase::running;
    thread->resume();
}

void CoreTthh::stopAndJoin()
{
    {
        const CoreLock::Hold hold (holderLock);
        if (phase != Phase::running)
            return;
        // Leaving the running phase under the lock lets only one caller reach the join. Another
        // returns at once, without waiting for the thread to end.
        phase = Phase::stopping;
    }

    // Outside the lock, which the thread may still want on its way out.
    thread->join();
    phase = Phase::stopped;
}

void CoreTthh::applyPriority()
{
    const CoreLock::Hold hold (holderLock);
    if (phase == Phase::stopping || phase == Phase::stopped)
        return;

    if (thread)
        thread->setPriority (priority());
    else
        createSuspended();
}
} // namespace vorlan
