// Channels of doubles, all of one length, from a pool.
#include "engine/convolution/audio_files/multi_channel_buffer.h"

namespace vorlan
{
MultiChannelBuffer::MultiChannelBuffer (const CoreRef<CorePool>& pool, std::int32_t frames,
                                        std::int16_t channels)
{
    for (int index = 0; index < channels; ++index)
        pointers.push_back (arrays.emplace_back (pool, frames).data());
}

void MultiChannelBuffer::copyFrom (std::int32_t frames, const MultiChannelBuffer& other)
{
    if (&other == this)
        return;

    const auto count = std::min ({ frames, frameCount(), other.frameCount() });
    for (int index = 0; index < std::min (channelCount(), other.channelCount()); ++index)
        std::copy_n (other.channel (index).data(), count, channel (index).data());
}
} // namespace vorlan
