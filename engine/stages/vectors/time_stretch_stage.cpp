// TMS: stretches the inputs of one element, on a thread of its own, whenever a signal moves.
#include "engine/stages/vectors/time_stretch_stage.h"

#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
// A load rounds to nearest and the audio thread toward zero, so the same source gives another last digit.
constexpr double kSameSource = 1e-12;
} // namespace

double stretchRatioAt (const TimeStretchSettings& settings, double source)
{
    const auto end = source <= 0 ? settings.low : settings.high;
    return std::lerp (finiteOrZero (settings.mid), finiteOrZero (end), std::abs (source));
}

CoreTfun::CoreTfun (const SignalTableRef& signals) : controlA (signals) {}

CoreTfun::~CoreTfun()
{
    requestStop();
    wakeEvent.signal();
    stopAndJoin();
}

void CoreTfun::configure (TimeStretchSettings newSettings)
{
    detach();
    settings = std::move (newSettings);
    controlA.assign (settings.a);
    active = true;
    start();
}

void CoreTfun::attach (CoreRef<VectorNode> root)
{
    const CoreLock::Hold hold (jobLock);
    lastSource = controlA.value();
    root->prepareStretch();
    root->stretch (stretchRatioAt (settings, lastSource));
    node = std::move (root);
}

void CoreTfun::detach()
{
    const CoreLock::Hold hold (jobLock);
    active = false;
    node.reset();
}

void CoreTfun::waitForJob()
{
    const CoreLock::Hold hold (jobLock);
}

void CoreTfun::handOver()
{
    if (! active || ! isAttached() || ! isRunning() || ! jobLock.tryAcquire())
        return;

    const auto source = controlA.value();
    if (std::abs (source - lastSource) <= kSameSource)
        return jobLock.release();

    lastSource = source;
    wakeEvent.signal();
}

void CoreTfun::follow()
{
    waitForJob(); // it may be for an earlier source
    handOver();
    waitForJob();
}

void CoreTfun::run()
{
    for (;;)
    {
        wakeEvent.wait();
        wakeEvent.reset();
        if (isStopRequested())
            return;

        runJob();
        jobLock.release();
    }
}

void CoreTfun::runJob()
{
    try
    {
        node->stretch (stretchRatioAt (settings, lastSource));
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "Time stretch failed: ", error.what() }, 1);
    }
}
} // namespace vorlan
