// Channels of doubles, all of one length, from a pool.
#pragma once

#include "engine/convolution/scheme/sample_array.h"
#include "engine/runtime/memory/engine_allocator.h"

namespace vorlan
{
// Its owner serialises access. Only construction and destruction are not for the audio thread.
class MultiChannelBuffer
{
public:
    MultiChannelBuffer() = default;

    // Zero-filled; a negative count is 0. Throws CoreAnsx when memory is short.
    MultiChannelBuffer (const CoreRef<CorePool>& pool, std::int32_t frames, std::int16_t channels);

    std::int32_t frameCount() const { return arrays.empty() ? 0 : arrays.front().size(); }
    std::int16_t channelCount() const { return std::int16_t (arrays.size()); }

    std::span<double> channel (int index) { return arrays[index].all(); }
    std::span<const double> channel (int index) const { return arrays[index].all(); }
    double* const* channelPointers() { return pointers.data(); }

    // Both copy no more frames and channels than either buffer has.
    void copyFrom (std::int32_t frames, const MultiChannelBuffer& other);
    void copyFrom (const MultiChannelBuffer& other) { copyFrom (frameCount(), other); }

private:
    EngineVector<SampleArray> arrays;
    EngineVector<double*> pointers;
};
} // namespace vorlan
