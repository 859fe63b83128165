// A rack's graph, resolved into the flat list of steps that one block takes.
#pragma once

#include "engine/instance/rack/rack_entry.h"

#include <vector>

namespace vorlan
{
// Stage n reads the buffers of column n and writes those of column n + 1. Three kinds of buffer need no
// storage: stage 0 reads the caller's inputs, the last stage writes the caller's outputs, and any other
// may write its buffer 0 over the caller's inputs, which also carries a side chain on to the next stage.
struct RackPlan
{
    static constexpr int kMostCallerChannels = 32, kMostBufferChannels = 256;

    // A step's `from` and `to` are one of these, or an index into `bufferChannels`.
    static constexpr int kCallerInputs = -1, kCallerOutputs = -2;

    enum class Action
    {
        copy, // or add
        clear,
        route,
        process,
        advance // tells the processor the block's length
    };

    enum class Write
    {
        replace,
        add,
        asCalled
    };

    enum class Channels
    {
        asCalled,
        inputCount, // as called, when the caller gives none
        all,
        two
    };

    struct Step
    {
        Action action;
        int from = kCallerInputs, to = kCallerInputs;
        Channels channels = Channels::asCalled;
        Write write = Write::replace;
        EngineVariables* processor = nullptr;
        const RouteLink* link = nullptr;
    };

    std::vector<Step> steps;
    std::vector<int> bufferChannels;
};

// The entries are sorted by stage.
RackPlan planRack (std::span<const RackEntry> entries);
} // namespace vorlan
