// How other threads get at a processor's program.
#include "engine/processor/audio/audio_gate.h"

namespace vorlan
{
AudioGate::AudioGate (int longestFadeWaitMilliseconds) : longestWait (longestFadeWaitMilliseconds)
{
    fadeDone.signal();
}

AudioGate::DryHold::DryHold (AudioGate& gateToHold) : gate (gateToHold)
{
    ++gate.holds;
    gate.waitUntilDry();
}

void AudioGate::waitUntilDry()
{
    if (longestWait > 0)
        fadeDone.wait (longestWait);
    markDry();
}

// A whole load can take place between two audio calls. The mark tells the next call to start from the dry
// signal all the same.
void AudioGate::markDry()
{
    dryMark = true;
    fadeDone.signal();
}
} // namespace vorlan
