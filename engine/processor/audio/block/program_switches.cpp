// Which parts of the block step the adopted program uses.
#include "engine/processor/audio/block/program_switches.h"

#include "engine/program/program_chain.h"
#include "engine/stages/controls/control.h"

namespace vorlan
{
void ProgramSwitches::adopt (const ProgramChain& program, std::int32_t lookAheadSamples)
{
    silent = program.header.disable;
    gainPad = program.inUse().gainPadProgram;

    feedbackOn = program.header.feedbackFactor > 0;
    feedbackDelayOn = feedbackOn && program.inUse().delayerOn;
    dryGainBound = program.components().gainDryControl->isBound();

    inputTrim = program.trims().hasInputTrim();
    inputSideTrim = program.trims().hasInputSideTrim();
    outputTrim = program.trims().hasOutputTrim();
    outputSideTrim = program.trims().hasOutputSideTrim();

    programLatency = gainPad ? 0 : program.latency();
    lookAheadRoom = lookAheadSamples - programLatency;
    adoptLookAhead (program);
}

void ProgramSwitches::adoptLookAhead (const ProgramChain& program)
{
    lookAheadRange = std::max (program.lookaheadSamples(), 0);
    lookAheadDisplacement =
        std::max (program.header.lookAheadDisplacement, 0) * double (program.programRate()) / 1e6;
}
} // namespace vorlan
