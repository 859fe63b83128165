// The gains around a program.
#include "engine/processor/audio/block/gains.h"

#include "engine/program/program_chain.h"
#include "engine/stages/modulators/host_parameter.h"

namespace vorlan
{
namespace
{
// The middle of the parameter's range is 0 dB.
double gainOf (const ProgramChain& program, int parameter)
{
    return 2
           * program.components().hostParameters[std::size_t (parameter)]->normalized (
               HostParameter::Slot::current, HostParameter::Freeze::respect);
}

void pullInput (Gains& gains, ProgramChain& program, const ProgramSwitches& switches,
                const ProcessorSettings& settings)
{
    const auto trim = switches.inputTrim ? program.inputTrimGain() : 1;
    const bool synced = settings.gainPadInTrimSync;
    gains.syncedTrim = synced ? trim : 1;
    gains.inputTrim = synced ? 1 : trim;
    if (synced)
        gains.dryTrimCompensation = switches.outputTrim && settings.gainDryTrimOutCompensation
                                        ? inverseOrOne (program.outputTrimGain())
                                        : 1;

    gains.gainIn = gainOf (program, ProgramComponents::kGainIn);
    for (const int side : { 0, 1 })
        gains.input[std::size_t (side)] = program.header.gainPadIn * gains.inputTrim * gains.gainIn
                                          * (switches.inputSideTrim ? program.inputTrimSideGain (side) : 1);
}

void pullOutput (Gains& gains, ProgramChain& program, const ProgramSwitches& switches,
                 const ProcessorSettings& settings, double wetFactor)
{
    gains.gainOut = gainOf (program, ProgramComponents::kGainOut);
    gains.output.fill (program.header.gainPadOut);
    gains.outputTrimCompensation = switches.outputTrim ? inverseOrOne (program.outputTrimGain()) : 1;

    // An invisible trim acts behind the point at which the wet meter and the followers listen.
    if (settings.invisibleTrimOut)
    {
        gains.wet = gains.outputTrimCompensation * wetFactor;
        return;
    }

    gains.wet = wetFactor;
    for (const int side : { 0, 1 })
        gains.output[std::size_t (side)] *=
            gains.outputTrimCompensation
            * (switches.outputSideTrim ? inverseOrOne (program.outputTrimSideGain (side)) : 1);
}
} // namespace

void Gains::pull (ProgramChain& program, const ProgramSwitches& switches, const ProcessorSettings& settings,
                  double wetFactor)
{
    pullInput (*this, program, switches, settings);
    pullOutput (*this, program, switches, settings, switches.dryGainBound ? wetFactor : 1);
}
} // namespace vorlan
