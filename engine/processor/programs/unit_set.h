// The processing units: one convolution player for each element of a program, and a last one that takes the
// tail of a hybrid program or, with SMOOTH, the first element's second set of kernels.
#pragma once

#include "engine/convolution/player/convolution_player.h"
#include "engine/processor/configuration/block_sizes.h"

#include <memory>
#include <vector>

namespace vorlan
{
struct UnitSlot
{
    CoreRef<UnitBuffer> buffer;
    std::unique_ptr<ConvolutionPlayer> player;
    std::int16_t level = -1; // the algorithm that it was set up with; negative when it is torn down
};

// All that changes it runs under a pause, but for hostBlockLength and workerThreshold. `convolve` runs in the
// block step. Any thread may read the atomics.
class UnitSet
{
public:
    UnitSet (const CoreRef<CorePool>&, const ProcessorSettings&, const BlockSizes&,
             const CoreRef<SyncBusBank>&);

    int lastUnit() const { return int (slots.size()) - 1; }
    UnitSlot& operator[] (int unit) { return slots[std::size_t (unit)]; }
    const UnitSlot& operator[] (int unit) const { return slots[std::size_t (unit)]; }

    static bool isAlgorithmUsable (int index);

    // Gives every player the algorithm to fall back on, and selects it in those that have none.
    void setDefaultAlgorithm (std::int16_t index);

    // False for lack of memory. The unit plays once it has its node and has been restarted.
    bool setUpUnit (int unit, int level, UnitSizes);
    bool restartAll();

    // Tears all units down, but keeps their nodes.
    void tearDownAll();

    // Must be called before the program replaces or deletes its nodes. Tears the units down too.
    void dropNodes();

    // The sub-block length and what follows from it, for the units as they are set up now.
    void updateBlockLengths (bool gainPadProgram);
    void updateHandOff();

    void setSampleRate (std::int32_t hertz);
    void clear();

    // Convolves one sub-block. The chain is a scratch buffer for as many samples.
    void convolve (InputPair input, OutputPair output, int count, OutputPair chain, const SmoothTables&);

    // How many units play, within the HDIM of the configuration and that of the program.
    std::atomic<std::int16_t> unitCount { 0 };

    std::atomic<std::int16_t> crossfadeType { -1 }; // the program's SMOOTH while it is in effect
    std::atomic<bool> hybridMode { false };
    std::atomic<bool> crossfadeUnitReady { false }; // the last unit is set up for SMOOTH

    std::atomic<std::int32_t> subBlockLength; // 1 for a gain-pad program
    std::atomic<std::int32_t> granularity;    // blocks are multiples of it, unless the latency is zero
    std::atomic<std::int32_t> hostBlockLength, workerThreshold;
    std::atomic<bool> workerHandOff { false };

private:
    ConvolutionPlayer& player (int unit) { return *(*this)[unit].player; }
    void convolveSmoothly (const UnitCall&, OutputPair chain, const SmoothTables&);

    const ProcessorSettings& settings;
    const BlockSizes& sizes;
    std::vector<UnitSlot> slots;
};
} // namespace vorlan
