// Loudness and peaks after EBU R 128, measured by libebur128.
#include "engine/stages/followers/detectors/r128_detector.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

#include <ebur128.h>

#include <numeric>

namespace vorlan
{
namespace
{
constexpr double kSineCrestDb = 3;
constexpr double kAbsoluteGate = -70, kGate = -10, kRangeGate = -20; // LUFS, and dB from the mean

// The library accepts rates from 16 Hz up, but at the lowest ones it writes beyond its buffer.
constexpr float kLowestRate = 1000;

double loudnessToGain (double level)
{
    return dbToGain (level + kSineCrestDb);
}

// How long the gating blocks are, and how far apart they end, in steps.
struct BlockSpacing
{
    int window, distance;
};

BlockSpacing spacingOf (GatedLoudness::Reading reading)
{
    return reading == GatedLoudness::Reading::range ? BlockSpacing { StepPowers::kShortTerm, 100 }
                                                    : BlockSpacing { StepPowers::kMomentary, 10 };
}

struct PeakRow
{
    int mode;
    int (*read) (ebur128_state*, unsigned channel, double* peak);
};

// In the order of CoreEf10::Reading.
constexpr PeakRow kPeaks[] { { EBUR128_MODE_SAMPLE_PEAK, ebur128_sample_peak },
                             { EBUR128_MODE_TRUE_PEAK, ebur128_true_peak } };
} // namespace

struct R128Measurement
{
    R128Measurement (float sampleRate, int mode)
    {
        if (sampleRate < kLowestRate)
            return;

        state = ebur128_init (1, unsigned (saturatedInteger (sampleRate)), mode);
        if (state != nullptr)
            ebur128_set_channel (state, 0, EBUR128_CENTER);
    }

    ~R128Measurement()
    {
        if (state != nullptr)
            ebur128_destroy (&state);
    }

    void add (std::span<const float> samples)
    {
        if (state != nullptr)
            ebur128_add_frames_float (state, samples.data(), samples.size());
    }

    ebur128_state* state = nullptr;
};

CoreEf10::CoreEf10 (float sampleRate, Reading wanted)
    : reading (wanted),
      measurement (std::make_unique<R128Measurement> (sampleRate, kPeaks[int (reading)].mode))
{
}

CoreEf10::~CoreEf10() = default;

void CoreEf10::process (Block block)
{
    measurement->add (block.samples);
}

double CoreEf10::level()
{
    double peak = 0;
    auto* state = measurement->state;
    return state != nullptr && kPeaks[int (reading)].read (state, 0, &peak) == EBUR128_SUCCESS ? peak : 0;
}

StepPowers::StepPowers (float sampleRate, int steps)
    : measurement (std::make_unique<R128Measurement> (sampleRate, EBUR128_MODE_M)),
      stepLength (std::max (saturatedInteger (sampleRate) / (1000 / kStepMilliseconds), 1)),
      remaining (stepLength), powers (std::size_t (steps))
{
}

StepPowers::~StepPowers() = default;

bool StepPowers::isMeasuring() const
{
    return measurement->state != nullptr;
}

bool StepPowers::take (std::span<const float>& samples)
{
    const auto count = std::min (std::size_t (remaining), samples.size());
    measurement->add (samples.first (count));
    samples = samples.subspan (count);

    remaining -= int (count);
    if (remaining > 0)
        return false;

    endStep();
    return true;
}

void StepPowers::endStep()
{
    remaining = stepLength;

    double decibels = 0;
    if (! isMeasuring()
        || ebur128_loudness_window (measurement->state, kStepMilliseconds, &decibels) != EBUR128_SUCCESS)
        return;

    powers[oldest] = std::pow (10.0, decibels / 10);
    oldest = (oldest + 1) % powers.size();
}

double StepPowers::mean() const
{
    return std::accumulate (powers.begin(), powers.end(), 0.0) / double (powers.size());
}

void SlidingLoudness::process (Block block)
{
    while (! block.samples.empty())
        window.take (block.samples);
}

double SlidingLoudness::level()
{
    return std::sqrt (window.mean()) * loudnessToGain (0);
}

GatedLoudness::GatedLoudness (float sampleRate, Reading wanted)
    : reading (wanted), window (sampleRate, spacingOf (reading).window),
      stepsToBlock (spacingOf (reading).window)
{
    if (window.isMeasuring())
        gain = read();
}

void GatedLoudness::process (Block block)
{
    while (! block.samples.empty())
        if (window.take (block.samples) && --stepsToBlock == 0)
            endBlock();
}

void GatedLoudness::endBlock()
{
    stepsToBlock = spacingOf (reading).distance;
    if (! window.isMeasuring())
        return;

    blocks.add (10 * std::log10 (window.mean()));
    gain = read();
}

double GatedLoudness::read() const
{
    const auto isEmpty = blocks.isEmpty();
    switch (reading)
    {
        case Reading::integrated:
            return isEmpty ? 0 : loudnessToGain (blocks.meanLevelFrom (blocks.meanLevel() + kGate));
        case Reading::relativeThreshold:
            return loudnessToGain (isEmpty ? kAbsoluteGate : blocks.meanLevel() + kGate);
        case Reading::range:
            return 1 / loudnessToGain (isEmpty ? 0 : blocks.rangeFrom (blocks.meanLevel() + kRangeGate));
    }
    return 0;
}
} // namespace vorlan
