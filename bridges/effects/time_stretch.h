// Makes a stereo kernel longer or shorter without changing its pitch.
#pragma once

#include "bridges/effects/stereo_channels.h"

namespace bridges
{
// The channels hold `room` frames, of which the first sourceFrames are the source. Returns the frames of the
// result, int (room x ratio) but at most room, and clears the rest. For a worker thread: it allocates, and
// its time per second of kernel grows with the square of the rate.
int stretchInPlace (StereoChannels, int sampleRate, int sourceFrames, int room, double ratio);
} // namespace bridges
