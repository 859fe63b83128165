// The named operations that copy, mix and scale the channels of a block.
#include "engine/stages/functions/routing_table.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/stages/controls/named_table.h"

#include <tuple>

namespace vorlan
{
namespace
{
// The main pair and the side pair.
enum Channel
{
    left,
    right,
    sideLeft,
    sideRight
};

// Null for a channel that isn't there.
template <typename Pointer>
Pointer channelOf (std::span<const Pointer> channels, std::int32_t index)
{
    return index >= 0 && index < std::ssize (channels) ? channels[index] : nullptr;
}

template <typename Sample>
struct Operations
{
    using Call = const RoutingCall<Sample>&;
    using Pair = std::pair<Sample, Sample>;

    // Reads both samples of a frame before it writes either, so it works in place.
    template <typename Map>
    static void mapPair (Call call, const Sample* first, const Sample* second, Channel firstTo,
                         Channel secondTo, Map map)
    {
        auto* firstOut = channelOf (call.out, firstTo);
        auto* secondOut = channelOf (call.out, secondTo);
        if (first == nullptr || second == nullptr || firstOut == nullptr || secondOut == nullptr)
            return;

        for (int i = 0; i < call.frames; ++i)
            std::tie (firstOut[i], secondOut[i]) = map (first[i], second[i]);
    }

    static void copyPair (Call call, Channel first, Channel second, Channel firstTo, Channel secondTo)
    {
        mapPair (call, channelOf (call.in, first), channelOf (call.in, second), firstTo, secondTo,
                 [] (Sample a, Sample b) { return Pair (a, b); });
    }

    // From a pair of the outputs to their main pair.
    template <typename Map>
    static void mapOutputs (Call call, Channel first, Channel second, Map map)
    {
        mapPair (call, channelOf (call.out, first), channelOf (call.out, second), left, right, map);
    }

    // The map gets the input sample and the output sample that it replaces.
    template <typename Map>
    static void mapChannel (Call call, std::int32_t from, std::int32_t to, Map map)
    {
        const auto* in = channelOf (call.in, from);
        auto* out = channelOf (call.out, to);
        if (in != nullptr && out != nullptr)
            for (int i = 0; i < call.frames; ++i)
                out[i] = map (in[i], out[i]);
    }

    template <typename Map>
    static void mapAll (Call call, Map map)
    {
        for (int channel = 0; channel < call.channels && channel < std::ssize (call.out); ++channel)
            mapChannel (call, channel, channel, map);
    }

    static constexpr auto replace = [] (Sample in, const Sample&) { return in; };

    static void swap (Call call)
    {
        if (call.channels >= 2)
            copyPair (call, right, left, left, right);
        else
            copyAll (call);
    }

    static void fromSide (Call call)
    {
        if (call.channels >= 3)
            copyPair (call, sideLeft, call.channels > 3 ? sideRight : sideLeft, left, right);
        else if (call.channels == 2)
            copyPair (call, left, right, left, right);
        else
            copyAll (call);
    }

    static void toSide (Call call)
    {
        if (call.channels >= 1)
            copyPair (call, left, call.channels > 1 ? right : left, sideLeft, sideRight);
    }

    static void fromSideStereo (Call call) { copyPair (call, sideLeft, sideRight, left, right); }

    static void fromSideLeft (Call call)
    {
        mapOutputs (call, sideLeft, sideRight, [] (Sample a, Sample) { return Pair (a, 0); });
    }

    static void fromSideRight (Call call)
    {
        mapOutputs (call, sideLeft, sideRight, [] (Sample, Sample b) { return Pair (0, b); });
    }

    static void fromSideSum (Call call)
    {
        if (call.channels >= 2)
            mapOutputs (call, sideLeft, sideRight, [] (Sample a, Sample b) { return Pair (a + b, 0); });
    }

    static void fromSideDifference (Call call)
    {
        if (call.channels >= 2)
            mapOutputs (call, sideLeft, sideRight, [] (Sample a, Sample b) { return Pair (0, a - b); });
    }

