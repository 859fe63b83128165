// The convolvers of a unit's two channels, which prepare new kernels call by call and change together.
#pragma once

#include "engine/convolution/player/channel_pair.h"
#include "engine/convolution/player/kernel_fade.h"
#include "engine/convolution/scheme/convolver.h"

namespace vorlan
{
// How kernels that are ready take over.
enum class Handover
{
    fade,     // by themselves, along the unit's fade curve
    onRequest // at the next swapIfReady
};

// Only the constructor allocates. With one channel it plays the left one, and copies the result to the right.
class StereoConvolver
{
public:
    StereoConvolver (const ConvolverSetup&, int channelCount, int capacity, CoreRef<UnitBuffer>);

    // At once, however long it takes. Not while a change is under way.
    void setKernels (InputPair kernels, int length);

    // Copies the kernels and begins to change to them, unless they equal the present ones. Not during a
    // change. The very first play at once if the CPU budget of a block, or of a longer call, allows it.
    void offerKernels (InputPair kernels, int length, int callLength);

    // Also applies to a change that is under way.
    void setHandover (Handover wanted) { handover = wanted; }

    bool isChanging() const { return phase != Phase::steady; }
    void swapIfReady();

    // Also spends the call's CPU budget on a change that is under way.
    void process (const InputPair& input, const OutputPair& output, int count)
    {
        if (count != 1 || isChanging())
            return processSamples (input, output, count);

        const auto left = channels.front().processSample (*input[0]);
        *output[1] = channels.size() == 1 ? left : channels.back().processSample (*input[1]);
        *output[0] = left;
    }

    int samplesLeftInBlock() const { return channels.front().samplesLeftInBlock(); }
    void zeroSignal();

private:
    enum class Phase
    {
        steady,
        preparing,
        waiting,
        fading
    };

    double shareOf (int samples) const;
    void processSamples (const InputPair&, const OutputPair&, int count);
    void prepareShare (int samples);
    int processFade (InputPair, OutputPair, int count);
    void finishChange();

    CoreRef<UnitBuffer> settings;
    int blockLength;
    std::vector<Convolver> channels;
    SampleArray newOutput, oldWeights;

    bool hasHadKernels = false;
    Phase phase = Phase::steady;
    Handover handover = Handover::fade;
    double allowance = 0; // in taps; a step that overdraws it is paid off by the calls that follow
    KernelFade fade;
};
} // namespace vorlan
