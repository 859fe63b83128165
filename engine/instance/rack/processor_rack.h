// The signal graph of an engine instance: processors in stages, each stage fed by the one before.
#pragma once

#include "engine/convolution/audio_files/multi_channel_buffer.h"
#include "engine/instance/rack/rack_plan.h"
#include "engine/stages/delay/delay_line_set.h"

namespace vorlan
{
class AudioAnalysis;

// It has no lock: its owner keeps `addEntry`, `clear`, `relink` and `setAnalysis` away from all other calls.
// Of the rest `process` is for one thread at a time; none of them allocates or waits.
class ProcessorRack
{
public:
    // The length of its own buffers. When it has any, longer blocks are worked in slices.
    static constexpr int kSliceFrames = 1024;

    explicit ProcessorRack (const CoreRef<CorePool>& pool);

    // Behind the other entries of its stage; a negative stage is 0. It plays from the next `relink` on.
    void addEntry (RackEntry entry);
    void clear();
    void relink();

    // The listener hears the input of every block, unless the rack is silent. It outlives the rack's last
    // block.
    void setAnalysis (AudioAnalysis* listener) { analysis = listener; }

    void setSilent (bool shouldBe) { silent = shouldBe; }

    // Instead of the processors, the inputs pass a delay line of the latency that the last `relink` found.
    void setDelayOnly (bool shouldBe) { delayOnly = shouldBe; }

    // The sum over all stages, each with the latency of its first entry. Every processor is told how much of
    // it lies between its input and the output.
    std::int32_t latencySum();

    // The last sum, or -1. Any thread may ask at any time.
    std::int32_t cachedLatency() const { return lastSum; }

    // There are at least two channels each way, and as many inputs as either count says. A rack of more than
    // one processor, or with links, may write over the inputs.
    void process (const AudioCall& call);

    // Writes silence, unless the call adds to its outputs.
    static void clearOutputs (const AudioCall& call);

    DebugMailbox& debugMailbox() { return mailbox; }

private:
    struct Buffer
    {
        MultiChannelBuffer samples; // a block of floats lies in the same memory
        std::vector<void*> channels;
    };

    template <typename Sample>
    void processAs (const AudioCall& call);

    template <typename Sample>
    void processDelayOnly (const AudioCall& call);

    template <typename Sample>
    void runInSlices (const AudioCall& call);

    template <typename Sample>
    void runSteps (const AudioCall& call);

    std::span<void* const> channelsAt (int place, const AudioCall& call) const;

    const CoreRef<CorePool> pool;
    std::vector<RackEntry> entries; // sorted by stage
    std::vector<RackPlan::Step> steps;
    std::vector<Buffer> buffers;

    AudioAnalysis* analysis = nullptr;
    DelayLineSet delayLines;
    DebugMailbox mailbox;
    std::atomic<bool> silent { false }, delayOnly { false };
    std::atomic<std::int32_t> lastSum { -1 };
};
} // namespace vorlan
