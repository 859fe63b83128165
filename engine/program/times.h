// Times, which are microseconds in a document and samples in the engine.
#pragma once

namespace vorlan
{
// All three functions return a time of 0 or less unchanged.

// Truncates to whole microseconds, then to whole samples.
int timeToSamples (double microseconds, int rate);

// For keys that a save writes. Saved times have six significant digits, so truncating them could lose a
// sample at every save and load.
int savedTimeToSamples (double microseconds, int rate);

double samplesToTime (int samples, int rate);
} // namespace vorlan
