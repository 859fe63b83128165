// Carries one channel from the audio thread to the analyser, in blocks of a fixed length.
#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

#include <array>
#include <mutex>

namespace orvanthelium
{
// One thread pushes and one other thread pulls; neither ever waits. `prepare` may overlap a pull, but not
// a push.
class BlockFifo
{
public:
    static constexpr int kCapacity = 29; // blocks

    explicit BlockFifo (int channelToRead) : channelIndex (channelToRead) {}

    void prepare (int numSamples);

    // A block becomes ready when the first sample after it arrives. While the feed is full, new ones are
    // dropped.
    void pushBuffer (const juce::AudioBuffer<float>& buffer);

    // 0 before and during `prepare`.
    int getNumReadyBlocks() const;

    // Makes `destination` the oldest ready block: one channel of the prepared length. False if there is none.
    bool pullBlock (juce::AudioBuffer<float>& destination);

private:
    void publishCollected();

    const int channelIndex;
    int fifoIndex = 0;
    std::array<juce::AudioBuffer<float>, kCapacity + 1> slots; // one of them is always free
    juce::AbstractFifo queue { kCapacity + 1 };
    juce::AudioBuffer<float> bufferToFill;
    mutable std::mutex resizing;
};
} // namespace orvanthelium
