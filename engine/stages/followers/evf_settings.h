// The settings of an envelope follower.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "engine/stages/controls/sampled_time.h"

namespace vorlan
{
// Times are in samples.
struct EvfSettings
{
    static constexpr int kOffType = 9, kTiltFilter = 1;

    int detectorType = kOffType; // EXP: a row of follower_types.cpp

    // The two sources move each time between its bounds. A meter takes the lower ones.
    SampledTime minAttack = {}, maxAttack = {}, minRelease = {}, maxRelease = {};
    CoreString attackSource = {}, releaseSource = {};

    // What is followed: a signal, or else a mix of the program's input and output.
    CoreString source = {};
    double outputBalance = 0; // from 0, the input, to 1, the output; negative: the sum of both
    double stereoBalance = 0.5;
    double inputAdjust = 0;            // dB
    double conditionalInputAdjust = 0; // has no effect, but is saved again
    bool sideChain = false;

    // With direct routing only a full tick reads the detector.
    bool routingDirect = false, routingDirectReversed = false;

    CoreString filterSource = "OFF"; // scales the frequency
    double filterFrequency = 0;      // Hz
    int filterOrder = 0, filterType = 0;

    // Signals that give a coefficient in place of a time.
    CoreString attackCoefSource = "OFF", releaseCoefSource = "OFF";

    // Of the cascaded types. The last two also say what the counted times take for a ripple.
    int order = 1;
    double smooth = 0, overshoot = 0;
    SampledTime minChargeAttack = {}, minChargeRelease = {};

    // What is published. docs/programs.md tells when the two output sources take the envelope's place.
    double adjust = 0;         // dB, downwards
    CoreString busSource = {}; // gets the input's level
    CoreString attackOutputSource = {}, releaseOutputSource = {};
    bool enableEatErt = false;   // estimated times
    bool enableEatErtKs = false; // counted times

    bool sourceOn() const { return ! source.isEmpty(); }
    bool busOn() const { return ! busSource.isEmpty(); }
    bool outputSourcesOn() const { return ! attackOutputSource.isEmpty() && ! releaseOutputSource.isEmpty(); }
    bool filterOn() const { return isOn (filterSource); }
    bool coefSourcesOn() const { return isOn (attackCoefSource) || isOn (releaseCoefSource); }

    static bool isOn (const CoreString& text) { return ! text.isEmpty() && text != "OFF"; }
};
} // namespace vorlan
