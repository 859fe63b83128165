// Fourth-order Linkwitz-Riley filters for a stereo signal, one frame at a time.
#include "plugin/processor/dsp/crossovers/linkwitz_riley.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orvanthelium
{
float usableCutoff (float cutoffHz, double sampleRate)
{
    return std::min (cutoffHz, std::nextafter (float (0.49 * sampleRate), 0.0f));
}

void ButterworthSection::setCutoff (float cutoffHz, double sampleRate)
{
    gain = float (std::tan (std::numbers::pi * cutoffHz / sampleRate));
    feedback = damping + gain;
    normaliser = float (1.0 / (1.0 + damping * gain + gain * gain));
}

void ButterworthSection::snapToZero()
{
    // A state that is not a number fails both tests, so the filter recovers from one.
    for (auto* state : { &bandState, &lowState })
        *state = *state < -1.0e-8f || *state > 1.0e-8f ? *state : Frame {};
}

void LinkwitzRileyCrossover::setCutoff (float cutoffHz, double sampleRate)
{
    first.setCutoff (cutoffHz, sampleRate);
    second.setCutoff (cutoffHz, sampleRate);
}

void LinkwitzRileyCrossover::snapToZero()
{
    first.snapToZero();
    second.snapToZero();
}
} // namespace orvanthelium
