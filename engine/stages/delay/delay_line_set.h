// A fixed delay of two channels, which aligns one signal path with the latency of another.
#pragma once

#include "engine/convolution/scheme/sample_array.h"

#include <array>
#include <utility>

namespace vorlan
{
// Belongs to one thread at a time. Only `setLength` and destruction are not for the audio thread.
class DelayLineSet
{
public:
    static constexpr int channels = 2;

    // Its length is 0: samples pass.
    explicit DelayLineSet (CoreRef<CorePool> linePool) : pool (std::move (linePool)) {}

    // Starts silent again, also at the same length. A negative one is 0. When memory is short it throws
    // CoreAnsx and stays as it was.
    void setLength (std::int32_t samples);
    std::int32_t length() const { return lines[0].ring.size(); }

    // Forgets what it has heard.
    void clear();

    double processSample (int channel, double sample)
    {
        auto& [ring, position] = lines[channel];
        if (ring.size() == 0)
            return sample;

        const auto delayed = std::exchange (ring.data()[position], sample);
        position = position + 1 < ring.size() ? position + 1 : 0;
        return delayed;
    }

    void processFrame (double& left, double& right)
    {
        left = processSample (0, left);
        right = processSample (1, right);
    }

    // The same for a block of one channel, in place, and much faster.
    void process (int channel, std::span<double> samples);

private:
    struct Line
    {
        SampleArray ring;
        std::int32_t position = 0; // of the oldest sample
    };

    CoreRef<CorePool> pool;
    std::array<Line, channels> lines;
};
} // namespace vorlan
