// One impulse element of a program.
#include "engine/program/elements/element.h"

#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
namespace
{
constexpr int kLengthStep = 4;

int roundedUp (int length)
{
    return (std::min (length, INT32_MAX - kLengthStep) + kLengthStep - 1) / kLengthStep * kLengthStep;
}
} // namespace

int ElementLengths::roomFor (int longestKernel, int preDelay)
{
    return roundedUp (std::max (longestKernel, preDelay + 1));
}

ElementLengths ElementLengths::derive (Pair requested, Pair fadeOuts, SampledTime longestInput, int preDelay,
                                       int longestKernel)
{
    for (auto& length : requested)
        if (length < 0)
            length = longestInput;

    const int wanted = std::max ({ longestInput, requested[0], requested[1] });
    ElementLengths lengths { .fadeOutLength = fadeOuts,
                             .greatest = { roomFor (std::min (wanted, longestKernel), preDelay),
                                           longestInput.rate },
                             .preDelay = preDelay };
    lengths.request (requested);
    return lengths;
}

void ElementLengths::request (Pair pair)
{
    requested = pair;
    for (std::size_t set = 0; set < requested.size(); ++set)
    {
        length[set] = { roundedUp (std::clamp<int> (requested[set], kLengthStep, greatest)),
                        requested[set].rate };

        auto& fadeOut = fadeOutLength[set].samples;
        fadeOut = std::max (std::min (fadeOut, length[set] - preDelay), 0);
    }
}

InputPair Element::kernels (int bufferSet) const
{
    return active ? asInput (node->sets[bufferSet != 0].kernels) : InputPair {};
}

UnitSizes Element::unitSizes() const
{
    if (! active)
        return {};
    return { .firstLength = lengths.length[0],
             .secondLength = lengths.length[1],
             .workLength = lengths.greatest,
             .syncBegin = syncBegin,
             .syncEnd = syncEnd };
}
} // namespace vorlan
