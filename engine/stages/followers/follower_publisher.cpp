// The way out of a program's envelope follower.
#include "engine/stages/followers/follower_publisher.h"

namespace vorlan
{
namespace
{
// The time at which a published time signal reads 1.
constexpr double kLongestEstimateSeconds = 100, kLongestCountSeconds = 1000;

// How many samples a one-pole filter takes until this fraction of a step is left.
double timeToReach (double fraction, double coefficient)
{
    if (fraction <= 0 || coefficient <= 0 || coefficient == 1)
        return 0;
    return std::log (fraction) / std::log (coefficient);
}
} // namespace

FollowerPublisher::FollowerPublisher (SignalTableRef signalTable, int number)
    : signals (std::move (signalTable)), level (numberedSignal ("EVF", number)),
      attackTime (numberedSignal ("EAT", number)), releaseTime (numberedSignal ("ERT", number)),
      chargeTime (numberedSignal ("ECT", number))
{
}

void FollowerPublisher::configure (const EvfSettings& settings, double sampleRate)
{
    bus = findSignal (settings.busSource);
    estimatesTimes = settings.enableEatErt;
    countsTimes = settings.enableEatErtKs;
    rate = sampleRate;

    replacesEnvelope = settings.outputSourcesOn();
    attackOutput = findSignal (settings.attackOutputSource);
    releaseOutput = findSignal (settings.releaseOutputSource);
    replacementScale = 0;
}

std::optional<double> FollowerPublisher::replacement (bool attacking) const
{
    if (! replacesEnvelope)
        return {};
    return bipolarToUnipolar (signals->value (attacking ? attackOutput : releaseOutput)) * replacementScale;
}

void FollowerPublisher::publish (double output, const EnvelopeDetector& detector)
{
    signals->publish (level, unitToBipolar (output));
    if (estimatesTimes)
        publishEstimates (detector);
    if (countsTimes)
        publishCounts (detector.state().charge);
}

void FollowerPublisher::publishEstimates (const EnvelopeDetector& detector)
{
    const auto& state = detector.state();
    const auto ratio =
        flushSubnormal (state.input) != 0 ? flushSubnormal (detector.envelope() / state.input) : 0;
    const auto longest = kLongestEstimateSeconds * rate;

    signals->publish (attackTime, unitToBipolar (timeToReach (1 - ratio, state.attackCoef) / longest));
    signals->publish (releaseTime, unitToBipolar (timeToReach (ratio, state.releaseCoef) / longest));
    replacementScale = state.input;
}

void FollowerPublisher::publishCounts (const ChargeCounter& charge)
{
    const auto longest = kLongestCountSeconds * rate;
    signals->publish (attackTime, unitToBipolar (double (charge.attackRun) / longest));
    signals->publish (releaseTime, unitToBipolar (double (charge.releaseRun) / longest));
    signals->publish (chargeTime, unitToBipolar (double (charge.chargeCount) / longest));
}
} // namespace vorlan
