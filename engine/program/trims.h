// The gains by which signals multiply a program's input and divide its output, and how fast they may move.
#pragma once

#include "engine/program/program_header.h"
#include "engine/runtime/containers/counted_handle.h"

#include <array>

namespace vorlan
{
class Control;
class ModulationNameTable;

// An input trim falls at once and rises by at most GAINPADTRIMRAISESTEP per call; an output trim rises at
// once and falls by at most that. The audio thread and the processor's worker may both ask for the gains.
class Trims
{
public:
    explicit Trims (const CoreRef<ModulationNameTable>&);

    // Binds the Controls, and starts all gains from 1.
    void configure (const ProgramHeader&);

    // Linear. Side 0 is the left, any other the right.
    double inputGain();
    double outputGain();
    double inputSideGain (int side) { return risen (inputSides[side != 0]); }
    double outputSideGain (int side) { return fallen (outputSides[side != 0]); }

    // Whether the trim follows a signal; for the sides, whether both do.
    bool hasInputTrim() const;
    bool hasOutputTrim() const;
    bool hasInputSideTrim() const;
    bool hasOutputSideTrim() const;

private:
    struct Trim
    {
        CoreRef<Control> control;
        std::atomic<double> last { 1 };
    };

    template <typename Action>
    void forEachTrim (Action);

    double risen (Trim&) const;
    double fallen (Trim&) const;

    Trim input, secondInput, output, secondOutput;
    std::array<Trim, 2> inputSides, outputSides;
    double raiseStep = 0;
};
} // namespace vorlan
