// The function library: the LFOs' waveforms, and the operators of FUNs and PRMs.
#pragma once

#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/numbers/random_numbers.h"

#include <span>
#include <string_view>

namespace vorlan
{
// What the random steps need. The caller owns it, and stores input and result after each call.
struct FunctionState
{
    double previousInput = 0, previousResult = 0;
    RandomGenerator random {};
};

// Waveforms read only a, the phase, of which -1 to 1 is one cycle. Without a state the random steps give 0.
using FunctionCallback = double (*) (double a, double b, FunctionState* state);

struct FunctionEntry
{
    std::string_view key; // the short name, which programs store and `find` matches
    FunctionCallback callback;
    std::string_view displayName = {}; // where it differs

    constexpr std::string_view shortName() const { return key; }
    constexpr std::string_view longName() const { return displayName.empty() ? key : displayName; }

    // Unless unbounded, the operands are wrapped into -1 to 1 and the result is held there. Either way some
    // operators give NaN for some operands.
    double evaluate (double a, double b, FunctionState* state = nullptr, bool unbounded = false) const;
};

// One for all programs. Everything here may run on any thread, the audio thread too.
struct FunctionTable
{
    enum Row
    {
        waveforms,
        operators
    };

    static std::span<const FunctionEntry> entries (Row row);

    // "Sine", or "a", for a name that the row lacks.
    static const FunctionEntry& find (Row row, std::string_view shortName);
};

// Leaves -1 to 1 as it is, and moves any other value there by a multiple of 2.
inline double wrapBipolar (double value)
{
    if (value >= -1 && value <= 1)
        return value;

    const auto cycles = bipolarToUnipolar (value);
    return unitToBipolar (cycles - std::floor (cycles));
}
} // namespace vorlan
