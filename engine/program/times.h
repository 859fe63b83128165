// Times, which are microseconds in a document and samples in the engine.
#pragma once

namespace vorlan
{
// All three pass on a time of 0 or less as it is.

// Cuts the microseconds, and then the samples.
int timeToSamples (double microseconds, int rate);

// For the keys that a save writes. It keeps six digits, so cutting alone would lose a sample at every save.
int savedTimeToSamples (double microseconds, int rate);

double samplesToTime (int samples, int rate);
} // namespace vorlan
