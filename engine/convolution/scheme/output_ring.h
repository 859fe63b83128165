// Adds up the results for one kernel until they are due.
#pragma once

#include "engine/convolution/scheme/sample_array.h"

#include <bit>
#include <functional>

namespace vorlan
{
// Times are samples since the convolver was made. Everything here begins and ends with a block.
class OutputRing
{
public:
    // No result ends more than `reach` samples after the start of the current block.
    OutputRing (const CoreRef<CorePool>& pool, int samplesPerBlock, int reach)
        : samples (pool, std::bit_ceil (unsigned (std::max (reach, samplesPerBlock)))),
          blockLength (samplesPerBlock)
    {
    }

    std::int64_t now() const { return blockStart; }
    const double* currentBlock() const { return samples.data() + indexOf (blockStart); }

    // The part that lies in the past is dropped.
    void add (std::int64_t start, std::span<const double> result)
    {
        for (auto time = std::max (start, blockStart); time < start + std::ssize (result);
             time += blockLength)
        {
            auto* block = samples.data() + indexOf (time);
            std::transform (block, block + blockLength, result.data() + (time - start), block, std::plus());
        }
    }

    void finishBlock()
    {
        std::fill_n (samples.data() + indexOf (blockStart), blockLength, 0.0);
        blockStart += blockLength;
    }

    void zero() { samples.zero(); }

private:
    std::int64_t indexOf (std::int64_t time) const { return time & (samples.size() - 1); }

    SampleArray samples;
    int blockLength;
    std::int64_t blockStart = 0;
};
} // namespace vorlan
