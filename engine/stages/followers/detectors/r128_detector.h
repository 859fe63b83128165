// Loudness and peaks after EBU R 128, measured by libebur128.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"
#include "engine/stages/followers/detectors/detector.h"
#include "engine/stages/followers/detectors/gating_histogram.h"

#include <memory>

namespace vorlan
{
struct R128Measurement;

// The highest peak so far. At a rate that the library cannot take, this and all other readings are 0.
class CoreEf10 final : public CoreEvfb
{
public:
    enum class Reading
    {
        samplePeak,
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

// The powers of a loudness window, in steps of 10 ms. The library would sum the samples of a whole window at
// once.
class StepPowers
{
public:
    static constexpr int kStepMilliseconds = 10;
    static constexpr int kMomentary = 400 / kStepMilliseconds, kShortTerm = 3000 / kStepMilliseconds;

    StepPowers (float sampleRate, int steps);
    ~StepPowers();

    bool isMeasuring() const;

    // Takes samples off the front, up to the end of the step. Returns whether that has been reached.
    bool take (std::span<const float>& samples);

    double mean() const; // 1 at 0 LUFS

private:
    void endStep();

    std::unique_ptr<R128Measurement> measurement;
    int stepLength, remaining; // samples
    EngineVector<double> powers;
    std::size_t oldest = 0;
};

// Momentary or short-term loudness. All loudness is read 3 dB higher, so that a full-scale sine gives
// about 1.
class SlidingLoudness final : public CoreEvfb
{
public:
    SlidingLoudness (float sampleRate, int steps) : window (sampleRate, steps) {}

    void process (Block) override;
    double level() override;

private:
    StepPowers window;
};

// What follows from the loudness of all blocks so far.
class GatedLoudness final : public CoreEvfb
{
public:
    enum class Reading
    {
        integrated,
        relativeThreshold,
        range // as the gain from its top down to its bottom, less 3 dB
    };

    GatedLoudness (float sampleRate, Reading);

    void process (Block) override;
    double level() override { return gain; }

private:
    void endBlock();
    double read() const;

    Reading reading;
    StepPowers window;
    int stepsToBlock;
    GatingHistogram blocks;
    double gain = 0;
};
} // namespace vorlan
