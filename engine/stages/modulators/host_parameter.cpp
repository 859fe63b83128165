// One automatable value of a program.
#include "engine/stages/modulators/host_parameter.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
HostParameterSettings gainParameter (const char* name, const char* label, Signal signal)
{
    return { .name = name,
             .label = label,
             .unit = "dB",
             .minimum = 0,
             .signal = signal,
             .initialValue = 1,
             .linked = false };
}
} // namespace

HostParameterSettings HostParameterSettings::mix (int number)
{
    const auto digits = CoreString::constructFromInt (number);
    const auto signal = numberedSignal ("MIX", number);
    const bool frozen = signal == Signal::mix9 || signal == Signal::mix10;
    return { .name = CoreString::concat ("MIX", digits),
             .label = CoreString::concat ("Mix ", digits),
             .signal = signal,
             .frozen = frozen,
             .frozenValue = frozen ? 0.5 : 0 };
}

HostParameterSettings HostParameterSettings::gainIn()
{
    return gainParameter ("GAININ", "Gain in", Signal::gainIn);
}

HostParameterSettings HostParameterSettings::gainOut()
{
    return gainParameter ("GAINOUT", "Gain out", Signal::gainOut);
}

HostParameter::HostParameter (SignalTableRef signalTable, HostParameterSettings settings)
    : signals (std::move (signalTable)), fixed (std::move (settings))
{
    slots[0].value = fixed.initialValue;
    slots[0].direction = fixed.linked ? Direction::same : Direction::none;
}

void HostParameter::ValueSlot::restart (double plainValue, bool takesWrites)
{
    value = plainValue;
    reference = plainValue;
    direction = Direction::same;
    active = takesWrites;
}

void HostParameter::setPlain (double value, bool active, Slot slot, Freeze freeze)
{
    if (isFrozenFor (freeze))
        return;

    const auto index = indexOf (slot);
    slots[index].restart (finiteOrZero (value), active);
    if (index == 0)
        publishFirstSlot();
}

void HostParameter::setNormalized (double normalizedValue, Slot slot)
{
    const auto index = indexOf (slot);
    auto& target = slots[index];
    const auto value = (fixed.maximum - fixed.minimum) * normalizedValue + fixed.minimum;
    if (! target.active || ! isUsableNumber (value))
        return;

    const double reference = target.reference;
    target.direction = value == reference  ? Direction::same
                       : value > reference ? Direction::up
                                           : Direction::down;
    target.value = value;

    if (index == 0)
        publishFirstSlot();
}

// Another thread may write between the read and the publication, so the value is compared once more. The loop
// is lock-free: it repeats only when another write has succeeded.
void HostParameter::publishFirstSlot()
{
    double published;
    do
    {
        published = slots[0].value;
        signals->publish (fixed.signal, published, std::memory_order_seq_cst);
    } while (published != slots[0].value);
}

double HostParameter::normalized (Slot slot, Freeze freeze) const
{
    if (isFrozenFor (freeze))
        return fixed.frozenValue;
    return (plain (slot) - fixed.minimum) / (fixed.maximum - fixed.minimum);
}

void HostParameter::nudge (std::int32_t count)
{
    const auto from = normalized (Slot::current), distance = double (count) * count * step;
    setNormalized (count < 1 ? std::max (from - distance, 0.0) : std::min (from + distance, 1.0),
                   Slot::current);
}

void HostParameter::mirror (double normalizedValue)
{
    const auto value = fixed.minimum + (fixed.maximum - fixed.minimum) * normalizedValue;
    if (isUsableNumber (value))
        slots[0].value = slots[0].reference = value;
}

void HostParameter::useSecondSlot (bool second)
{
    if (second)
        slots[1].restart (fixed.minimum, false);
    currentSlot = second ? 1 : 0;
}

void HostParameter::cacheNormalized (Freeze freeze)
{
    if (! isFrozenFor (freeze))
        cached = normalized (Slot::current);
}

HostParameter::Direction HostParameter::reportDirection() const
{
    const auto& slot = slots[currentSlot];
    return fixed.linked && slot.active ? slot.direction.load() : Direction::none;
}
} // namespace vorlan
