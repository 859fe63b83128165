// Channels from a pool, and copies between them.
#include "engine/convolution/audio_files/multi_channel_buffer.h"

#include "tests/bridges/signals.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <optional>

using namespace vorlan;
using test::Samples;

TEST (MultiChannelBuffer, takesZeroedChannelsFromThePoolUntilItsLastRelease)
{
    const auto pool = CoreRef<CorePool>::make();
    auto buffer = CoreRef<MultiChannelBuffer>::make (pool, 100, 3);

    EXPECT_EQ (buffer->frameCount(), 100);
    ASSERT_EQ (buffer->channelCount(), 3);
    for (int index = 0; index < 3; ++index)
    {
        EXPECT_EQ (buffer->channelPointers()[index], buffer->channel (index).data());
        EXPECT_EQ (test::largestDifference (buffer->channel (index), Samples (100)), 0);
    }

    EXPECT_GE (pool->allocated(), 3 * 100 * 8);
    buffer.reset();
    EXPECT_EQ (pool->allocated(), 0);
}

TEST (MultiChannelBuffer, copiesWhatBothBuffersHaveUpToTheCount)
{
    struct Case
    {
        int frames;
        std::int16_t channels;
        std::optional<int> count;
        int copiedFrames, copiedChannels;
    };

    const auto pool = CoreRef<CorePool>::make();
    for (const auto& c : { Case { 4, 2, {}, 4, 2 },
                           { 9, 3, {}, 4, 2 },
                           { 3, 1, 100, 3, 1 },
                           { 9, 2, 100, 4, 2 },
                           { 4, 2, 2, 2, 2 },
                           { 4, 2, -1, 0, 0 },
                           { -5, 2, {}, 0, 0 } })
    {
        MultiChannelBuffer buffer (pool, 4, 2), source (pool, c.frames, c.channels);
        for (int index = 0; index < c.channels; ++index)
            std::ranges::fill (source.channel (index), index + 1);

        EXPECT_EQ (test::allocationsDuring (
                       [&] { c.count ? buffer.copyFrom (*c.count, source) : buffer.copyFrom (source); }),
                   0);

        for (int index = 0; index < 2; ++index)
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ (buffer.channel (index)[i],
                           index < c.copiedChannels && i < c.copiedFrames ? index + 1 : 0)
                    << c.frames << " frames, " << c.channels << " channels";
    }
}
