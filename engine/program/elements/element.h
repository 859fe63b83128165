// One impulse element of a program: its tree of vector nodes, and its lengths.
#pragma once

#include "engine/convolution/player/convolution_player.h"
#include "engine/stages/controls/sampled_time.h"

namespace vorlan
{
class VectorNode;

// An element's lengths, which include its pre-delay. There are two sets: time-domain algorithms play the
// first, frequency-domain algorithms the second.
struct ElementLengths
{
    using Pair = std::array<SampledTime, 2>;

    // The longest kernel, rounded up to a valid length that leaves room behind the pre-delay.
    static int roomFor (int longestKernel, int preDelay);

    // Turns a program's settings into lengths. A negative requested length means that of the longest input.
    static ElementLengths derive (Pair requested, Pair fadeOuts, SampledTime longestInput, int preDelay,
                                  int longestKernel);

    // Sets the lengths, and shortens a fade-out that is longer than they allow.
    void request (Pair);

    int longestFadeOut (int set) const
    {
        return length[std::size_t (set)] - std::max (preDelay, fadeInLength);
    }

    Pair requested {};
    Pair length {}; // a multiple of 4, from 4 to the greatest
    Pair fadeOutLength {};
    SampledTime greatest = {}; // what every node of the tree has room for; it stays until the next load
    int preDelay = 0, fadeInLength = 0;
};

struct Element
{
    // The kernels that the player gets. Only H1 of a program with SMOOTH has a second set of buffers.
    InputPair kernels (int bufferSet = 0) const;

    // Leaves the block length and the size hint for the processor to fill in.
    UnitSizes unitSizes() const;

    bool active = false; // loaded; else it has no node, and its lengths are 0
    CoreRef<VectorNode> node;
    ElementLengths lengths;
    int variant = 0; // the length set that is playing
    int syncBegin = -1, syncEnd = -1;

    bool forceOt2 = false;
    bool lengthsEdited = false; // a save writes FORCEOT2 and the lengths
};
} // namespace vorlan
