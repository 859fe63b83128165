// How much of real time a processor's work takes.
#pragma once

#include "platform/clock.h"
#include "platform/timer_resolution.h"

#include <atomic>

namespace vorlan
{
// One thread at a time times the work; any thread may read the result.
class ProcessingTimeMeter
{
public:
    void start() { startedAt = platform::performanceCounter(); }
    void stop() { total += platform::performanceCounter() - startedAt; }

    // Once per second of audio the load becomes the mean of that second. Work slower than real time reads as
    // 0: nothing is gained by pacing it.
    void count (std::int32_t samples, std::int32_t sampleRate)
    {
        counted += samples;
        if (counted < sampleRate)
            return;

        const auto mean = double (total) / platform::kPerformanceTicksPerSecond / double (counted);
        load.store (mean * sampleRate < 1 ? mean : 0, std::memory_order_relaxed);
        total = counted = 0;
    }

    double secondsPerSample() const { return load.load (std::memory_order_relaxed); }
    void forget() { load.store (0, std::memory_order_relaxed); }

private:
    std::int64_t startedAt = 0, total = 0, counted = 0;
    std::atomic<double> load { 0 };
};

struct ProcessingLoad
{
    // Meter 0 is the whole block step, 1 its convolution; any other reads 0.
    std::int32_t percent (int meter, std::int32_t sampleRate) const
    {
        const auto seconds = meter == 0   ? block.secondsPerSample()
                             : meter == 1 ? convolution.secondsPerSample()
                                          : 0;
        return std::int32_t (seconds * 100 * sampleRate);
    }

    void count (std::int32_t samples, std::int32_t sampleRate)
    {
        block.count (samples, sampleRate);
        convolution.count (samples, sampleRate);
    }

    void forget()
    {
        block.forget();
        convolution.forget();
    }

    ProcessingTimeMeter block, convolution;
    platform::FineTimerResolution timerResolution; // the pacing sleeps for single milliseconds
};
} // namespace vorlan
