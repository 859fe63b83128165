// TMS: stretches the inputs of one element, on a thread of its own, whenever a signal moves.
#pragma once

#include "engine/runtime/threads/worker_thread.h"
#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
struct TimeStretchSettings
{
    CoreString a = {};                 // the source
    int target = 1;                    // the n of Hn
    double low = 1, mid = 1, high = 1; // the ratios for a source at -1, 0 and 1
};

// The source is bipolar.
double stretchRatioAt (const TimeStretchSettings&, double source);

// `handOver` and `follow` are for the tick. The other calls never run beside them, and wait for a job that is
// under way.
class CoreTfun final : public CoreTthh
{
public:
    explicit CoreTfun (const SignalTableRef&);
    ~CoreTfun() override;

    // Makes it active, without a node, and starts the worker.
    void configure (TimeStretchSettings);

    // The root of the target element, with its inputs and lengths. It is stretched at once. Throws CoreAnsx
    // when memory is short.
    void attach (CoreRef<VectorNode>);

    // Makes it inactive, and lets go of the node.
    void detach();

    void waitForJob();

    bool isActive() const { return active; }
    bool isAttached() const { return node.isSet(); }
    int targetIndex() const { return std::max (settings.target, 0) - 1; }

    // Starts a job when the source has moved. While another job runs, that is left to a later call.
    void handOver();

    // Returns when the kernels are stretched for the present source.
    void follow();

private:
    void run() override;
    void runJob();

    TimeStretchSettings settings;
    Control controlA;
    double lastSource = 0;
    bool active = false;

    // Taken by the hand-over and released by the worker, which reads node and source in between.
    CoreLock jobLock;
    CoreRef<VectorNode> node;
    SharedEvent wakeEvent;
};
} // namespace vorlan
