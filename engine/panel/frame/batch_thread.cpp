// The panel's own thread, which runs the engine's batches.
#include "engine/panel/frame/batch_thread.h"

#include "engine/panel/batch_request.h"
#include "engine/panel/frame/panel_log.h"
#include "engine/runtime/engine_error.h"

namespace vorlan
{
namespace
{
// A batch has only a few steps. But one whose store lacks a text that a step needs never ends, and neither
// does one behind a broken link.
constexpr int kMostSteps = 100;
} // namespace

BatchThread::BatchThread (CoreHandle& coreHandle, PageFlow& pageFlow, int messageWidth)
    : handle (coreHandle), flow (pageFlow), lines (kMessageRows, messageWidth)
{
    start();
    if (! isRunning())
        throw CoreAnsx ("the panel's thread could not be started");
}

BatchThread::~BatchThread()
{
    requestStop();
    wakeEvent.signal();
    stopAndJoin();
}

void BatchThread::runBatch (ThreadPriority batchPriority)
{
    setPriority (batchPriority);
    wakeEvent.signal();
}

void BatchThread::run()
{
    for (;;)
    {
        wakeEvent.wait();
        wakeEvent.reset();
        if (isStopRequested() || flow.isClosed())
            break;

        serveBatch();
    }
    engineLog ("CoreDsif thread died", 0, 7);
}

void BatchThread::serveBatch()
{
    logPanelStep ({ "CoreDsif batch starts" });
    applyPriority();

    auto hasEnded = false;
    attempt ("batch", [&] { hasEnded = runSteps(); });
    if (! hasEnded)
        attempt ("end of a batch", [&] { breakOff(); });

    CoreString answer;
    attempt ("answer of a batch", [&] { answer = readAnswer(); });

    leaveBatchPage (answer);
    logPanelStep ({ "CoreDsif batch ends" });
}

bool BatchThread::runSteps()
{
    for (int step = 0; step < kMostSteps; ++step)
    {
        if (flow.isClosed())
            return false;
        if (handle.getbb (BoolId::runBatchStep))
            return true;

        lines.addLine (handle.getbs (TextId::batchMessage));
    }

    logPanelFailure ("batch", "it does not end");
    return false;
}

// Only a batch's end takes the processor out of standby, and the core may outlive this panel.
void BatchThread::breakOff()
{
    sendAction (handle, { batch_key::nextStep, batch_step::end });
    handle.getbb (BoolId::runBatchStep);
}

CoreString BatchThread::readAnswer()
{
    handle.setbs (TextId::storeKey, batch_key::answer);
    return handle.getbs (TextId::storeValue);
}

void BatchThread::leaveBatchPage (std::string_view answer)
{
    const CoreLock::Hold hold (flow.pageLock);
    const auto next = CoreStte::step (flow.currentPage(), answer);
    flow.finishBatch (isBatchPage (next) ? CoreStte::step (flow.currentPage(), page_word::program) : next);
}
} // namespace vorlan
