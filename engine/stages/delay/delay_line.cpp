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

// Takes what is being heard, so a running fade goes into the new one. That works in place, because the
// counter is never above the index that is written. The old delay has only so many samples in hand: then
// silence.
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
