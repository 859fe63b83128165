// The player of one processing unit: it convolves the block step's samples with its vector node's kernels.
#pragma once

#include "engine/convolution/algorithms/algorithm_table.h"
#include "engine/convolution/player/kernel_source.h"
#include "engine/convolution/player/smooth_weights.h"
#include "engine/convolution/player/stereo_convolver.h"
#include "engine/convolution/sync_bus/bus_kernels.h"

#include <optional>

namespace vorlan
{
// In samples.
struct UnitSizes
{
    int dspBlockLength = -1;
    int block = -1; // the size hint; it only has to be positive
    int firstLength = -1, secondLength = -1, workLength = -1;

    // With a begin of 0 or more the unit plays the sum of these entries of the sync bus, and its node only
    // gives the length.
    int syncBegin = -1, syncEnd = -1;
};

// From the processor's configuration. Of its latency modes only the partitioned one counts here: it limits
// the player's blocks to the host's.
struct UnitSettings
{
    int hostBlock = 0;
    bool partitioned = false;
};

struct UnitCall
{
    InputPair input {};
    OutputPair output {};
    InputPair kernels {}; // with a node, they only tell which of its two sets the unit plays
    int count = -1;       // any positive number of samples; else the player's block length
};

enum class OutputMode
{
    add,
    write
};

// A unit is set up with selectAlgorithm, prepare, and, once it has its node, reinitAlgorithm. Those may
// allocate, and never run at the same time as a process call. The process calls allocate nothing and wait
// for nothing; they add no latency. A unit that is left out of the calls for a while goes on where it
// stopped: clear drops its old signal, and reinitAlgorithm its old kernels as well.
class ConvolutionPlayer
{
public:
    ConvolutionPlayer (CoreRef<CorePool>, CoreString name, CoreRef<SyncBusBank>, CoreRef<UnitBuffer>,
                       bridges::InstructionSet = bridges::bestInstructionSet());

    // Returns the block length. When sizes.block is not positive it returns -1, and only records algorithm
    // and block length. A call without a count needs that length, even to write silence.
    int selectAlgorithm (int level, const UnitSizes&, const UnitSettings& = {});

    // Both are false only for lack of memory.
    bool prepare();
    bool reinitAlgorithm();

    void close();     // releases the running state
    void free();      // the same, but only when initialised, which it then no longer is
    void clear();     // forgets the signal, and keeps the kernels
    void uninstall(); // leaves the unit without algorithm
    void freeBuffers();

    // Output = kernel * input, or the same added to the output. The latter is a hybrid program's tail.
    void processBlock (const UnitCall&, OutputMode = OutputMode::write);

    // One term of a diagonal Volterra series: unit i convolves the input raised to the power i + 1. The chain
    // carries that power from unit to unit. The first unit writes the output, and the others add to it.
    void processChainStep (bool first, const UnitCall&, OutputPair chain);

    // SMOOTH crossfades two units: the one that writes is weighted by the previous table, the one that adds
    // by the current table. Without tables the weight is 1.
    void processBlockCrossfade (OutputMode, const UnitCall&, const SmoothTables&);

    // The same, and the unit that writes starts the chain.
    void processBlockPartitioned (OutputMode, const UnitCall&, const SmoothTables&, OutputPair chain);

    int currentIndex() const { return algorithm; }
    std::string_view algorithmName() const { return AlgorithmTable::entry (algorithm).name; }
    bool usesSecondLengthSet() const { return secondLengthSet; }
    bool isInitialised() const { return initialised; }
    int blockLength() const { return samplesPerBlock; }

    std::int16_t defaultIndex = AlgorithmTable::kFallback;

    // After a change of these two, the player needs a reinitAlgorithm.
    CoreRef<KernelSource> node;
    bool monoMode = false; // the left result goes to both outputs

    int programLatency = 0; // where the attack of a kernel from the sync bus is put

private:
    enum class Installed
    {
        nothing,
        silence,
        convolver
    };

    int resolveLevel (int level) const;
    int lengthWithoutNode() const;
    int playedLength() const { return node.isSet() ? node->currentLength : lengthWithoutNode(); }
    void makeConvolver();

    int countOf (const UnitCall& call) const { return call.count > 0 ? call.count : samplesPerBlock; }
    void stepChain (bool first, const UnitCall&, OutputPair chain) const;
    bool canPlay (const UnitCall&) const;
    void takeKernels (const UnitCall&, Handover);
    void play (OutputMode, const UnitCall&, const InputPair& signal);
    void playThroughBuffers (OutputMode, const UnitCall&, InputPair signal, SmoothWeights*);

    ConvolverSetup setup;
    CoreString playerName;
    CoreRef<SyncBusBank> syncBank;
    CoreRef<UnitBuffer> unitBuffer;

    Installed installed = Installed::nothing;
    UnitSizes sizes;
    int algorithm = -1, samplesPerBlock = 0;
    bool secondLengthSet = false, initialised = false;

    std::optional<StereoConvolver> convolver;
    std::optional<BusKernels> busKernels;
    std::optional<std::uint32_t> takenWriteCount;
    InputPair takenKernels {}; // without a node
    SmoothWeights smoothWeights;
    std::array<SampleArray, 2> sampleBuffers;
};
} // namespace vorlan
