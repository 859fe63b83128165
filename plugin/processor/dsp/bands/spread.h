// Widens a band by adding delayed sound to its side.
#pragma once

#include "plugin/processor/dsp/fade.h"
#include "plugin/processor/dsp/sample_delay.h"
#include "plugin/processor/dsp/smoothed_factor.h"

#include <array>

namespace orvanthelium
{
struct SpreadSettings
{
    float milliseconds = 0;
    float dryWetPercent = 100;
    bool mode1 = false, mode2 = true, mode3 = false;
};

// The modes run in the order 1, 3, 2, each on what the one before it has left. Each has delay lines of its
// own, which are always fed, so that a mode that joins in never plays stale audio.
class Spread
{
public:
    void prepare (double sampleRate, int maximumBlockSize);
    void clear();

    // Switches and new delays fade in. A delay that comes during another one's fade waits for its end.
    void update (const SpreadSettings& newSettings);
    void finishFades();

    // In place; the block is no longer than the prepared size.
    template <typename Sample>
    void process (StereoBlock<Sample> band);

private:
    // In samples. Mode 3 also has an earlier echo of each channel.
    struct Delays
    {
        bool operator== (const Delays&) const = default;

        int full = 0, earlyLeft = 0, earlyRight = 0;
    };

    template <typename Sample>
    using Scratch = std::array<std::vector<Sample>, 5>;

    Delays delaysFor (float milliseconds) const;

    template <typename Sample, typename SideAt>
    void add (const Fade& mode, StereoBlock<Sample> band, SideAt sideAt) const;
    template <typename Sample>
    void read (const SampleDelay& line, int Delays::*length, std::span<Sample> output);

    double sampleRate = 0;
    SpreadSettings settings;
    Delays delays, oldDelays;
    Fade delayFade { true };
    Fade mode1, mode2, mode3;
    SmoothedFactor dryWet { 1 };
    SampleDelay right1, mid2, left3, right3; // by the mode that reads them
    PerPrecision<Scratch> scratch;
};
} // namespace orvanthelium
