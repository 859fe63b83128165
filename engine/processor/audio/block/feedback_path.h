// Feeds a program's output back into its input, one sub-block late.
#pragma once

#include "engine/processor/audio/stereo_ring.h"
#include "engine/stages/delay/delay_line_set.h"

namespace vorlan
{
class FeedbackPath
{
public:
    // The gain at which the output is added to the input, and whether left and right are swapped.
    struct Mix
    {
        double gain = 0;
        bool crossed = false;
    };

    FeedbackPath (const CoreRef<CorePool>& pool, int longestSubBlock)
        : memory (pool, longestSubBlock), outputDelay (pool)
    {
    }

    // Under a pause. The output's delay makes up for a DELAYER's time, which is shortened by the loop's
    // latency.
    void prepare (int subBlockLength, int outputDelayLength);
    void clear();

    // inject and remember are called in turn for the same samples, at most one sub-block.
    void inject (OutputPair input, int count, Mix);
    void remember (InputPair output, int count);

    void delayOutput (OutputPair output, int count);

private:
    StereoRing memory;
    int position = 0, loopDelay = 1;
    DelayLineSet outputDelay;
};
} // namespace vorlan
