// The way out of a program's envelope follower: the signals that it publishes, and those that replace it.
#pragma once

#include "engine/stages/controls/change_watch.h"
#include "engine/stages/controls/control.h"
#include "engine/stages/followers/envelope_detector.h"

#include <optional>

namespace vorlan
{
class FollowerPublisher
{
public:
    // EVFn, and EATn, ERTn and ECTn where there are such signals.
    FollowerPublisher (SignalTableRef, int number);

    void configure (const EvfSettings&, double sampleRate);

    void publishInputLevel (double level) { signals->publish (bus, unitToBipolar (level)); }

    // With output sources: the value that takes the envelope's place. It is 0 until times are estimated.
    std::optional<double> replacement (bool attacking) const;

    void publish (double output, const EnvelopeDetector&);

private:
    void publishEstimates (const EnvelopeDetector&);
    void publishCounts (const ChargeCounter&);

    SignalTableRef signals;
    Signal level, attackTime, releaseTime, chargeTime;
    Signal bus = Signal::off;

    bool estimatesTimes = false, countsTimes = false;
    double rate = 1;

    bool replacesEnvelope = false;
    Signal attackOutput = Signal::off, releaseOutput = Signal::off;
    double replacementScale = 0; // the detector's input at the last estimate
};
} // namespace vorlan
