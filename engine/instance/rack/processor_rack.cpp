// The signal graph of an engine instance: processors in stages, each stage fed by the one before.
#include "engine/instance/rack/processor_rack.h"

#include "engine/instance/analysis/audio_analysis.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr int kOutputChannels = 2;

int inputsPresent (const AudioCall& call)
{
    return std::clamp<int> (std::max (call.channels, call.inputChannels), 2, RackPlan::kMostCallerChannels);
}

int channelCount (RackPlan::Channels rule, const AudioCall& call)
{
    switch (rule)
    {
        case RackPlan::Channels::inputCount:
            return call.inputChannels > 0 ? call.inputChannels : call.channels;
        case RackPlan::Channels::all:
            return inputsPresent (call);
        case RackPlan::Channels::two:
            return 2;
        default:
            return call.channels;
    }
}

template <typename Sample>
void runOperation (const RoutingEntry& operation, std::span<void* const> from, std::span<void* const> to,
                   RoutingCall<Sample> call)
{
    std::array<Sample*, RackPlan::kMostBufferChannels> in, out;
    const auto typed = [] (void* channel) { return static_cast<Sample*> (channel); };
    call.in = { in.begin(), std::ranges::transform (from, in.begin(), typed).out };
    call.out = { out.begin(), std::ranges::transform (to, out.begin(), typed).out };
    operation.run (call);
}
} // namespace

ProcessorRack::ProcessorRack (const CoreRef<CorePool>& poolToUse) : pool (poolToUse), delayLines (poolToUse)
{
}

void ProcessorRack::addEntry (RackEntry entry)
{
    entry.stage = std::max (entry.stage, 0);
    entries.insert (std::ranges::upper_bound (entries, entry.stage, {}, &RackEntry::stage), entry);
}

void ProcessorRack::clear()
{
    entries.clear();
    steps.clear();
    buffers.clear();
}

void ProcessorRack::relink()
{
    auto plan = planRack (entries);

    std::vector<Buffer> made;
    for (const int channels : plan.bufferChannels)
    {
        MultiChannelBuffer samples (pool, kSliceFrames, std::int16_t (channels));
        std::vector<void*> pointers (samples.channelPointers(), samples.channelPointers() + channels);
        made.push_back ({ std::move (samples), std::move (pointers) });
    }

    buffers = std::move (made);
    steps = std::move (plan.steps);
    delayLines.setLength (latencySum());
}

std::int32_t ProcessorRack::latencySum()
{
    std::int32_t total = 0;
    for (auto end = entries.end(); end != entries.begin();)
    {
        const auto first = std::ranges::lower_bound (entries, std::prev (end)->stage, {}, &RackEntry::stage);
        const auto behindStage = total;
        total += first->processor->getbl (LongId::latency);

        for (const auto& entry : std::span (first, end))
        {
            entry.processor->setbl (LongId::rackLatency, total);
            entry.processor->setbl (LongId::rackOffset, behindStage);
        }
        end = first;
    }
    lastSum.store (total, std::memory_order_relaxed);
    return total;
}

void ProcessorRack::clearOutputs (const AudioCall& call)
{
    for (int channel = 0; call.replace && channel < kOutputChannels; ++channel)
    {
        if (call.doublePrecision)
            std::fill_n (call.output<double> (channel), call.frames, 0.0);
        else
            std::fill_n (call.output<float> (channel), call.frames, 0.0f);
    }
}

void ProcessorRack::process (const AudioCall& call)
{
    if (steps.empty() || silent)
        clearOutputs (call);
    else if (call.frames > 0)
        call.doublePrecision ? processAs<double> (call) : processAs<float> (call);
}

template <typename Sample>
void ProcessorRack::processAs (const AudioCall& call)
{
    if (analysis != nullptr)
        analysis->capture (call.input<Sample> (0), call.input<Sample> (call.channels > 1 ? 1 : 0),
                           call.frames);

    if (delayOnly)
        processDelayOnly<Sample> (call);
    else if (buffers.empty() || call.frames <= kSliceFrames)
        runSteps<Sample> (call);
    else
        runInSlices<Sample> (call);
}

template <typename Sample>
void ProcessorRack::processDelayOnly (const AudioCall& call)
{
    for (int channel = 0; channel < kOutputChannels; ++channel)
    {
        const auto* input = call.input<Sample> (channel);
        auto* output = call.output<Sample> (channel);
        for (int i = 0; i < call.frames; ++i)
        {
            const auto delayed = Sample (delayLines.processSample (channel, input[i]));
            output[i] = call.replace ? delayed : output[i] + delayed;
        }
    }
}

template <typename Sample>
void ProcessorRack::runInSlices (const AudioCall& call)
{
    std::array<const void*, RackPlan::kMostCallerChannels> inputs {};
    std::array<void*, kOutputChannels> outputs {};
    auto slice = call;
    slice.inputs = inputs.data();
    slice.outputs = outputs.data();

    for (int start = 0; start < call.frames; start += slice.frames)
    {
        for (int channel = 0; channel < inputsPresent (call); ++channel)
            inputs[channel] = call.input<Sample> (channel) + start;
        for (int channel = 0; channel < kOutputChannels; ++channel)
            outputs[channel] = call.output<Sample> (channel) + start;

        slice.frames = std::min (kSliceFrames, call.frames - start);
        runSteps<Sample> (slice);
    }
}

template <typename Sample>
void ProcessorRack::runSteps (const AudioCall& call)
{
    for (const auto& step : steps)
    {
        const auto from = channelsAt (step.from, call), to = channelsAt (step.to, call);
        const int channels = channelCount (step.channels, call);
        const bool replace =
            step.write == RackPlan::Write::asCalled ? call.replace : step.write == RackPlan::Write::replace;

        switch (step.action)
        {
            case RackPlan::Action::process:
            {
                auto own = call;
                own.inputs = from.data();
                own.outputs = to.data();
                own.replace = replace;
                own.channels = std::int16_t (std::min (channels, int (from.size())));
                step.processor->process (own);
                break;
            }
            case RackPlan::Action::copy:
                runOperation<Sample> (replace ? RoutingTable::copy() : RoutingTable::sum(), from, to,
                                      { {}, {}, call.frames, channels });
                break;
            case RackPlan::Action::clear:
                for (auto* channel : to)
                    std::fill_n (static_cast<Sample*> (channel), call.frames, Sample (0));
                break;
            case RackPlan::Action::route:
            {
                const RoutingParams params { step.link->sourceChannel, step.link->destinationChannel,
                                             step.link->gain };
                runOperation<Sample> (*step.link->operation, from, to,
                                      { {}, {}, call.frames, channels, params, &mailbox });
                break;
            }
            case RackPlan::Action::advance:
                step.processor->setbl (LongId::advanceModulation, call.frames);
                break;
        }
    }
}

std::span<void* const> ProcessorRack::channelsAt (int place, const AudioCall& call) const
{
    if (place == RackPlan::kCallerInputs)
        return { const_cast<void* const*> (call.inputs), std::size_t (inputsPresent (call)) };
    if (place == RackPlan::kCallerOutputs)
        return { call.outputs, kOutputChannels };
    return buffers[place].channels;
}
} // namespace vorlan
