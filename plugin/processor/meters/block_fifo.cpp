// Carries one channel from the audio thread to the analyser, in blocks of a fixed length.
#include "plugin/processor/meters/block_fifo.h"

namespace orvanthelium
{
void BlockFifo::prepare (int numSamples)
{
    const auto resize = [numSamples] (juce::AudioBuffer<float>& block)
    {
        block.setSize (1, numSamples, false, false, true);
        block.clear();
    };

    const std::scoped_lock held (resizing);
    resize (bufferToFill);
    std::ranges::for_each (slots, resize);
    fifoIndex = 0;
}

void BlockFifo::pushBuffer (const juce::AudioBuffer<float>& buffer)
{
    const int blockLength = bufferToFill.getNumSamples();
    if (blockLength == 0)
        return;

    for (int done = 0; done < buffer.getNumSamples();)
    {
        if (fifoIndex == blockLength)
            publishCollected();

        const int count = std::min (buffer.getNumSamples() - done, blockLength - fifoIndex);
        bufferToFill.copyFrom (0, fifoIndex, buffer.getReadPointer (channelIndex, done), count);
        fifoIndex += count;
        done += count;
    }
}

void BlockFifo::publishCollected()
{
    queue.write (1).forEach ([this] (int slot)
                             { slots[std::size_t (slot)].makeCopyOf (bufferToFill, true); });
    fifoIndex = 0;
}

int BlockFifo::getNumReadyBlocks() const
{
    const std::unique_lock held (resizing, std::try_to_lock);
    return held ? queue.getNumReady() : 0;
}

bool BlockFifo::pullBlock (juce::AudioBuffer<float>& destination)
{
    const std::unique_lock held (resizing, std::try_to_lock);
    if (! held || queue.getNumReady() == 0)
        return false;

    queue.read (1).forEach ([&] (int slot) { destination.makeCopyOf (slots[std::size_t (slot)], true); });
    return true;
}
} // namespace orvanthelium
