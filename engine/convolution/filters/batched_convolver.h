// A convolver that is fed sample by sample and works in batches.
#pragma once

#include "engine/convolution/scheme/convolver.h"

#include <utility>

namespace vorlan
{
// Its output is late by exactly one batch. Only the constructor allocates.
class Tesk7
{
public:
    // The batch length is a power of two.
    Tesk7 (const CoreRef<CorePool>& pool, std::span<const double> kernel, int batchLength)
        : convolver ({ pool, std::clamp (batchLength, kShortestBlock, kLongestBlock) }, int (kernel.size())),
          batch (pool, batchLength)
    {
        convolver.setKernel (kernel);
    }

    double pushBatched (double input)
    {
        const auto output = std::exchange (batch.data()[position], input);
        if (++position == batch.size())
        {
            convolver.process (batch.data(), batch.data(), batch.size());
            position = 0;
        }
        return output;
    }

private:
    Convolver convolver;
    SampleArray batch; // new input before the position, the last batch's output from there on
    int position = 0;
};
} // namespace vorlan
