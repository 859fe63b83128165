// The algorithms of the follower types that smooth sample by sample.
#include "engine/stages/followers/envelope_detector.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

#include <utility>

namespace vorlan
{
namespace
{
double stepTowards (double target, double value, double coefficient)
{
    return target + (value - target) * coefficient;
}

// The magnitude, with its corner at 0 rounded over the knee.
double softAbs (double x, double knee)
{
    return knee > 0 ? std::sqrt (x * x + knee * knee) - knee : std::abs (x);
}

double softMax (double a, double b, double knee)
{
    return knee > 0 ? (softAbs (a - b, knee) + (a + b)) / 2 : std::max (a, b);
}

double softMin (double a, double b, double knee)
{
    return knee > 0 ? ((a + b) - softAbs (b - a, knee)) / 2 : std::min (a, b);
}

// One sample of each algorithm. Without `counts` only the direction is kept, which costs far less.
template <bool counts>
struct Steps
{
    // Returns whether the value has to rise to the target. When it is there already, the direction stays.
    bool turnTowards (double target, double value)
    {
        if constexpr (counts)
        {
            if (target == value)
                ++s.charge.chargeCount;
            else
                s.charge.count (target > value);
        }
        else
        {
            s.charge.rising = (target > value) | ((target == value) & s.charge.rising);
        }
        return s.charge.rising;
    }

    // Indexed: with noise, a branch would be mispredicted half of the time.
    void follow (double& stage, double target, bool rises, double attackCoef) const
    {
        const double coefficients[] { s.releaseCoef, attackCoef };
        stage = stepTowards (target, stage, coefficients[rises]);
    }

    void firstStage (double input, double attackCoef)
    {
        s.input = input;
        s.attacking = turnTowards (input, s.stages[0]);
        follow (s.stages[0], input, input > s.stages[0], attackCoef);
    }

    // The first stage, and then as many plain ones as the type has.
    void chain (double input, double firstAttackCoef)
    {
        firstStage (input, firstAttackCoef);
        for (int stage = 1; stage < s.stageCount; ++stage)
        {
            s.input = std::abs (s.stages[stage - 1]);
            s.attacking = s.input > s.stages[stage];
            follow (s.stages[stage], s.input, s.attacking, s.attackCoef);
        }
    }

    double lastWindowPeak (double x)
    {
        if (--s.windowCountdown == 0)
        {
            s.windowCountdown = s.windowLength;
            s.lastWindowPeak = std::exchange (s.windowPeak, 0.0);
        }
        s.windowPeak = std::max (s.windowPeak, std::abs (x));
        return s.lastWindowPeak;
    }

    void linearAverage (double square)
    {
        s.input = square;
        turnTowards (square, s.stages[0]);
        s.stages[0] += (square - s.stages[0]) * s.attackCoef;
    }

    void movingAverage (double square)
    {
        if (s.ring.empty())
            return;

        s.input = square;
        turnTowards (square, s.stages[0]);
        s.ringPosition = (s.ringPosition + 1) % int (s.ring.size());

        auto& share = s.ring[s.ringPosition];
        s.stages[0] -= share;
        share = square / double (s.ring.size());
        s.stages[0] += share;

        // A running sum keeps every rounding error, and those of rounding toward zero all add up. So the sum
        // is made anew in each lap of the ring.
        s.lapSum += share;
        if (s.ringPosition == 0)
            s.stages[0] = std::exchange (s.lapSum, 0.0);
    }

    // The first stage aims beyond the input, by a share of the way from where the envelope last turned.
    void overshoot (double magnitude, double firstAttackCoef)
    {
        const auto envelope = s.stages[s.stageCount - 1];
        auto excess = (magnitude - s.turnLevel) * s.overshoot;
        if (magnitude + excess > s.overshootLimit || magnitude + excess < 0)
            excess = 0;

        // Standing still counts as a turn here.
        const auto aim = magnitude + 0.99 * excess;
        const bool goesOn = s.charge.rising ? aim > envelope : aim < envelope;
        s.attacking = s.charge.rising == goesOn;
        if (! goesOn)
            s.turnLevel = envelope;

        if constexpr (counts)
            s.charge.count (s.attacking);
        else
            s.charge.rising = s.attacking;

        s.input = magnitude + excess;
        follow (s.stages[0], s.input, s.attacking, firstAttackCoef);
        for (int stage = 1; stage < s.stageCount; ++stage)
        {
            s.input = std::abs (s.stages[stage - 1]);
            s.attacking = s.input > envelope;
            follow (s.stages[stage], s.input, s.attacking, s.attackCoef);
        }
    }

    // An attack towards the higher of input and stage, then a release towards the lower.
    void softStage (double& stage, double input, double attackCoef, double releaseCoef, bool isCounted)
    {
        s.input = input;
        const auto attacked = stepTowards (softMax (input, stage, s.knee), stage, attackCoef);
        const auto released = stepTowards (softMin (input, attacked, s.knee), attacked, releaseCoef);
        if (counts && isCounted)
            turnTowards (released, stage);
        stage = released;
    }

