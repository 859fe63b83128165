// The crossfade from an old kernel's output to a new one's, along a unit's fade curve.
#pragma once

#include "engine/convolution/player/unit_buffer.h"

namespace vorlan
{
class KernelFade
{
public:
    // Writes the old kernel's next weights, and says whether the fade is over with them. While another thread
    // is making a new curve, the fade stands still.
    bool advance (UnitBuffer& settings, std::span<double> weights)
    {
        if (! settings.lock.tryAcquire())
        {
            std::ranges::fill (weights, weight);
            return false;
        }

        const auto curve = settings.fadeCurve();
        for (auto& next : weights)
            next = weight = position < curve.size() ? curve[position++] : 0.0;

        settings.lock.release();
        return position >= curve.size();
    }

private:
    std::size_t position = 0;
    double weight = 1.0;
};
} // namespace vorlan
