// The analyser's feed.
#include "plugin/processor/meters/block_fifo.h"

#include <gtest/gtest.h>

#include <numeric>
#include <thread>

namespace orvanthelium
{
namespace
{
// Channel 1 counts upwards from `first`.
juce::AudioBuffer<float> counting (int first, int length)
{
    juce::AudioBuffer<float> buffer (2, length);
    buffer.clear();
    std::iota (buffer.getWritePointer (1), buffer.getWritePointer (1) + length, float (first));
    return buffer;
}

TEST (BlockFifo, publishesABlockWhenTheFirstSampleAfterItArrives)
{
    BlockFifo fifo (1);
    juce::AudioBuffer<float> block;
    fifo.pushBuffer (counting (0, 256));
    EXPECT_EQ (fifo.getNumReadyBlocks(), 0);
    EXPECT_FALSE (fifo.pullBlock (block));

    fifo.prepare (512);
    int pushed = 0;
    for (const int ready : { 0, 0, 1, 1, 2 })
    {
        fifo.pushBuffer (counting (256 * pushed++, 256));
        EXPECT_EQ (fifo.getNumReadyBlocks(), ready) << pushed;
    }

    for (const float first : { 0.0f, 512.0f })
    {
        ASSERT_TRUE (fifo.pullBlock (block));
        EXPECT_EQ (block.getNumChannels(), 1);
        ASSERT_EQ (block.getNumSamples(), 512);
        EXPECT_EQ (block.getSample (0, 0), first);
        EXPECT_EQ (block.getSample (0, 511), first + 511);
    }
    EXPECT_FALSE (fifo.pullBlock (block));
}

TEST (BlockFifo, dropsTheNewestBlocksWhenFull)
{
    BlockFifo fifo (1);
    fifo.prepare (10);
    fifo.pushBuffer (counting (0, 1000));
    EXPECT_EQ (fifo.getNumReadyBlocks(), 29);

    juce::AudioBuffer<float> block;
    while (fifo.pullBlock (block))
        continue;
    EXPECT_EQ (block.getSample (0, 0), 280);
}

TEST (BlockFifo, givesItsReaderWholeBlocksWhileItIsFedAndPreparedAnew)
{
    BlockFifo fifo (1);
    std::atomic<int> pulled { 0 };
    std::thread host (
        [&]
        {
            for (int round = 0; pulled < 2000; ++round)
            {
                fifo.prepare (16 << round % 6);
                for (int i = 0; i < 20; ++i)
                    fifo.pushBuffer (counting (1 + 100 * i, 100));
                std::this_thread::yield();
            }
        });

    // Preparing leaves the unread blocks in the queue, silent.
    for (juce::AudioBuffer<float> block; pulled < 2000; std::this_thread::yield())
    {
        while (fifo.pullBlock (block))
        {
            const int last = block.getNumSamples() - 1;
            const auto first = block.getSample (0, 0);
            EXPECT_EQ (block.getSample (0, last), first == 0 ? 0 : first + float (last));
            ++pulled;
        }
    }
    host.join();
}
} // namespace
} // namespace orvanthelium
