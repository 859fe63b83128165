// The panel's own thread, which runs the engine's batches.
#pragma once

#include "engine/panel/frame/page_flow.h"
#include "engine/panel/variable_handle.h"
#include "engine/runtime/log/message_lines.h"
#include "engine/runtime/threads/worker_thread.h"

namespace vorlan
{
// Sleeps until a batch page wakes it. However that batch ends, the panel then leaves the page and reports it.
class BatchThread final : private CoreTthh
{
public:
    static constexpr int kMessageRows = 8;

    // Throws CoreAnsx when the system has no thread to give.
    BatchThread (CoreHandle& coreHandle, PageFlow& pageFlow, int messageWidth);
    ~BatchThread() override;

    // Returns at once. The thread runs the posted batch, once.
    void runBatch (ThreadPriority batchPriority);

    // What the batch's steps have answered so far. Any thread may read them.
    MessageLines& messages() { return lines; }

private:
    void run() override;
    void serveBatch();
    bool runSteps();
    void breakOff();
    CoreString readAnswer();
    void leaveBatchPage (std::string_view answer);

    CoreHandle& handle;
    PageFlow& flow;
    MessageLines lines;
    SharedEvent wakeEvent;
};
} // namespace vorlan
