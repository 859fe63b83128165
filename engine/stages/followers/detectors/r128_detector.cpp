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

// The library accepts rates from 16 Hz up, but at the lowest ones it writes beyond its buffer.
constexpr float kLowestRate = 1000;

template <int (*query) (ebur128_state*, double*), int sign = 1>
double readDecibels (ebur128_state* state)
{
    double decibels = 0;
    return query (state, &decibels) == EBUR128_SUCCESS ? dbToGain (sign * (decibels + kSineCrestDb)) : 0;
}

template <int (*query) (ebur128_state*, unsigned channel, double*)>
double readPeak (ebur128_state* state)
{
    double peak = 0;
    return query (state, 0, &peak) == EBUR128_SUCCESS ? peak : 0;
}

struct ReadingRow
{
    int mode;
    double (*read) (ebur128_state*);
};

// In the order of CoreEf10::Reading. Without its histogram the library allocates while it takes samples.
constexpr ReadingRow kReadings[] {
    { EBUR128_MODE_I | EBUR128_MODE_HISTOGRAM, readDecibels<ebur128_loudness_global> },
    { EBUR128_MODE_I | EBUR128_MODE_HISTOGRAM, readDecibels<ebur128_relative_threshold> },
    { EBUR128_MODE_LRA | EBUR128_MODE_HISTOGRAM, readDecibels<ebur128_loudness_range, -1> },
    { EBUR128_MODE_SAMPLE_PEAK, readPeak<ebur128_sample_peak> },
    { EBUR128_MODE_TRUE_PEAK, readPeak<ebur128_true_peak> },
};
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
      measurement (std::make_unique<R128Measurement> (sampleRate, kReadings[int (reading)].mode))
{
}

CoreEf10::~CoreEf10() = default;

void CoreEf10::process (Block block)
{
    measurement->add (block.samples);
}

double CoreEf10::level()
{
    auto* state = measurement->state;
    return state != nullptr ? kReadings[int (reading)].read (state) : 0;
}

SlidingLoudness::SlidingLoudness (float sampleRate, int steps)
    : measurement (std::make_unique<R128Measurement> (sampleRate, EBUR128_MODE_M)),
      stepLength (std::max (saturatedInteger (sampleRate) / (1000 / kStepMilliseconds), 1)),
      remaining (stepLength), powers (std::size_t (steps))
{
}

SlidingLoudness::~SlidingLoudness() = default;

void SlidingLoudness::process (Block block)
{
    for (auto rest = block.samples; ! rest.empty();)
    {
        const auto count = std::min (remaining, int (rest.size()));
        measurement->add (rest.first (std::size_t (count)));
        rest = rest.subspan (std::size_t (count));

        remaining -= count;
        if (remaining == 0)
            endStep();
    }
}

void SlidingLoudness::endStep()
{
    remaining = stepLength;

    double decibels = 0;
    if (auto* state = measurement->state;
        state == nullptr || ebur128_loudness_window (state, kStepMilliseconds, &decibels) != EBUR128_SUCCESS)
        return;

    powers[oldest] = std::pow (10.0, decibels / 10);
    oldest = (oldest + 1) % powers.size();
}

double SlidingLoudness::level()
{
    const auto sum = std::accumulate (powers.begin(), powers.end(), 0.0);
    return std::sqrt (sum / double (powers.size())) * dbToGain (kSineCrestDb);
}
} // namespace vorlan
