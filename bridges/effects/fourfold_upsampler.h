// Raises one channel to four times its rate, for meters that look at the peaks between samples.
#pragma once

#include <array>

namespace bridges
{
// Linear phase, and late by 24 samples. It never allocates.
class FourfoldUpsampler
{
public:
    static constexpr int kFactor = 4;
    using Raised = std::array<float, kFactor>;

    FourfoldUpsampler();

    // The first of the four is an input sample, unchanged.
    Raised raise (float sample);

private:
    static constexpr int kTapsPerPhase = 48;

    std::array<Raised, kTapsPerPhase> taps;          // for the history, newest first; the phases side by side
    std::array<float, 2 * kTapsPerPhase> history {}; // stored twice, so that it lies in one piece
    int newest = 0;
};
} // namespace bridges
