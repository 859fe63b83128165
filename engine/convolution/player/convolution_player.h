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

// The processor's configuration. The convolver serves every mode alike, so only a partitioned latency
// has an effect.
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

    // Elements point to the table.
    ConvolutionPlayer (const ConvolutionPlayer&) = delete;
    ConvolutionPlayer& operator= (const ConvolutionPlayer&) = delete;

    // Returns the block length. A size hint that is not positive gives -1, and only records the choice and
    // the block length, without which a call that names no count would not even write silence.
    int selectAlgorithm (int level, const UnitSizes&, const UnitSettings& = {});

    // Both are false only for lack of memory.
    bool prepare();
    bool reinitAlgorithm();

    void close();     // releases the running state
    void free();      // the same, but only when initialised, which it then no longer is
    void clear();     // forgets the signal, and keeps the kernels
    void uninstall(); // leaves the unit without algorithm
    void freeBuffers();

    // Output = kernel * input.
    void processBlock (const UnitCall&);

    // Unit i shapes the input's power i + 1, which it makes from the power that the unit before it has left
    // in the chain. The first unit writes the output, and the others add to it.
    void processChainStep (bool first, const UnitCall&, OutputPair chain);

    // The same. The final step is a hybrid program's tail, which shapes the input itself.
    void processUnitStep (bool first, bool final, const UnitCall&, OutputPair chain);

    // SMOOTH: the unit that writes is weighted by the previous table, the one that adds by the current one.
    // Without tables the weight is 1.
    void processBlockCrossfade (OutputMode, const UnitCall&, const SmoothTables&);

    // The same, and the unit that writes starts the chain.
    void processBlockPartitioned (OutputMode, const UnitCall&, const SmoothTables&, OutputPair chain);

    int currentIndex() const { return table.selected; }
    std::string_view algorithmName() const;
    bool usesSecondLengthSet() const { return secondLengthSet; }
    bool isInitialised() const { return initialised; }
    int blockLength() const { return samplesPerBlock; }

    AlgorithmTable table;
    std::int16_t defaultIndex = AlgorithmTable::kFallback;

    // A change of these two calls for a reinitAlgorithm.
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
    int samplesPerBlock = 0;
    bool secondLengthSet = false, initialised = false;

    std::optional<StereoConvolver> convolver;
    std::optional<BusKernels> busKernels;
    std::optional<std::uint32_t> takenWriteCount;
    InputPair takenKernels {}; // without a node
    SmoothWeights smoothWeights;
    std::array<SampleArray, 2> sampleBuffers;
};
} // namespace vorlan
