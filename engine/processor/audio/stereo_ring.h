// Stereo ring buffers whose lengths are powers of two.
#pragma once

#include "engine/convolution/player/channel_pair.h"
#include "engine/convolution/scheme/sample_array.h"

namespace vorlan
{
// A position can be any integer, also a negative one: every call wraps it.
class StereoRing
{
public:
    StereoRing() = default;
    StereoRing (const CoreRef<CorePool>& pool, int length)
        : sides { SampleArray (pool, length), SampleArray (pool, length) }, mask (length - 1)
    {
    }

    bool isEmpty() const { return sides[0].size() == 0; }
    int wrapped (int position) const { return position & mask; }
    int samplesBeforeEnd (int position) const { return mask + 1 - wrapped (position); }

    OutputPair at (int position)
    {
        return advanced (OutputPair { sides[0].data(), sides[1].data() }, wrapped (position));
    }

    // Calls action (samples, offset, length) for each contiguous part of the range: one, or two where the
    // range wraps around.
    template <typename Action>
    void forEachPiece (int position, int count, Action&& action)
    {
        for (int done = 0, length = 0; done < count; done += length)
        {
            length = std::min (count - done, samplesBeforeEnd (position + done));
            action (at (position + done), done, length);
        }
    }

    void write (int position, InputPair source, int count, std::array<double, 2> gains = { 1, 1 })
    {
        forEachPiece (position, count,
                      [&] (OutputPair ring, int offset, int length)
                      {
                          for (std::size_t side = 0; side < 2; ++side)
                              for (int i = 0; i < length; ++i)
                                  ring[side][i] = source[side][offset + i] * gains[side];
                      });
    }

    void read (int position, OutputPair destination, int count)
    {
        forEachPiece (position, count,
                      [&] (OutputPair ring, int offset, int length)
                      {
                          for (std::size_t side = 0; side < 2; ++side)
                              std::copy_n (ring[side], length, destination[side] + offset);
                      });
    }

    void clear()
    {
        for (auto& side : sides)
            side.zero();
    }

private:
    std::array<SampleArray, 2> sides;
    int mask = 0;
};

// Room for a block of two channels.
class StereoBuffer
{
public:
    StereoBuffer (const CoreRef<CorePool>& pool, int length)
        : sides { SampleArray (pool, length), SampleArray (pool, length) }
    {
    }

    OutputPair pair() { return { sides[0].data(), sides[1].data() }; }

private:
    std::array<SampleArray, 2> sides;
};

// The rings of the processing route. A sample keeps its position from the input to the output.
struct ProcessingRings
{
    ProcessingRings (const CoreRef<CorePool>& pool, int length) : input (pool, length), output (pool, length)
    {
    }

    StereoRing input, output;
    StereoRing sideChain; // empty unless the side chain is active
};
} // namespace vorlan
