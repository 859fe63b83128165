// Feeds a program's output back into its input, one sub-block late.
#pragma once

#include "engine/processor/audio/stereo_ring.h"
#include "engine/stages/delay/delay_line_set.h"

namespace vorlan
{
class FeedbackPath
{
public:
    // Of each side of the output, what is added to the input.
    struct Mix
    {
        double gain = 0;
        bool crossed = false;
    };

    FeedbackPath (const CoreRef<CorePool>& pool, int longestSubBlock)
        : memory (pool, longestSubBlock), outputDelay (pool)
    {
    }

    // Under a pause. The output's delay makes up for what the loop takes off a DELAYER's time.
    void prepare (int subBlockLength, int outputDelayLength);
    void clear();

    // Both for the same samples, at most a sub-block.
    void inject (OutputPair input, int count, Mix);
    void remember (InputPair output, int count);

    void delayOutput (OutputPair output, int count);

private:
    StereoRing memory;
    int position = 0, loopDelay = 1;
    DelayLineSet outputDelay;
};
} // namespace vorlan
