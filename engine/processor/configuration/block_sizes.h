// The block lengths, the look-ahead and the latency that follow from a processor's settings.
#pragma once

#include "engine/processor/configuration/processor_settings.h"

namespace vorlan
{
// In samples at the initial rate. They hold for the processor's life.
struct BlockSizes
{
    std::int32_t dspBlockLength = 0;
    std::int32_t dspBlockConfigured = 0; // before a partitioned latency has lowered it to the host's
    std::int32_t hostBlockLength = 0;    // at first; UnitSet has the one in force
    std::int32_t workRingLength = 0;     // a power of two

    bool zeroLatency = false, partitioned = false, useWorker = false;

    std::int32_t baseLatency = 0, lookAheadSamples = 0;
    std::int32_t externalAllowance = 0; // EXTDELAYCOMPENSATION, where it is positive
    std::int32_t delayCompensation = 0; // the rings' and FORCEOFFSET's part of the reported latency

    // The crossfade from the dry signal to the program's when standby or a load ends, and the one back when
    // either begins. 0 is a jump.
    std::int32_t fadeOutLength = 0, fadeInLength = 0;

    // The actual delay of the output, which is the same on both routes.
    std::int32_t dryDelay() const { return baseLatency + lookAheadSamples + externalAllowance; }
};

// Throws CoreAnsx for delays that no ring could hold.
BlockSizes deriveBlockSizes (const ProcessorSettings&);
} // namespace vorlan
