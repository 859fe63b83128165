// The trims of a program's input and output.
#include "engine/program/trims.h"

#include "engine/stages/controls/control.h"

namespace vorlan
{
namespace
{
constexpr double kGainAtFullScale = 65463.61740672747; // 96.32 dB

// A source at the bottom or exactly in the middle of its range means that there is no trim.
double gainOf (const Control& control)
{
    const auto value = control.value();
    const auto gain = flushSubnormal (value * kGainAtFullScale);
    return value == 0.5 || gain == 0 ? 1 : gain;
}
} // namespace

template <typename Action>
void Trims::forEachTrim (Action action)
{
    action (input, &ProgramHeader::inputTrimSource);
    action (secondInput, &ProgramHeader::inputTrim2Source);
    action (inputSides[0], &ProgramHeader::inputTrimLeftSource);
    action (inputSides[1], &ProgramHeader::inputTrimRightSource);
    action (output, &ProgramHeader::outputTrimSource);
    action (secondOutput, &ProgramHeader::outputTrim2Source);
    action (outputSides[0], &ProgramHeader::outputTrimLeftSource);
    action (outputSides[1], &ProgramHeader::outputTrimRightSource);
}

Trims::Trims (const CoreRef<ModulationNameTable>& signals)
{
    forEachTrim ([&] (Trim& trim, auto) { trim.control = CoreRef<Control>::make (signals, 0, 1); });
}

void Trims::configure (const ProgramHeader& header)
{
    raiseStep = header.trimRaiseStep;
    forEachTrim (
        [&] (Trim& trim, auto source)
        {
            trim.control->assign (header.*source);
            trim.last = 1;
        });
}

double Trims::inputGain()
{
    const auto gain = risen (input);
    return secondInput.control->isBound() ? gain / gainOf (*secondInput.control) : gain;
}

double Trims::outputGain()
{
    const auto gain = fallen (output);
    return secondOutput.control->isBound() ? gain * gainOf (*secondOutput.control) : gain;
}

bool Trims::hasInputTrim() const
{
    return input.control->isBound();
}

bool Trims::hasOutputTrim() const
{
    return output.control->isBound();
}

bool Trims::hasInputSideTrim() const
{
    return inputSides[0].control->isBound() && inputSides[1].control->isBound();
}

bool Trims::hasOutputSideTrim() const
{
    return outputSides[0].control->isBound() && outputSides[1].control->isBound();
}

double Trims::risen (Trim& trim) const
{
    auto gain = gainOf (*trim.control);
    if (raiseStep <= 0)
        return gain;

    if (const auto last = trim.last.load (std::memory_order_relaxed); gain > last)
        gain = std::min (gain, last * raiseStep);
    trim.last.store (gain, std::memory_order_relaxed);
    return gain;
}

double Trims::fallen (Trim& trim) const
{
    auto gain = gainOf (*trim.control);
    if (raiseStep <= 0)
        return gain;

    if (const auto last = trim.last.load (std::memory_order_relaxed); gain < last)
        gain = std::max (gain, last / raiseStep);
    trim.last.store (gain, std::memory_order_relaxed);
    return gain;
}
} // namespace vorlan
