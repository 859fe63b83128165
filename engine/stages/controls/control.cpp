// A setting that is either a constant or follows a signal.
#include "engine/stages/controls/control.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
Control::Control (SignalTableRef signalTable, double minimum, double maximum)
    : signals (std::move (signalTable))
{
    assign ("", minimum, maximum);
}

void Control::assign (std::string_view text, double minimum, double maximum)
{
    assignedText = CoreString (text); // through a copy: the text may be this very member
    followed = findSignal (assignedText);
    holdsConstant = ! ModulationNameTable::isNameOrEmpty (assignedText);
    number = holdsConstant ? finiteOrZero (assignedText.toDouble()) : 0;

    low = finiteOrZero (minimum);
    high = finiteOrZero (maximum);
    range = flushSubnormal (finiteOrZero (high - low));
}

CoreString Control::text() const
{
    return holdsConstant ? CoreString().formatDouble ("%10.10f", number) : assignedText;
}
} // namespace vorlan
