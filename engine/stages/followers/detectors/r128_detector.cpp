// Loudness and peaks after EBU R 128, measured by libebur128.
#include "engine/stages/followers/detectors/r128_detector.h"

#include "engine/runtime/numbers/levels.h"
#include "engine/stages/controls/foreign_numbers.h"

#include <ebur128.h>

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
    { EBUR128_MODE_M, readDecibels<ebur128_loudness_momentary> },
    { EBUR128_MODE_S, readDecibels<ebur128_loudness_shortterm> },
    { EBUR128_MODE_I | EBUR128_MODE_HISTOGRAM, readDecibels<ebur128_loudness_global> },
    { EBUR128_MODE_I | EBUR128_MODE_HISTOGRAM, readDecibels<ebur128_relative_threshold> },
    { EBUR128_MODE_LRA | EBUR128_MODE_HISTOGRAM, readDecibels<ebur128_loudness_range, -1> },
    { EBUR128_MODE_SAMPLE_PEAK, readPeak<ebur128_sample_peak> },
    { EBUR128_MODE_TRUE_PEAK, readPeak<ebur128_true_peak> },
};
} // namespace

struct CoreEf10::Measurement
{
    ~Measurement()
    {
        if (state != nullptr)
            ebur128_destroy (&state);
    }

    ebur128_state* state = nullptr;
};

CoreEf10::CoreEf10 (float sampleRate, Reading wanted)
    : reading (wanted), measurement (std::make_unique<Measurement>())
{
    if (sampleRate < kLowestRate)
        return;

    auto*& state = measurement->state;
    state = ebur128_init (1, unsigned (saturatedInteger (sampleRate)), kReadings[int (reading)].mode);
    if (state != nullptr)
        ebur128_set_channel (state, 0, EBUR128_CENTER);
}

CoreEf10::~CoreEf10() = default;

void CoreEf10::process (Block block)
{
    if (auto* state = measurement->state)
        ebur128_add_frames_float (state, block.samples.data(), block.samples.size());
}

double CoreEf10::level()
{
    auto* state = measurement->state;
    return state != nullptr ? kReadings[int (reading)].read (state) : 0;
}
} // namespace vorlan
