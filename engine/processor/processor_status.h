// The few facts about a processor that all its parts share.
#pragma once

#include "engine/runtime/numbers/day_numbers.h"

#include <atomic>
#include <cstdint>

namespace vorlan
{
// Any thread reads and writes these, also during a load.
struct ProcessorStatus
{
    ProcessorStatus (std::int32_t initialRate, double defaultTempo)
        : sampleRate (initialRate), requestedRate (initialRate), tempo (defaultTempo)
    {
    }

    const double createdAt = nowInDays();

    std::atomic<bool> booting { true };
    std::atomic<std::int16_t> instanceNumber { -1 };
    std::atomic<std::int32_t> currentLocation { -1 };

    // In Hz. While the processor boots or is in standby, updateSampleRate only changes the requested one.
    std::atomic<std::int32_t> sampleRate, requestedRate;
    std::atomic<std::int32_t> loadRate { 0 };          // the sample rate at the last load
    std::atomic<bool> rateConversionRequest { false }; // the program should be loaded again, for this rate

    std::atomic<double> tempo; // beats per minute: the last one that the host gave

    std::atomic<bool> programChanged { false };     // by a selection, a chunk or a parameter; it stays set
    std::atomic<bool> refreshPending { false };     // the modulators may have ticked
    std::atomic<bool> processedSincePoll { false }; // the program has played

    // Whether the output has exceeded full scale, and the time of the last overload as a day number.
    std::atomic<bool> timedFlag { false };
    std::atomic<double> timedAt { 0 };
};
} // namespace vorlan
