// Lowers a band's side signal where it comes near the mid, which works against a negative correlation.
#pragma once

#include "bridges/instruction_set.h"
#include "plugin/processor/dsp/bands/gain_ramp.h"
#include "plugin/processor/dsp/stereo_block.h"

namespace orvanthelium
{
struct LimiterStrength
{
    bool operator== (const LimiterStrength&) const = default;

    double attackSeconds = 0.01, releaseSeconds = 0.14;
    float ratio = 6;
    bool fullSlope = false; // if false, the slope above the knee is halved
};

// From gentle at a target of 0 to hard at 100.
LimiterStrength strengthFor (float correlationTarget, bool fullSlope);

// The limiter's static curve, in dB and never above 0.
float reductionFor (float sideOverMidDb, const LimiterStrength& strength);

// In samples: the 5 ms by which the limiter looks ahead, and for which the whole band waits. In true phase
// only the side does.
int bandLatency (double sampleRate);

class PhaseLimiter
{
public:
    void prepare (double sampleRate, int maximumBlockSize);
    void clear();
    void setStrength (const LimiterStrength& newStrength);

    // Lowers `side`, which comes late by the look-ahead, by the levels of the band's mid and side. The band
    // is only read. The side comes out rounded to single precision.
    template <typename Sample>
    void process (StereoBlock<Sample> band, std::span<Sample> side);

    // In place of `process` while the limiter is off: drops all reductions.
    void rest();

private:
    void updateCoefficients();
    void applyBallistics (std::span<float> reductionsDb);

    const bridges::InstructionSet instructions = bridges::bestInstructionSet();
    double sampleRate = 0;
    LimiterStrength strength;
    double attackCoefficient = 0, releaseCoefficient = 0, smoothedDb = 0;
    GainRamp gainRamp;
    std::vector<float> gains;
};
} // namespace orvanthelium
