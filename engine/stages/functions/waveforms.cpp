// The shapes of the LFOs.
#include "engine/stages/functions/function_rows.h"

#include <numbers>

namespace vorlan
{
namespace
{
using Shape = double (*) (double phase);

double sine (double phase)
{
    return std::sin (std::numbers::pi * phase);
}

double square (double phase)
{
    return (phase > 0) - (phase < 0);
}

double rising (double phase)
{
    return phase;
}

double falling (double phase)
{
    return -phase;
}

// An odd count starts below -1.
template <int count>
double steps (double phase)
{
    return std::floor (phase * count * 0.5) * (2.0 / count);
}

template <Shape shape>
double bipolar (double phase, double, FunctionState*)
{
    return shape (phase);
}

template <Shape shape>
double positive (double phase, double, FunctionState*)
{
    return shape (phase) * 0.5 + 0.5;
}

// Holds its value while the phase stays within one cell.
template <int cellsPerHalfCycle>
double randomSteps (double phase, double, FunctionState* state)
{
    if (state == nullptr)
        return 0;
    if (std::floor (phase * cellsPerHalfCycle) == std::floor (state->previousInput * cellsPerHalfCycle))
        return state->previousResult;
    return unitToBipolar (double (state->random.next()) / RandomGenerator::kLargest);
}

constexpr FunctionEntry waveforms[] = {
    { "Sine", bipolar<sine> },
    { "+Sine", positive<sine>, "Positive Sine" },
    { "Square", bipolar<square> },
    { "+Squar", positive<square>, "Positive Square" },
    { "Triang", bipolar<triangleWave>, "Triangle" },
    { "+Trian", positive<triangleWave>, "Positive Triangle" },
    { "Rise S", bipolar<rising>, "Rising Sawtooth" },
    { "+Rise", positive<rising>, "Positive Rising Sawtooth" },
    { "Fall S", bipolar<falling>, "Falling Sawtooth" },
    { "+Fall", positive<falling>, "Positive Falling Sawtooth" },
    { "3 Step", bipolar<steps<3>> },
    { "+3 Ste", positive<steps<3>>, "Positive 3 Step" },
    { "4 Step", bipolar<steps<4>> },
    { "+4 Ste", positive<steps<4>>, "Positive 4 Step" },
    { "5 Step", bipolar<steps<5>> },
    { "+5 Ste", positive<steps<5>>, "Positive 5 Step" },
    { "6 Step", bipolar<steps<6>> },
    { "+6 Ste", positive<steps<6>>, "Positive 6 Step" },
    { "7 Step", bipolar<steps<7>> },
    { "+7 Ste", positive<steps<7>>, "Positive 7 Step" },
    { "8 Step", bipolar<steps<8>> },
    { "+8 Ste", positive<steps<8>>, "Positive 8 Step" },
    { "10 Ste", bipolar<steps<10>>, "10 Step" },
    { "+10 St", positive<steps<10>>, "Positive 10 Step" },
    { "12 Ste", bipolar<steps<12>>, "12 Step" },
    { "+12 St", positive<steps<12>>, "Positive 12 Step" },
    { "Ramp", bipolar<flushSubnormal> },
    { "3 Rand", randomSteps<6> },
    { "4 Rand", randomSteps<8> },
    { "5 Rand", randomSteps<10> },
    { "8 Rand", randomSteps<16> },
    { "10 Ran", randomSteps<20> },
    { "12 Ran", randomSteps<24> },
};
} // namespace

std::span<const FunctionEntry> waveformRow()
{
    return waveforms;
}
} // namespace vorlan
