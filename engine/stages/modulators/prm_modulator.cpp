// A user parameter: the signal PRMn, and how it is shown.
#include "engine/stages/modulators/prm_modulator.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
PrmModulator::PrmModulator (const SignalTableRef& signalTable, int prmNumber)
    : a (signalTable), b (signalTable), signals (signalTable), ownNumber (prmNumber),
      output (numberedSignal ("PRM", prmNumber))
{
    reset();
}

void PrmModulator::configure (const PrmSettings& settings)
{
    a.assign (settings.a);
    b.assign (settings.b);
    selectFunction (settings.function);

    display = settings.display;
    for (auto* bound : { &display.minValue, &display.maxValue, &display.barMin, &display.barMax })
        *bound = finiteOrZero (*bound);

    active = true;
    shown = ! display.label.isEmpty();
    visible = settings.visible;
    teskII = settings.teskII;
}

void PrmModulator::reset()
{
    configure ({ .visible = false });
    active = false;
}

void PrmModulator::selectFunction (std::string_view shortName)
{
    function = &FunctionTable::find (FunctionTable::operators, shortName);
}

void PrmModulator::setShown (bool show)
{
    if (show && ! active)
        configure ({});
    if (show && (display.label.isEmpty() || display.label == texts::none))
        display.label = texts::nullKeyword;
    shown = visible = show;
}

void PrmModulator::evaluate()
{
    if (active)
        signals->publish (output, function->evaluate (a.value(), b.value()));
}

double PrmModulator::displayValue() const
{
    if (! active || ! shown)
        return 0;

    const auto share = bipolarToUnipolar (signals->value (output));
    return finiteOrZero (display.minValue + (display.maxValue - display.minValue) * share);
}

double PrmModulator::barPosition() const
{
    const auto value = displayValue();
    if (value < display.barLow())
        return display.barReversed() ? 1 : 0;
    return finiteOrZero (std::min ((value - display.barMin) * display.invBarRange(), 1.0));
}
} // namespace vorlan
