// The fades of an element, and the sets in which its root offers the faded mix to the players.
#pragma once

#include "engine/convolution/player/kernel_source.h"
#include "engine/stages/vectors/kernel_mixing.h"

namespace vorlan
{
// The mix itself is never faded, since the next mix builds on it. Only `finish`, `outdateSets` and
// `hasSecondSet` are for the audio thread.
class KernelFinisher
{
public:
    KernelFinisher (CoreRef<CorePool> kernelPool, KernelSource& owner)
        : pool (std::move (kernelPool)), source (owner)
    {
    }

    // The first set, and the second if there is one. Sets that have this length already stay where they are.
    void resize (int length);
    void addSecondSet();
    bool hasSecondSet() const { return sets[1].size() > 0; }

    void buildFadeIn (int count, int curveType);
    void buildFadeOut (int count, int curveType);
    void buildCrossfadeRamp (int count);
    void selectFadeOut (int lengthSet);

    // The mix or its length has changed.
    void outdateSets() { isUpToDate = {}; }

    // False when the current set was up to date, or there is none.
    bool finish (const KernelPair& mix);

private:
    void allocateSet (int index, int length);

    CoreRef<CorePool> pool;
    KernelSource& source;

    std::array<KernelPair, 2> sets;
    std::array<bool, 2> isUpToDate {};

    SampleArray fadeIn;
    std::array<SampleArray, 2> fadeOuts; // of the two length sets
    int selectedFadeOut = 0;
};
} // namespace vorlan
