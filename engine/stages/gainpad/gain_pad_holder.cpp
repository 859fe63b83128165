// The stereo gain of a program that has no kernels.
#include "engine/stages/gainpad/gain_pad_holder.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
void GainPadHolder::configure (const GainPadSettings& newSettings)
{
    current = newSettings;
    left = right = 1;

    pads.clear();
    for (const auto& item : current.items)
    {
        pads.push_back ({ finiteOrZero (item.factor), Control (signals, 0, 1) });
        pads.back().amount.assign (item.source);
    }
}

void GainPadHolder::update()
{
    double gain = 1;
    for (const auto& pad : pads)
        gain = flushSubnormal (finiteOrZero (gain * (1 - (1 - pad.factor) * pad.amount.value())));

    left = current.mute || current.muteLeft ? 0 : gain;
    right = current.mute || current.muteRight ? 0 : gain;
}
} // namespace vorlan
