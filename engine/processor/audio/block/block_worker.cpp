// The thread to which a processor may hand its blocks.
#include "engine/processor/audio/block/block_worker.h"

#include "engine/processor/audio/float_mode.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
BlockWorker::BlockWorker (BlockStep& blockStep, CoreLock& workerDone) : step (blockStep), done (workerDone)
{
    start();
    if (! isRunning())
        throw CoreAnsx ("The processor's worker did not start");

    // The audio thread waits for the worker's blocks.
    setPriority (ThreadPriority::timeCritical);
    applyPriority();
}

BlockWorker::~BlockWorker()
{
    requestStop();
    request.signal();
    stopAndJoin();
}

void BlockWorker::handOver (const Block& nextBlock)
{
    block = nextBlock;
    request.signal();
}

void BlockWorker::run()
{
    {
        const ProcessingFloatMode mode;
        serve();
    }
    engineLog ("CorePrcs thread died", 0, 7);
}

[[gnu::noinline]] void BlockWorker::serve()
{
    for (;;)
    {
        request.wait();
        request.reset();
        if (isStopRequested())
            return;

        step.processBlock (block);
        done.release();
    }
}
} // namespace vorlan
