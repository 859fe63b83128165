// A player with a stand-in for its vector node, set up as the processor does it.
#pragma once

#include "engine/convolution/player/convolution_player.h"
#include "tests/bridges/signals.h"

namespace test
{
using Stereo = std::array<Samples, 2>;

inline Stereo both (const Samples& samples)
{
    return { samples, samples };
}

inline vorlan::InputPair inputAt (const Stereo& samples, int position = 0)
{
    return { samples[0].data() + position, samples[1].data() + position };
}

inline vorlan::OutputPair outputAt (Stereo& samples, int position = 0)
{
    return { samples[0].data() + position, samples[1].data() + position };
}

class NodeDouble : public vorlan::KernelSource
{
public:
    explicit NodeDouble (int length)
    {
        workLength = currentLength = length;
        for (int set = 0; set < 2; ++set)
        {
            storage[set] = both (Samples (length));
            sets[set] = { .kernels = outputAt (storage[set]), .dirty = true };
        }
    }

    // A tick that writes the set; shorter kernels are padded with zeros.
    void mix (const Stereo& kernels, int set = 0)
    {
        for (int side = 0; side < 2; ++side)
            std::fill (std::ranges::copy (kernels[side], storage[set][side].begin()).out,
                       storage[set][side].end(), 0.0);
        currentSet = set;
        sets[set].isMixed = sets[set].dirty = true;
        ++writeCount;
    }

private:
    std::array<Stereo, 2> storage;
};

struct UnitOptions
{
    int blockLength = 128;
    bridges::InstructionSet instructionSet = bridges::bestInstructionSet();
    int level = 20;
    int set = 0; // which of the node's sets the unit plays
    bool mono = false;
    vorlan::CoreRef<vorlan::SyncBusBank> bank = {};
};

struct UnitRig
{
    // Without a node when it is given none.
    explicit UnitRig (vorlan::CoreRef<NodeDouble> itsNode, const UnitOptions& options = {})
        : node (std::move (itsNode)), player (pool, "H1", options.bank, settings, options.instructionSet)
    {
        settings->setCrossfade (10000, 2);
        settings->setSampleRate (44100);
        blockLength =
            player.selectAlgorithm (options.level, { .dspBlockLength = options.blockLength, .block = 128 });
        isSetUp = player.prepare();

        player.node = node;
        player.monoMode = options.mono;
        if (node.isSet())
            kernels = vorlan::asInput (node->sets[options.set].kernels);
        isSetUp &= player.reinitAlgorithm();
    }

    vorlan::UnitCall call (const Stereo& input, Stereo& output, int position, int count) const
    {
        return { inputAt (input, position), outputAt (output, position), kernels, count };
    }

    // From one position up to another, in calls of the lengths that the function gives.
    template <typename Lengths>
    void play (const Stereo& input, Stereo& output, int begin, int end, Lengths&& nextLength)
    {
        for (int position = begin, count = 0; position < end; position += count)
        {
            count = std::min (nextLength(), end - position);
            player.processBlock (call (input, output, position, count));
        }
    }

    Stereo play (const Stereo& input, int callLength)
    {
        auto output = both (Samples (input[0].size(), 99.0));
        play (input, output, 0, int (input[0].size()), [=] { return callLength; });
        return output;
    }

    vorlan::CoreRef<vorlan::CorePool> pool = vorlan::CoreRef<vorlan::CorePool>::make();
    vorlan::CoreRef<vorlan::UnitBuffer> settings = vorlan::CoreRef<vorlan::UnitBuffer>::make (pool);
    vorlan::CoreRef<NodeDouble> node;
    vorlan::ConvolutionPlayer player;
    vorlan::InputPair kernels {};
    int blockLength = 0;
    bool isSetUp = false;
};

inline vorlan::CoreRef<NodeDouble> unmixedNode (int length)
{
    return vorlan::CoreRef<NodeDouble>::make (length);
}

inline vorlan::CoreRef<NodeDouble> nodeWith (const Stereo& kernels)
{
    auto node = unmixedNode (int (kernels[0].size()));
    node->mix (kernels);
    return node;
}
} // namespace test
