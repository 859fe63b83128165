// The envelope of the follower types that smooth sample by sample.
#pragma once

#include "engine/convolution/scheme/sample_array.h"
#include "engine/stages/followers/charge_counter.h"
#include "engine/stages/followers/evf_settings.h"
#include "engine/stages/followers/follower_types.h"

#include <array>

namespace vorlan
{
// All that the algorithms remember and are tuned by.
struct EnvelopeState
{
    static constexpr int kMostStages = 6;

    double attackCoef = 0, releaseCoef = 0, holdCoef = 0;
    double knee = 0, overshoot = 0, overshootLimit = 1;

    std::array<double, kMostStages> stages {};
    int stageCount = 1; // the last is the envelope
    double input = 0;   // what a stage was last given
    bool attacking = true;

    ChargeCounter charge;
    double turnLevel = 0; // the envelope at its last change of direction

    int windowLength = 1, windowCountdown = 1;
    double windowPeak = 0, lastWindowPeak = 0;

    std::span<double> ring; // of the moving average: the part in use
    int ringPosition = 1;
    double lapSum = 0; // of what has gone into the ring since its position was 0
};

// Only the constructor allocates.
class EnvelopeDetector
{
public:
    EnvelopeDetector() = default;

    // The moving average gets room for the longest release, in samples. No overshoot aims above the limit.
    EnvelopeDetector (const FollowerType&, const EvfSettings&, const CoreRef<CorePool>&,
                      double longestRelease, double overshootLimit);

    // In samples, at least 1.
    void setAttackTime (double);
    void setReleaseTime (double);

    // These replace the coefficients that followed from the times.
    void setAttackCoef (double coefficient) { now.attackCoef = coefficient; }
    void setReleaseCoef (double coefficient) { now.releaseCoef = coefficient; }

    void process (std::span<const double> samples);

    double envelope() const { return now.stages[now.stageCount - 1]; }
    const EnvelopeState& state() const { return now; }

private:
    template <bool counts>
    void run (std::span<const double> samples);

    EnvelopeAlgorithm algorithm = EnvelopeAlgorithm::none;
    bool countsCharge = false;
    SampleArray ringMemory;
    EnvelopeState now;
};
} // namespace vorlan
