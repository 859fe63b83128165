// The fades of an element, and the sets in which its root offers the faded mix to the players.
#include "engine/stages/vectors/kernel_finisher.h"

#include "engine/runtime/numbers/curves.h"

namespace vorlan
{
void KernelFinisher::resize (int length)
{
    allocateSet (0, length);
    if (hasSecondSet())
        allocateSet (1, length);
}

void KernelFinisher::addSecondSet()
{
    allocateSet (1, sets[0].size());
}

void KernelFinisher::allocateSet (int index, int length)
{
    if (sets[index].size() != length)
    {
        sets[index] = { pool, length };
        source.sets[index] = { .kernels = sets[index].pointers() };
        isUpToDate[index] = false;
        ++source.writeCount;
    }
    source.sets[index].dirty = true;
}

void KernelFinisher::buildFadeIn (int count, int curveType)
{
    fadeIn = { pool, count };
    makeFadeCurve (fadeIn.all(), curveType);
    invertCurve (fadeIn.all());
    outdateSets();
}

void KernelFinisher::buildFadeOut (int count, int curveType)
{
    fadeOuts[0] = { pool, count };
    makeFadeCurve (fadeOuts[0].all(), curveType);
    outdateSets();
}

void KernelFinisher::buildCrossfadeRamp (int count)
{
    fadeOuts[1] = { pool, count };
    for (int step = 0; auto& value : fadeOuts[1].all())
        value = 1 - double (step++) / std::max (count - 1, 1);
    outdateSets();
}

void KernelFinisher::selectFadeOut (int lengthSet)
{
    if (std::exchange (selectedFadeOut, lengthSet) != lengthSet)
        outdateSets();
}

bool KernelFinisher::finish (const KernelPair& mix)
{
    if (sets[0].size() == 0 || std::exchange (isUpToDate[source.currentSet], true))
        return false;

    auto& kernels = sets[source.currentSet];
    std::copy_n (mix.left.data(), source.currentLength, kernels.left.data());
    std::copy_n (mix.right.data(), source.currentLength, kernels.right.data());
    kernels.fade (source.currentLength, fadeIn.all(), fadeOuts[selectedFadeOut].all());

    source.sets[source.currentSet].isMixed = true;
    ++source.writeCount;
    return true;
}
} // namespace vorlan
