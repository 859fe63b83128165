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
    const auto g = float (std::tan (std::numbers::pi * cutoffHz / sampleRate));
    gain = Frame {} + g;
    feedback = Frame {} + (damping + g);
    normaliser = Frame {} + float (1.0 / (1.0 + damping * g + g * g));
}

void ButterworthSection::snapToZero()
{
    // A state that is not a number fails both tests, so the filter recovers from one.
    for (auto* state : { &bandState, &lowState })
        *state = *state < -1.0e-8f || *state > 1.0e-8f ? *state : Frame {};
}

void SectionPair::setCutoff (float cutoffHz, double sampleRate)
{
    first.setCutoff (cutoffHz, sampleRate);
    second.setCutoff (cutoffHz, sampleRate);
}

void SectionPair::clear()
{
    first.clear();
    second.clear();
}

void SectionPair::snapToZero()
{
    first.snapToZero();
    second.snapToZero();
}
} // namespace orvanthelium
