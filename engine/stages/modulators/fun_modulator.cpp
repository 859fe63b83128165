// Makes the signal FUNn of two operands and an operator.
#include "engine/stages/modulators/fun_modulator.h"

namespace vorlan
{
FunModulator::FunModulator (const SignalTableRef& signalTable, int number)
    : a (signalTable), b (signalTable), signals (signalTable), output (numberedSignal ("FUN", number))
{
    configure ({});
}

void FunModulator::configure (const FunSettings& settings)
{
    a.assign (settings.a);
    b.assign (settings.b);
    unbounded = settings.disableBounds;
    selectFunction (settings.function);
}

void FunModulator::selectFunction (std::string_view shortName)
{
    function = &FunctionTable::find (FunctionTable::operators, shortName);
    operands.forget();
}

void FunModulator::update()
{
    const auto first = a.value(), second = b.value();
    if (operands.changed (first, second))
        signals->publish (output, function->evaluate (first, second, nullptr, unbounded));
}
} // namespace vorlan
