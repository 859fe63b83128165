// The named operations that copy, mix and scale the channels of a block between the processors of a rack.
#pragma once

#include "engine/stages/functions/debug_mailbox.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace vorlan
{
struct RoutingParams
{
    std::int32_t source = 0, destination = 0; // channel indexes
    double gain = 0;
};

// The spans hold the channels that are really there, whatever `channels` says. An operation that names any
// other does nothing, and one over all channels leaves it out; only "from a copy b into c" and "test" take a
// missing source for silence. An input may be the same buffer as an output.
template <typename Sample>
struct RoutingCall
{
    std::span<const Sample* const> in;
    std::span<Sample* const> out;
    std::int32_t frames = 0, channels = 0;
    RoutingParams params = {};
    DebugMailbox* mailbox = nullptr;
};

// Running one neither allocates nor waits.
struct RoutingEntry
{
    std::string_view key; // the short name
    void (*onFloats) (const RoutingCall<float>&);
    void (*onDoubles) (const RoutingCall<double>&);
    std::string_view displayName = {}; // where it differs

    constexpr std::string_view longName() const { return displayName.empty() ? key : displayName; }

    void run (const RoutingCall<float>& call) const { onFloats (call); }
    void run (const RoutingCall<double>& call) const { onDoubles (call); }
};

struct RoutingTable
{
    static std::span<const RoutingEntry> entries();

    // "swap" for a name that no operation has.
    static const RoutingEntry& find (std::string_view shortName);

    // "true dummy replacing" and "true dummy sum".
    static const RoutingEntry& copy();
    static const RoutingEntry& sum();
};
} // namespace vorlan
