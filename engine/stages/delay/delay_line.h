// Delays one channel by a whole number of samples, and fades from the old delay to a new one.
#pragma once

#include "engine/convolution/scheme/sample_array.h"

namespace vorlan
{
// Belongs to one thread at a time. Only construction and destruction are not for the audio thread.
class DelayLine
{
public:
    // Empty, with a delay of 0. The capacity is the longest delay. Without a crossfade, changes are abrupt.
    // Throws CoreAnsx when memory is short.
    DelayLine (const CoreRef<CorePool>& pool, std::int32_t capacity, std::int32_t crossfadeLength = 0);

    // A negative delay is 0. One beyond the capacity is ignored, and the present one changes nothing.
    void setDelay (std::int32_t samples);
    std::int32_t delay() const { return writePos - readPos + (writePos < readPos ? ring.size() : 0); }

    double process (double sample)
    {
        write (sample);
        return readNext();
    }

    // Forgets what it has heard, and keeps its delay.
    void clear();

private:
    std::int32_t after (std::int32_t position) const { return position + 1 < ring.size() ? position + 1 : 0; }

    void write (double sample)
    {
        ring.data()[writePos] = sample;
        writePos = after (writePos);
    }

    double readNext()
    {
        const auto sample = ring.data()[readPos];
        readPos = after (readPos);
        if (crossfadeCounter <= 0)
            return sample;

        const auto weight = double (crossfadeCounter) / (outgoing.size() - 1);
        return outgoing.data()[crossfadeCounter--] * weight + sample * (1 - weight);
    }

    void captureOutgoing();

    SampleArray ring;
    SampleArray outgoing; // what the old delay would have given next, last sample first
    std::int32_t writePos = 0, readPos = 0, crossfadeCounter = 0;
};
} // namespace vorlan
