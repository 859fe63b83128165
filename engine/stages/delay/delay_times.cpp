// The functions that turn a delay term's operands and the tempo into a time.
#include "engine/stages/delay/delay_times.h"

#include "engine/runtime/numbers/levels.h"
#include "engine/stages/controls/named_table.h"

namespace vorlan
{
namespace
{
constexpr double noteLengths[] = { 0, 1, 1. / 2, 1. / 4, 1. / 8, 1. / 16, 1. / 32, 1. / 64 };
constexpr double noteModifiers[] = { 1, 1.5, 0.5, 2. / 3, 0.75, 0.8, 5. / 6, 6. / 7 };

// clang-format off
constexpr double allNoteLengths[] = {
    0,
    1, 1. / 2, 1. / 4, 1. / 8, 1. / 16, 1. / 32, 1. / 64,
    1.5, 1.5 / 2, 1.5 / 4, 1.5 / 8, 1.5 / 16, 1.5 / 32, 1.5 / 64,
    1. / 12, 1. / 24, 1. / 48, 1. / 96,
    0.1, 0.05, 0.025,
};
// clang-format on

// -1 chooses the first factor and 1 the last. Outside the list the factor is 1.
double choose (std::span<const double> factors, double operand)
{
    const auto index = wholeSteps (bipolarToUnipolar (operand) * double (factors.size() - 1));
    return index >= 0 && index < std::ssize (factors) ? factors[index] : 1;
}

bool isRunning (double tempo)
{
    return flushSubnormal (tempo) > 0;
}

// Four beats.
double barMicroseconds (double tempo)
{
    return 240e6 / tempo;
}

double freeTime (double a, double b, double)
{
    return bipolarToUnipolar (a) * b;
}

template <int gridMicroseconds>
double onTimeGrid (double a, double b, double tempo)
{
    return double (wholeSteps (freeTime (a, b, tempo) * (1.0 / gridMicroseconds))) * gridMicroseconds;
}

template <int stepsPerBar>
double onNoteGrid (double a, double b, double tempo)
{
    if (! isRunning (tempo))
        return 0;

    const auto step = barMicroseconds (tempo) / stepsPerBar;
    return wholeSteps (freeTime (a, b, tempo) / step) * step;
}

double modifiedNote (double a, double b, double tempo)
{
    return isRunning (tempo) ? barMicroseconds (tempo) * choose (noteLengths, a) * choose (noteModifiers, b)
                             : 0;
}

// This one grows with the tempo, and programs are tuned to that.
double listedNote (double a, double, double tempo)
{
    return isRunning (tempo) ? tempo * 16666.66666666667 * choose (allNoteLengths, a) : 0;
}

constexpr DelayTimeEntry functions[] = {
    { "+a(1ms) range b", onTimeGrid<1000> },
    { "+a(10ms) range b", onTimeGrid<10'000> },
    { "+a(100ms) range b", onTimeGrid<100'000> },
    { "21 values", listedNote },
    { "+a(1000ms) range b", onTimeGrid<1'000'000> },
    { "+a(100us) range b", onTimeGrid<100> },
    { "tusko", modifiedNote },
    { "lfo", freeTime },
    { "tusko quantize not", freeTime },
    { "tusko quantize 4", onNoteGrid<4> },
    { "tusko quantize 8", onNoteGrid<8> },
    { "tusko quantize 16", onNoteGrid<16> },
    { "tusko quantize 32", onNoteGrid<32> },
    { "tusko quantize 64", onNoteGrid<64> },
};
} // namespace

std::span<const DelayTimeEntry> DelayTimeTable::entries()
{
    return functions;
}

const DelayTimeEntry& DelayTimeTable::find (std::string_view key)
{
    return findByKey (functions, key);
}
} // namespace vorlan
