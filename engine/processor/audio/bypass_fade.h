// The weight by which the output moves between the dry signal, at 0, and the program's, at 1. The
// configuration gives its times: FADEOUTBYPASS for the rise, FADEINBYPASS for the fall.
#pragma once

#include "engine/convolution/player/channel_pair.h"

namespace vorlan
{
// For the audio thread only. A fade that changes its direction continues from the current weight.
class BypassFade
{
public:
    // The samples of a whole fade in each direction; with fewer than two it jumps.
    BypassFade (int riseLength, int fallLength)
        : riseStep (stepFor (riseLength)), fallStep (stepFor (fallLength))
    {
    }

    bool isDry() const { return weight == 0; }
    bool isWet() const { return weight == 1; }

    // Before the next rise the program runs unheard again, until its delays are filled.
    void dropToDry()
    {
        weight = 0;
        preRolled = 0;
    }

    // Both replace the processed samples by the crossfaded ones.
    void rise (InputPair dry, OutputPair processed, int count, int preRoll);
    void fall (InputPair dry, OutputPair processed, int count);

private:
    static double stepFor (int length) { return length > 1 ? 1.0 / (length - 1) : 1.0; }

    void mix (InputPair dry, OutputPair processed, int sample) const;

    const double riseStep, fallStep;
    double weight = 0;
    int preRolled = 0;
};
} // namespace vorlan
