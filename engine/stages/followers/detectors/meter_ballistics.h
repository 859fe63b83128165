// Detectors that move like the needle or the bar of a level meter. All of them work in single precision.
#pragma once

#include "bridges/effects/fourfold_upsampler.h"
#include "engine/stages/followers/detectors/detector.h"

#include <algorithm>
#include <utility>

namespace vorlan
{
// The highest value since the last reading. Read again with nothing new, it stays.
class PeakSinceReading
{
public:
    void offer (float value) { peak = std::exchange (fresh, false) ? value : std::max (peak, value); }

    float read()
    {
        fresh = true;
        return peak;
    }

private:
    float peak = 0;
    bool fresh = true;
};

// The two capacitors of a peak programme meter: they charge at their own speeds, and discharge together.
class PeakBallistics
{
public:
    // Per second.
    struct Speeds
    {
        float fastAttack, slowAttack, decay;
    };

    PeakBallistics (Speeds, float sampleRate);

    // Discharges once, charges with each sample, and returns the sum of both.
    float step (std::span<const float> group);

    // Keeps the charges within their range and away from subnormals.
    void endBlock (float leastCharge);

private:
    float fastAttack, slowAttack, decay;
    float fast = 0, slow = 0;
};

// A VU meter: the rectified signal through a slightly resonant low-pass.
class CoreEvf1 final : public CoreEvfb
{
public:
    explicit CoreEvf1 (float sampleRate) : speed (11.1f / sampleRate) {}

    void process (Block) override;
    double level() override { return 2.3565f * peak.read(); }

private:
    float speed, fast = 0, slow = 0;
    PeakSinceReading peak;
};

// A fast peak meter on the signal at four times its rate.
class CoreEvf2 final : public CoreEvfb
{
public:
    explicit CoreEvf2 (float sampleRate);

    BlockSpec blockSpec() const override { return { .length = 8192, .granularity = 1 }; }
    void process (Block) override;
    double level() override;

private:
    bridges::FourfoldUpsampler upsampler;
    PeakBallistics ballistics;
    PeakSinceReading peak;
};

// The true peak: the highest sample at four times the rate.
class CoreEvf3 final : public CoreEvfb
{
public:
    explicit CoreEvf3 (float /*sampleRate*/) {}

    BlockSpec blockSpec() const override { return { .length = 8192, .granularity = 1 }; }
    void process (Block) override;
    double level() override { return peak.read(); }

private:
    bridges::FourfoldUpsampler upsampler;
    PeakSinceReading peak;
};

// A peak programme meter.
class ProgrammeMeter : public CoreEvfb
{
public:
    void process (Block) override;
    double level() override { return scale * peak.read(); }

protected:
    ProgrammeMeter (PeakBallistics::Speeds speeds, float calibration, float sampleRate)
        : ballistics (speeds, sampleRate), scale (calibration)
    {
    }

private:
    PeakBallistics ballistics;
    float scale;
    PeakSinceReading peak;
};

// Two peak programme meters: this one is the quicker.
struct CoreEvf4 final : ProgrammeMeter
{
    explicit CoreEvf4 (float sampleRate) : ProgrammeMeter ({ 450, 1300, 5.4f }, 0.5108f, sampleRate) {}
};

struct CoreEvf5 final : ProgrammeMeter
{
    explicit CoreEvf5 (float sampleRate) : ProgrammeMeter ({ 200, 860, 4 }, 0.5141f, sampleRate) {}
};

// RMS, on which a full-scale sine reads 1.
class CoreEvf6 final : public CoreEvfb
{
public:
    explicit CoreEvf6 (float sampleRate) : speed (9.72f / sampleRate) {}

    void process (Block) override;
    double level() override { return peak.read(); }

private:
    float speed, fast = 0, slow = 0;
    PeakSinceReading peak;
};

// Holds a peak for half a second, and then lets it fall by 15 dB a second.
class CoreEvf7 final : public CoreEvfb
{
public:
    explicit CoreEvf7 (float sampleRate) : rate (sampleRate) {}

    void process (Block) override;
    double level() override { return held; }

private:
    float rate, held = 0;
    int holdCountdown = 0;
    int lastBlockSize = 0;
    float fall = 0; // over a block of that size
};

// The fast peak meter of CoreEvf2, without the oversampling.
class CoreEvf9 final : public CoreEvfb
{
public:
    explicit CoreEvf9 (float sampleRate);

    BlockSpec blockSpec() const override { return { .granularity = 1 }; }
    void process (Block) override;
    double level() override;

private:
    PeakBallistics ballistics;
    PeakSinceReading peak;
};

// The correlation of two channels: 0 in opposite phase, 0.5 for unrelated ones, 1 in phase.
class CoreEf11 final : public CoreEvfb
{
public:
    explicit CoreEf11 (float sampleRate) : lowPass (12560 / sampleRate), averaging (1 / (sampleRate * 0.3f))
    {
    }

    BlockSpec blockSpec() const override { return { .granularity = 1, .twoChannels = true }; }
    void process (Block) override;
    double level() override;

private:
    float lowPass, averaging;
    float a = 0, b = 0, cross = 0, powerA = 0, powerB = 0;
};
} // namespace vorlan
