// The first partitions of a kernel, each one block long: the part that must answer within the call.
#pragma once

#include "engine/convolution/scheme/output_ring.h"
#include "engine/convolution/scheme/partitions.h"

namespace vorlan
{
// A block is any number of rounds of write and render, and then finishBlock.
class Head
{
public:
    Head (const ConvolverSetup&, const LevelPlan&);

    void setKernel (int slot, std::span<const double> kernel);

    // What setKernel costs: one for each tap that it transforms.
    int costOf (std::span<const double> kernel) const { return partitionsFor (kernel) * partitions.size(); }

    int samplesLeftInBlock() const { return partitions.size() - filled; }

    // At most samplesLeftInBlock().
    void write (const double* input, int count);

    // The finished output for the `count` samples just written: the head's own part plus the ring's.
    void render (int slot, OutputRing&, double* output, int count);

    // The same two steps for a single sample.
    double processSample (int slot, OutputRing& ring, double input)
    {
        block()[filled] = input;
        return renderSample (slot, ring, filled++);
    }

    const double* completeBlock() const { return window.data() + history; }
    void finishBlock();

    void zeroSignal();

private:
    struct Kernel
    {
        // The direct form: all of a short kernel, else its first partition. Tap 0 stands apart, because a
        // vector load of the sample that was stored a moment ago would stall.
        double firstTap = 0;
        std::span<const double> laterTaps; // reversed, in the store
        SampleArray tapStore;

        bool isShort = true, tailIsInRing = false;
    };

    double* block() { return window.data() + history; }
    int partitionsFor (std::span<const double> kernel) const;
    void setDirectTaps (Kernel&, std::span<const double> taps) const;
    void transformBlock();
    double renderSample (int slot, OutputRing&, int place);
    void addTail (int slot, OutputRing&);
    std::span<const double> makeResult (int slot, int age);

    Partitions partitions;
    bridges::InstructionSet instructionSet;
    int history;        // how many samples the window holds before the current block
    SampleArray window; // those, and the block
    SampleArray spectrum;
    std::array<Kernel, kKernelSlots> kernels;
    int filled = 0;
    bool blockIsTransformed = false;
};

inline double Head::renderSample (int slot, OutputRing& ring, int place)
{
    const auto& kernel = kernels[slot];
    if (! kernel.isShort && ! kernel.tailIsInRing)
        addTail (slot, ring);

    const auto* sample = block() + place;
    const auto earlier =
        bridges::dotProduct (kernel.laterTaps, sample - kernel.laterTaps.size(), instructionSet);
    const auto direct = kernel.firstTap * *sample + earlier;
    return kernel.isShort ? direct : direct + ring.currentBlock()[place];
}
} // namespace vorlan
