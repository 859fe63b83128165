// A processing unit's settings for fading between kernels, and the curve that follows from them.
#pragma once

#include "engine/convolution/scheme/sample_array.h"
#include "engine/runtime/text/engine_string.h"

#include <atomic>

namespace vorlan
{
// The setters take the lock, and may allocate and throw CoreAnsx: they are not for the audio thread.
class UnitBuffer
{
public:
    explicit UnitBuffer (CoreRef<CorePool> memoryPool) : pool (std::move (memoryPool)) {}

    // CONVXFADE, and CONVXFADESMOOTH as a type of makeFadeCurve.
    void setCrossfade (int microseconds, int curveType);

    void setSampleRate (int hertz);

    // For any thread, without the lock; 0 until set.
    int sampleRate() const { return rate; }

    // The rest is for whoever holds the lock, which the audio thread only tries.
    CoreLock lock;

    // The weights of the outgoing kernel, one for each sample; empty when there is no fade.
    std::span<const double> fadeCurve() const { return samples.all(); }

private:
    void makeCurve (int hertz);

    CoreRef<CorePool> pool;
    int crossfade = 0, crossfadeSmoothing = 0;
    std::atomic<int> rate { 0 };
    SampleArray samples;
};
} // namespace vorlan
