// One processor's place in a rack, and the route links that feed it.
#pragma once

#include "engine/stages/functions/routing_table.h"
#include "engine/variables/engine_variables.h"

#include <atomic>

namespace vorlan
{
// Routes the channels of another entry's buffer into its own entry's input, before that entry runs.
struct RouteLink
{
    const RoutingEntry* operation = nullptr; // none: this position is unused

    // The position of the entry whose output is read, in the stage before. In stage 0 that entry is of the
    // same stage, and its input is read.
    std::int32_t sourceEntry = 0;

    std::atomic<std::int32_t> sourceChannel { 0 }, destinationChannel { 0 }; // may change during a block
    double gain = 0;
};

// Processor and links outlive the entry.
struct RackEntry
{
    static constexpr int kUnsharedBuffer = -1;

    EngineVariables* processor = nullptr;
    std::span<const RouteLink> links = {};

    int stage = 0;
    int inputIndex = 0, outputIndex = 0; // entries that name the same index share a buffer

    // Above 0, an entry of stage 0 works on a buffer of that width, not on the caller's inputs. Those are
    // copied into the first entry's buffer only; any other holds what its links bring.
    int channels = 0;

    bool inPlaceBarrier = false;  // counts in a stage's first entry: the stage spares the caller's inputs
    bool blockLengthOnly = false; // the processor gets no audio, and is only told how much has passed
    bool mixing = false;          // the input is passed on without the processor

    // In stage 0: the input holds only what the links put there, and they read a copy of the caller's.
    bool privateCopy = false;
    int privateCopyChannels = 0;
};
} // namespace vorlan
