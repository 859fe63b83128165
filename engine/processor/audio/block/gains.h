// The gains around a program, which are pulled from it anew for every piece of a host's call.
#pragma once

#include "engine/processor/audio/block/program_switches.h"
#include "engine/processor/configuration/processor_settings.h"

#include <array>

namespace vorlan
{
// All linear.
struct Gains
{
    // For the audio thread. A trim that GAINPADTRIMRAISESTEP slows down moves by a step whenever it is asked
    // for: here, and again in the block step for the feedback and the dry mix.
    void pull (ProgramChain&, const ProgramSwitches&, const ProcessorSettings&, double wetFactor);

    // What the dry route has to apply to be as loud as a neutral program.
    double dry() const { return inputTrim * syncedTrim * gainIn * outputTrimCompensation * gainOut; }

    double gainIn = 1, gainOut = 1; // the two host parameters
    std::array<double, 2> input { 1, 1 }, output { 1, 1 };
    double inputTrim = 1, outputTrimCompensation = 1, wet = 1;

    // With GAINPADINTRIMSYNC the block step applies the input trim, and the dry mix makes up for the
    // output's.
    double syncedTrim = 1, dryTrimCompensation = 1;
};

inline double inverseOrOne (double gain)
{
    return gain != 0 ? 1 / gain : 1;
}
} // namespace vorlan
