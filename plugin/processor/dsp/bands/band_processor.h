// What one frequency band goes through: spread, gain, width, depth and the phase limiter.
#pragma once

#include "plugin/processor/dsp/bands/phase_limiter.h"
#include "plugin/processor/dsp/bands/spread.h"
#include "plugin/processor/dsp/fade.h"
#include "plugin/processor/dsp/meter_sums.h"
#include "plugin/processor/dsp/smoothed_gain.h"

#include <array>
#include <atomic>

namespace orvanthelium
{
// One block's settings, with the parameters' units and defaults.
struct BandSettings
{
    bool powerOn = true;
    bool bypass = false;
    bool truePhase = false; // the mid is not delayed, so the side lags behind it

    float spreadMilliseconds = 0;
    float dryWetSpreadPercent = 100;
    bool mode1 = false, mode2 = true, mode3 = false;

    bool gainOn = false;
    float gainDb = 0;

    float widthPercent = 100;
    bool multiply = false;
    float depthPercent = 0;

    bool limit = false;
    float correlationTarget = 50;
    bool modeS = true, modeC = false;

    bool metered = true; // else the band's published values stay as they are
};

// Every delay line is always fed, also while its control is off, so that switching it on never plays stale
// audio. The audio thread updates and processes; any thread may read the three published values.
class BandProcessor
{
public:
    // Also finishes all fades.
    void prepare (double sampleRate, int maximumBlockSize);

    // Empties the delay lines and the limiter, and finishes all fades.
    void clear();

    // Once per block, also for a band that is not in use.
    void updateParameters (const BandSettings& newSettings);

    // From here on the latest settings are heard in full.
    void finishFades();

    // In place; the block is no longer than the prepared size.
    template <typename Sample>
    void process (StereoBlock<Sample> band);

    std::atomic<float> sideLevelInDb { -60 }, sideLevelOutDb { -60 }, correlation { 1 };

private:
    template <typename Sample>
    struct Path
    {
        SmoothedGain<Sample> gain;
        StereoBuffer<Sample> scratch, wet;
        std::vector<Sample> unlimitedSide;
    };

    bool isDry() const { return ! settings.powerOn || settings.bypass; }

    template <typename Sample>
    void applyDryDelays (StereoBlock<Sample> band);
    template <typename Sample>
    void applyWidth (StereoBlock<Sample> band);
    template <typename Sample>
    void applyDepth (StereoBlock<Sample> band);
    template <typename Sample>
    void applyLimiterStage (StereoBlock<Sample> band);
    template <typename Sample>
    void limitSide (StereoBlock<Sample> band, std::span<Sample> side);

    double sampleRate = 0;
    BandSettings settings;
    PhaseLimiter limiter;
    PerPrecision<Path> paths;
    Fade effect { true }, limiting; // the effect is off while the dry signal is heard
    Spread spread;
    SmoothedFactor width { 1 }, depth { 0 };
    SampleDelay midDelay, sideDelay, depthDelayL, depthDelayR;
    SampleDelay dryDelayL, dryDelayR;
    BandCorrelation correlationMeter { correlation };
};
} // namespace orvanthelium
