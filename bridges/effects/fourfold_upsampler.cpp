// Raises one channel to four times its rate.
#include "bridges/effects/fourfold_upsampler.h"

#include "bridges/windowed_sinc.h"

namespace bridges
{
// Interpolates with a windowed sinc whose taps the constructor tabulates by age and phase. For
// each input sample, raise() updates the history and sums all four phases over it.
FourfoldUpsampler::FourfoldUpsampler()
{
    constexpr double halfWidth = kTapsPerPhase / 2, kaiserBeta = 7;
    for (int age = 0; age < kTapsPerPhase; ++age)
        for (int phase = 0; phase < kFactor; ++phase)
            taps[age][phase] =
                float (windowedSinc (age - halfWidth + double (phase) / kFactor, halfWidth, kaiserBeta));
}

FourfoldUpsampler::Raised FourfoldUpsampler::raise (float sample)
{
    // Steps backwards, from 0 to 47, so that newest + age reaches older samples and, thanks to the
    // second copy, needs no wrap.
    newest = (newest > 0 ? newest : kTapsPerPhase) - 1;
    history[newest] = history[newest + kTapsPerPhase] = sample;

    Raised raised {};
    for (int age = 0; age < kTapsPerPhase; ++age)
        for (int phase = 0; phase < kFactor; ++phase)
            raised[phase] += history[newest + age] * taps[age][phase];
    return raised;
}
} // namespace bridges
