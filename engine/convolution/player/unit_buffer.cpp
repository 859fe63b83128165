// A processing unit's settings for fading between kernels, and the curve that follows from them.
#include "engine/convolution/player/unit_buffer.h"

#include "engine/runtime/numbers/curves.h"

namespace vorlan
{
void UnitBuffer::setCrossfade (int microseconds, int curveType)
{
    const CoreLock::Hold hold (lock);
    crossfade = microseconds;
    crossfadeSmoothing = curveType;
    makeCurve (rate);
}

void UnitBuffer::setSampleRate (int hertz)
{
    const CoreLock::Hold hold (lock);
    makeCurve (hertz);
    rate = hertz; // only now, so that a change for which memory was short is made up for by the next call
}

void UnitBuffer::makeCurve (int hertz)
{
    samples = SampleArray (pool, std::int64_t (std::max (crossfade, 0)) * hertz / 1'000'000);
    makeFadeCurve (samples.all(), crossfadeSmoothing);
}
} // namespace vorlan
