// Loudness and peaks after EBU R 128, measured by libebur128.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"
#include "engine/stages/followers/detectors/detector.h"

#include <memory>

namespace vorlan
{
struct R128Measurement;

// Loudness is read 3 dB higher, so that a full-scale sine gives about 1. At a rate that the library cannot
// take, the reading is 0.
class CoreEf10 final : public CoreEvfb
{
public:
    enum class Reading
    {
        integrated,
        relativeThreshold,
        range,      // as a gain: 3 dB below the range's width
        samplePeak, // both peaks are the highest ever
        truePeak
    };

    CoreEf10 (float sampleRate, Reading);
    ~CoreEf10() override;

    void process (Block) override;
    double level() override;

private:
    Reading reading;
    std::unique_ptr<R128Measurement> measurement;
};

// The same for momentary and short-term loudness, from the powers of 10 ms steps. The library would sum the
// samples of the whole window at every reading.
class SlidingLoudness final : public CoreEvfb
{
public:
    static constexpr int kStepMilliseconds = 10;
    static constexpr int kMomentary = 400 / kStepMilliseconds, kShortTerm = 3000 / kStepMilliseconds;

    SlidingLoudness (float sampleRate, int steps);
    ~SlidingLoudness() override;

    void process (Block) override;
    double level() override;

private:
    void endStep();

    std::unique_ptr<R128Measurement> measurement;
    int stepLength, remaining;   // samples
    EngineVector<double> powers; // of the window's steps
    std::size_t oldest = 0;
};
} // namespace vorlan
