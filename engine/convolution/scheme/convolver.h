// Convolution of one channel without latency, exact for calls of any length.
//
// The kernel is cut into partitions that grow with their distance from its start, and each size is convolved
// by overlap-save with transforms of twice that size. For blocks of 128:
//
//             taps          partitions   when the work is done
//     Head    0 to 767      6 of 128     in every block
//     Level   768 to 5375   9 of 512     at once, when their 512 samples are complete
//     Level   from 5376     of 4096      over 1024 samples: transform, six slices of products, inverse
//
// A level begins so late in the kernel that its results are never needed before they are made. They wait in
// an OutputRing, to which the head adds its own part.
//
// The grid of blocks is the convolver's own. A call that is a whole block of it costs the head one forward
// and one inverse transform. Any shorter call runs the first partition in direct form, and adds what the
// head's other partitions give, which is known when the block begins. Kernels of up to 64 taps run in direct
// form altogether, so a unit impulse passes the signal bit for bit.
//
// A new kernel goes into a second slot, with spectra and a ring of its own; the spectra of the input serve
// both. It is prepared in small steps, the largest partitions first. As soon as a level has its new spectra
// it makes the results of both kernels, and catches up on those that were under way already. When all have,
// the new kernel's output is as if it had been there from the start, and the caller may fade over to it.
#pragma once

#include "engine/convolution/scheme/head.h"
#include "engine/convolution/scheme/level.h"

namespace vorlan
{
// Only the constructor allocates. It throws CoreAnsx when memory is short, and leaves a silent kernel.
class Convolver
{
public:
    // Taps beyond the capacity are never played.
    Convolver (const ConvolverSetup&, int capacity);

    // The output may be the input.
    void process (const double* input, double* output, int count);

    // For hosts that call sample by sample, the loops of process would cost as much as the work itself.
    double processSample (double input)
    {
        const auto output = head.processSample (playing, rings[playing], input);
        if (samplesLeftInBlock() == 0)
            finishBlock();
        return output;
    }

    // A caller that cuts its work into pieces gets the cheapest calls by cutting here.
    int samplesLeftInBlock() const { return head.samplesLeftInBlock(); }

    // Forgets all input, and keeps the kernels.
    void zeroSignal();

    // A whole change at once, however long it takes.
    void setKernel (std::span<const double> kernel);

    // Whether this is the kernel that was last given.
    bool holds (std::span<const double> kernel) const;

    // One change at a time: begin, which copies the kernel; continue until it is ready; run both kernels for
    // as long as wanted; finish. The steps return what they have cost, in taps (see kCopiesPerTap).
    int beginChange (std::span<const double> kernel);
    int costOfChange() const;
    int continueChange();
    bool isChangeReady() const { return unprepared == 0; }
    void processBoth (const double* input, double* output, double* newOutput, int count); // within one block
    void finishChange();

    // Does what is left of a change, and finishes it.
    void rushChange();

private:
    Convolver (const ConvolverSetup&, int capacity, std::span<const LevelPlan>);

    std::span<const double> playablePart (std::span<const double> kernel) const;
    int spare() const { return 1 - playing; }
    void finishBlock();

    bridges::InstructionSet instructionSet;
    Head head;
    std::vector<Level> levels;
    OutputRings rings;
    SampleArray kernelStore;
    std::span<const double> latestKernel; // in the store
    int playing = 0;                      // a slot
    std::size_t unprepared = 0;           // of the head and the levels, counted from the head
};
} // namespace vorlan