    void softSquare (double square)
    {
        softStage (s.stages[0], square, s.attackCoef, s.releaseCoef, true);
        for (int stage = 1; stage < s.stageCount; ++stage)
            softStage (s.stages[stage], softAbs (s.stages[stage - 1], s.knee), s.attackCoef, s.releaseCoef,
                       false);
    }

    // The first of several stages jumps to each peak, and holds it.
    void softMagnitude (double x)
    {
        for (int stage = 0; stage < s.stageCount; ++stage)
        {
            const bool isLast = stage == s.stageCount - 1, holds = stage == 0 && ! isLast;
            softStage (s.stages[stage], softAbs (stage == 0 ? x : s.stages[stage - 1], s.knee),
                       holds ? 0 : s.attackCoef, holds ? s.holdCoef : s.releaseCoef, isLast);
        }
    }

    EnvelopeState& s;
};

bool isChain (EnvelopeAlgorithm algorithm)
{
    using enum EnvelopeAlgorithm;
    return algorithm == windowPeakChain || algorithm == squareChain || algorithm == instantPeakChain;
}

bool hasOrder (EnvelopeAlgorithm algorithm)
{
    using enum EnvelopeAlgorithm;
    return algorithm == overshoot || algorithm == instantOvershoot || algorithm == softSquare
           || algorithm == softMagnitude;
}
} // namespace

EnvelopeDetector::EnvelopeDetector (const FollowerType& type, const EvfSettings& settings,
                                    const CoreRef<CorePool>& pool, double longestRelease,
                                    double overshootLimit)
    : algorithm (type.algorithm), countsCharge (type.countsCharge && settings.enableEatErtKs)
{
    now.knee = finiteOrZero (settings.smooth);
    now.overshoot = finiteOrZero (settings.overshoot);
    now.overshootLimit = overshootLimit;
    now.holdCoef = settings.minChargeRelease >= 1 ? std::exp (-1.0 / settings.minChargeRelease) : 0;
    now.charge.minChargeAttack = settings.minChargeAttack;
    now.charge.minChargeRelease = settings.minChargeRelease;

    if (isChain (algorithm))
        now.stageCount = type.stages + 2;
    else if (hasOrder (algorithm) && settings.order >= 1)
        now.stageCount = std::min (settings.order, EnvelopeState::kMostStages);
    else if (hasOrder (algorithm))
        algorithm = EnvelopeAlgorithm::none;

    if (algorithm == EnvelopeAlgorithm::movingAverage)
        ringMemory = SampleArray (pool, saturatedInteger (longestRelease));
}

void EnvelopeDetector::setAttackTime (double samples)
{
    now.windowLength = saturatedInteger (samples);
    if (algorithm == EnvelopeAlgorithm::linearAverage)
        now.attackCoef = 1 / samples;
    else if (algorithm != EnvelopeAlgorithm::windowPeak)
        now.attackCoef = std::exp (-1 / samples);
}

void EnvelopeDetector::setReleaseTime (double samples)
{
    now.releaseCoef = std::exp (-1 / samples);

    // The average's ring never shrinks.
    const auto length = std::min (saturatedInteger (samples), ringMemory.size());
    if (length > std::ssize (now.ring))
        now.ring = ringMemory.all().first (length);
}

void EnvelopeDetector::process (std::span<const double> samples)
{
    if (countsCharge)
        run<true> (samples);
    else
        run<false> (samples);

    // Once a block is enough. A state that has become subnormal, or not finite, starts again from 0.
    for (auto& stage : std::span (now.stages).first (now.stageCount))
        stage = flushSubnormal (finiteOrZero (stage));
}

template <bool counts>
void EnvelopeDetector::run (std::span<const double> samples)
{
    Steps<counts> steps { now };
    const auto attack = now.attackCoef;
    const auto forEach = [samples] (auto step)
    {
        for (const auto x : samples)
            step (x);
    };

    switch (algorithm)
    {
        using enum EnvelopeAlgorithm;
        case magnitude:
            return forEach ([&] (double x) { steps.firstStage (std::abs (x), attack); });
        case square:
            return forEach ([&] (double x) { steps.firstStage (x * x, attack); });
        case windowPeak:
            return forEach ([&] (double x) { steps.firstStage (steps.lastWindowPeak (x), 0); });
        case linearAverage:
            return forEach ([&] (double x) { steps.linearAverage (x * x); });
        case movingAverage:
            return forEach ([&] (double x) { steps.movingAverage (x * x); });
        case windowPeakChain:
            return forEach ([&] (double x) { steps.chain (steps.lastWindowPeak (x), 0); });
        case squareChain:
            return forEach ([&] (double x) { steps.chain (x * x, attack); });
        case instantPeakChain:
            return forEach ([&] (double x) { steps.chain (std::abs (x), 0); });
        case overshoot:
            return forEach ([&] (double x) { steps.overshoot (std::abs (x), attack); });
        case instantOvershoot:
            return forEach ([&] (double x)
                            { steps.overshoot (std::abs (x), now.stageCount > 1 ? 0 : attack); });
        case softSquare:
            return forEach ([&] (double x) { steps.softSquare (x * x); });
        case softMagnitude:
            return forEach ([&] (double x) { steps.softMagnitude (x); });
        case none:
            return;
    }
}
} // namespace vorlan
