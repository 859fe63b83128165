// A setting that is either a constant or follows a signal.
#pragma once

#include "engine/stages/controls/signal_table.h"

namespace vorlan
{
// Maps -1 to its minimum and 1 to its maximum, and clamps nothing. Only `value` and the plain getters are for
// the audio thread, and its owner keeps `assign` away from them.
class Control
{
public:
    // It starts on OFF, so at its minimum.
    explicit Control (SignalTableRef signals, double minimum = -1, double maximum = 1);

    // A signal's name follows that signal, and the empty text follows OFF. Any other text is read as a
    // number. A number or bound that is not finite counts as 0.
    void assign (std::string_view text, double minimum, double maximum);
    void assign (std::string_view text) { assign (text, low, high); }

    double value() const
    {
        const auto bipolar = holdsConstant ? number : signals->value (followed);
        return flushSubnormal (bipolarToUnipolar (bipolar) * range + low);
    }

    // A constant with ten decimals, anything else as it was assigned.
    CoreString text() const;
    const CoreString& sourceText() const { return assignedText; }

    bool isConstant() const { return holdsConstant; }
    bool isBound() const { return followed != Signal::off; } // to a signal other than OFF
    Signal source() const { return followed; }
    double constant() const { return number; } // 0 unless it holds one

    double minimum() const { return low; }
    double maximum() const { return high; }

private:
    SignalTableRef signals;
    CoreString assignedText;
    Signal followed = Signal::off;
    bool holdsConstant = false;
    double number = 0, low = 0, high = 0, range = 0;
};
} // namespace vorlan
