// The present values of one program's signals.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/stages/controls/signals.h"

#include <array>
#include <atomic>
#include <span>

namespace vorlan
{
// Signals are bipolar by convention, but nothing clamps them. They are always finite, OFF is always -1 and ON
// always 1. Any thread may read and publish, the audio thread too.
class ModulationNameTable
{
public:
    static constexpr int count = kSignalCount;

    // All but OFF and ON start at 0.
    ModulationNameTable();

    double value (Signal signal) const { return values[int (signal)].load (std::memory_order_relaxed); }

    // A value that is not finite is dropped, and the signal keeps its last one. A publisher without a signal
    // of its own has Signal::off, and moves nothing.
    void publish (Signal signal, double newValue, std::memory_order order = std::memory_order_relaxed)
    {
        if (signal != Signal::off && signal != Signal::on && isUsableNumber (newValue))
            values[int (signal)].store (flushSubnormal (newValue), order);
    }

    // Sets the start values of a load. Signals that have none keep what they hold.
    void resetValues();

    static Signal find (std::string_view name) { return findSignal (name); }
    static bool isNameOrEmpty (std::string_view text);

    // OFF for an index outside the table.
    static const ModulationNameEntry& entryRef (int index);

    // In table order, as many as each array has room for.
    static void copyNames (std::span<CoreString> labels, std::span<CoreString> names);

private:
    std::array<std::atomic<double>, count> values {};
};

// What every stage of a program is given.
using SignalTableRef = CoreRef<ModulationNameTable>;
} // namespace vorlan