    static void midSideToStereo (Call call)
    {
        if (call.channels >= 2)
            mapOutputs (call, left, right,
                        [] (Sample m, Sample s) { return Pair ((m + s) / 2, (m - s) / 2); });
    }

    static void copyAll (Call call) { mapAll (call, replace); }

    static void sumAll (Call call)
    {
        mapAll (call, [] (Sample in, Sample out) { return out + in; });
    }

    // A positive value divides, and a negative one multiplies by its size.
    static void scaleAll (Call call)
    {
        const auto gain = finiteOrZero (call.params.gain);
        const auto factor =
            Sample (std::min<double> (gain > 0 ? 1 / gain : -gain, std::numeric_limits<Sample>::max()));
        mapAll (call, [factor] (Sample in, const Sample&) { return factor * in; });
    }

    // An index equal to `channels` still counts.
    static void copyOne (Call call)
    {
        const auto source = call.params.source, destination = call.params.destination;
        auto* out = channelOf (call.out, destination);
        if (destination > call.channels || out == nullptr)
            return;

        if (source <= call.channels && channelOf (call.in, source) != nullptr)
            mapChannel (call, source, destination, replace);
        else
            std::fill_n (out, call.frames, Sample (0));
    }

    static void copyOneByLowBytes (Call call)
    {
        mapChannel (call, std::uint8_t (call.params.source), std::uint8_t (call.params.destination), replace);
    }

    static void debug (Call call)
    {
        if (call.mailbox == nullptr || call.frames < 1)
            return;

        DebugLine line { .channels = call.channels };
        for (const auto channel : { left, right, sideLeft, sideRight })
        {
            const auto* in = channelOf (call.in, channel);
            const auto* out = channelOf (call.out, channel);
            if (in == nullptr || out == nullptr)
                return;

            line.inputsDb[channel] = gainToDb (*in);
            line.outputsDb[channel] = gainToDb (*out);
        }
        call.mailbox->post (line);
    }
};

using Floats = Operations<float>;
using Doubles = Operations<double>;

constexpr RoutingEntry copyEntry { "true dummy replacing", Floats::copyAll, Doubles::copyAll };
constexpr RoutingEntry sumEntry { "true dummy sum", Floats::sumAll, Doubles::sumAll };

constexpr RoutingEntry operations[] = {
    { "swap", Floats::swap, Doubles::swap },
    { "from side", Floats::fromSide, Doubles::fromSide },
    { "to side", Floats::toSide, Doubles::toSide },
    { "from side left", Floats::fromSideLeft, Doubles::fromSideLeft, "from sideleft" },
    { "from side right", Floats::fromSideRight, Doubles::fromSideRight },
    { "from side M", Floats::fromSideSum, Doubles::fromSideSum },
    { "from side S", Floats::fromSideDifference, Doubles::fromSideDifference },
    { "MS to stereo", Floats::midSideToStereo, Doubles::midSideToStereo },
    { "from side stereo", Floats::fromSideStereo, Doubles::fromSideStereo },
    copyEntry,
    sumEntry,
    { "debug", Floats::debug, Doubles::debug },
    { "from a copy b into c", Floats::copyOne, Doubles::copyOne },
    { "test", Floats::copyOne, Doubles::copyOne },
    { "fastgain+-", Floats::scaleAll, Doubles::scaleAll },
    { "from a copy b into c unsafe", Floats::copyOneByLowBytes, Doubles::copyOneByLowBytes },
};
} // namespace

std::span<const RoutingEntry> RoutingTable::entries()
{
    return operations;
}

const RoutingEntry& RoutingTable::find (std::string_view shortName)
{
    return findByKey (operations, shortName);
}

const RoutingEntry& RoutingTable::copy()
{
    return copyEntry;
}

const RoutingEntry& RoutingTable::sum()
{
    return sumEntry;
}
} // namespace vorlan
