// Delays one channel, and fades from the old delay to a new one.
#include "engine/stages/delay/delay_line.h"

namespace vorlan
{
DelayLine::DelayLine (const CoreRef<CorePool>& pool, std::int32_t capacity, std::int32_t crossfadeLength)
    : ring (pool, std::int64_t (std::max (capacity, 0)) + 1), outgoing (pool, crossfadeLength)
{
}

void DelayLine::setDelay (std::int32_t samples)
{
    samples = std::max (samples, 0);
    if (samples >= ring.size() || samples == delay())
        return;

    captureOutgoing();
    readPos = writePos - samples + (writePos < samples ? ring.size() : 0);
}

// Records what the old delay would have played next, including a fade that still runs. That fade reads
// `outgoing` at or below the index that is written, so one buffer does for both. A short old delay holds
// fewer samples than the fade takes: the rest is silence.
void DelayLine::captureOutgoing()
{
    for (auto index = outgoing.size() - 1; index > 0; --index)
        outgoing.data()[index] = readPos == writePos ? 0.0 : readNext();
    crossfadeCounter = outgoing.size() - 1;
}

void DelayLine::clear()
{
    ring.zero();
    outgoing.zero();
}
} // namespace vorlan
