// The thread to which a processor may hand its blocks.
#pragma once

#include "engine/processor/audio/block/block_step.h"
#include "engine/runtime/threads/worker_thread.h"

namespace vorlan
{
class BlockWorker final : public CoreTthh
{
public:
    // Throws CoreAnsx when the thread doesn't start.
    BlockWorker (BlockStep&, CoreLock& workerDone);
    ~BlockWorker() override;

    // The caller has taken workerDone. The worker releases it when the block is done.
    void handOver (const Block&);

private:
    void run() override;
    void serve();

    BlockStep& step;
    CoreLock& done;
    SharedEvent request;
    Block block;
};
} // namespace vorlan
